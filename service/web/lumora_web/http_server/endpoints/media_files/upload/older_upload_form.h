#pragma once
// The form of the older upload endpoints. Their clients may send a placeholder such as "undefined" instead of omitting
// a field, and may repeat a field, of which the last value counts.
#include "service/web/lumora_web/http_server/endpoints/media_files/upload/uploader.h"

struct UploadMediaFileForm {
  std::string uuid_idempotency_token;
  std::optional<std::string> title;
  std::optional<Visibility> visibility;
  std::optional<std::string> source, maybe_generation_provider;
};
// The form of uploads that aren't media files.
struct UploadMediaForm {
  std::string uuid_idempotency_token;
  std::optional<std::string> dataset_token, source;
};

struct OlderUploadForm {
  std::optional<http::FormPart> file;
  std::map<std::string, std::optional<std::string>> texts;  // has a key for each field of the record
};

// Reads the file, and the texts that the record names. Rejects an incomplete form, because the missing part may have
// said that the file is private.
Result<OlderUploadForm, MediaFileUploadError> drain_multipart_request(const Call& call, const reflect::Type& record);
template <class Record>
Result<OlderUploadForm, MediaFileUploadError> drain_multipart_request(const Call& call, UnreadForm<Record>) {
  return drain_multipart_request(call, reflect::type_of<Record>());
}

struct CheckedOlderUpload {
  std::optional<Visibility> visibility;
  std::filesystem::path file;
};
// Spends the idempotency token, and then checks the visibility and the file. The token stays used even if they are
// rejected.
Result<CheckedOlderUpload, MediaFileUploadError> check_older_upload(const Call& call, OlderUploadForm& form);
