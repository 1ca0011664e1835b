#pragma once
// The form of the older upload endpoints. Their clients may send a placeholder such as "undefined" instead of omitting
// a field, and may repeat a field, of which the last value counts.
#include "service/web/lumora_web/http_server/endpoints/media_files/upload/uploader.h"

struct OlderUploadForm {
  std::optional<http::FormPart> file;
  std::optional<std::string> uuid_idempotency_token, title, visibility, source, maybe_generation_provider,
      dataset_token;
};

// Reads the form. Rejects an incomplete one, because the missing part may have said that the file is private.
Result<OlderUploadForm, MediaFileUploadError> drain_multipart_request(const Call& call);
// The same for uploads that aren't media files. Of their texts, it reads only the two tokens and the source.
Result<OlderUploadForm, MediaFileUploadError> drain_media_upload_request(const Call& call);

struct CheckedOlderUpload {
  std::optional<Visibility> visibility;
  std::filesystem::path file;
};
// Spends the idempotency token, and then checks the visibility and the file. The token stays used even if they are
// rejected.
Result<CheckedOlderUpload, MediaFileUploadError> check_older_upload(const Call& call, OlderUploadForm& form);
