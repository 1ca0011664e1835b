#pragma once
// The form of the older upload endpoints, whose clients send something in place of nothing and may repeat a field: the
// last one counts.
#include "service/web/lumora_web/http_server/endpoints/media_files/upload/uploader.h"

struct OlderUploadForm {
  std::optional<http::FormPart> file;
  std::optional<std::string> uuid_idempotency_token, title, visibility, source, maybe_generation_provider,
      dataset_token;
};

// A form that breaks off is refused as a whole: what is missing may have said that the file is private.
Result<OlderUploadForm, MediaFileUploadError> drain_multipart_request(const Call& call);
// The same for uploads that are no media files. Their texts are the two tokens and the source; others are skipped.
Result<OlderUploadForm, MediaFileUploadError> drain_media_upload_request(const Call& call);

// Both are checked once the token is spent.
struct CheckedOlderUpload {
  std::optional<Visibility> visibility;
  std::filesystem::path file;
};
Result<CheckedOlderUpload, MediaFileUploadError> check_older_upload(const Call& call, OlderUploadForm& form);
