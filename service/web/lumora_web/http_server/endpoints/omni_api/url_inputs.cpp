#include "service/web/lumora_web/http_server/endpoints/omni_api/url_inputs.h"

#include "lib/deprecated/http_server_common/request.h"
#include "lib/file_types/sniff.h"
#include "lib/files/filesys/filesys.h"
#include "lib/files/media/geotags.h"
#include "lib/http_client/download.h"
#include "lib/log/log.h"
#include "lib/result/match.h"
#include "service/web/lumora_web/http_server/endpoints/media_files/upload/permitted_mime_types.h"
#include "service/web/lumora_web/http_server/endpoints/media_files/upload/uploaded_file.h"
#include "service/web/lumora_web/state/server_state.h"

static constexpr uint64_t largest_input = 500 << 20;
static constexpr uint64_t largest_request = 1 << 30;  // for all inputs together

// Indexed by UrlMediaKind.
static constexpr struct {
  std::span<const std::string_view> mime_types;
  const char* prefix;
  MediaFileClass media_class;
  MediaFileType fallback_type;
  Measures measures;
} url_media[] = {
    {IMAGE_MIME_TYPES, "image_", MediaFileClass::Image, MediaFileType::Image, Measures::None},
    {VIDEO_MIME_TYPES, "video_", MediaFileClass::Video, MediaFileType::Video, Measures::Video},
    {AUDIO_MIME_TYPES, "aud_", MediaFileClass::Audio, MediaFileType::Audio, Measures::None},
};

static Result<std::string, CommonWebError> mime_type_of(const TemporaryFile& file, const std::string& url,
                                                        std::span<const std::string_view> permitted) {
  auto mime_type = get_mimetype_for_bytes(TRY(filesys::file_read_start(file.path(), bytes_to_sniff)));
  if (!mime_type) {
    log_warn("Could not determine mimetype for URL: {}", url);
    return fail(CommonWebError::bad_input("Could not determine file type for URL: " + url));
  }
  if (!std::ranges::count(permitted, *mime_type))
    return fail(CommonWebError::bad_input(
        fmt::format("Unpermitted mime type for URL {}: {}", url, shown_mime_type(*mime_type))));
  return std::string(*mime_type);
}

static CommonWebError storage_failure(const std::string& url, const MediaStorageError& error) {
  using Step = MediaStorageError::Step;
  if (error.step == Step::Hash) {
    log_warn("Problem hashing bytes for URL {}: {}", url, error.cause.debug());
    return CommonWebError::from_error_with_message("Could not hash downloaded file", error.cause);
  }
  if (error.step == Step::Insert) {
    log_warn("Failed to insert media file from URL {}: {}", url, error.cause.debug());
    return CommonWebError::from_error_with_message("Could not save downloaded file", error.cause);
  }
  log_warn("Upload URL media bytes to bucket error: {}", error.cause.debug());
  return CommonWebError::from_error_with_message("Could not store downloaded file", error.cause);
}

static Result<MediaFileToken, CommonWebError> upload_url_to_media_file(const Call& call, const UserToken& owner,
                                                                       const std::string& url, UrlMediaKind kind,
                                                                       uint64_t& left_to_fetch) {
  auto file = http_download_url_to_file(url, UrlFrom::Caller, std::min(largest_input, left_to_fetch));
  if (!file) {
    log_warn("Failed to download media URL {}: {}", url, file.error().display());
    return fail(CommonWebError::bad_input("Failed to download URL: " + url));
  }
  left_to_fetch -= TRY(filesys::file_size(file->path()));
  const auto& medium = url_media[static_cast<size_t>(kind)];
  auto mime_type = TRY(mime_type_of(*file, url, medium.mime_types));
  TRY(remove_geotags_from_file(file->path()));
  auto token = store_media_file(call.server.mysql, call.server.public_bucket,
                                {.file = file->path(),
                                 .prefix = medium.prefix,
                                 .extension = extension_of_mime_type(mime_type),
                                 .measures = medium.measures,
                                 .row = {.media_type = try_from_mime_type(mime_type).value_or(medium.fallback_type),
                                         .origin_category = MediaFileOriginCategory::Upload,
                                         .media_class = medium.media_class,
                                         .maybe_mime_type = mime_type,
                                         .maybe_creator_user_token = owner,
                                         .creator_ip_address = get_request_ip(call.request)},
                                 .uploaded_from = mysql_queries::FileUploadOrigin::Upload});
  if (!token) return fail(storage_failure(url, token.error()));
  log_info("New media file from URL token: {}", *token);
  return *std::move(token);
}

UrlInput::UrlInput(UrlMediaKind kind, std::string_view token_key, std::optional<MediaFileToken>& token,
                   std::string_view url_key, const std::optional<std::string>& url)
    : kind_(kind), token_key_(token_key), url_key_(url_key), tokens_(&token) {
  if (url) urls_.emplace({*url});
}

UrlInput::UrlInput(UrlMediaKind kind, std::string_view token_key, std::optional<MediaFileTokens>& tokens,
                   std::string_view url_key, std::optional<std::vector<std::string>> urls)
    : kind_(kind), token_key_(token_key), url_key_(url_key), tokens_(&tokens), urls_(std::move(urls)) {}

Result<void, CommonWebError> UrlInput::check_mutually_exclusive() const {
  if (!urls_ || !std::visit([](auto* tokens) { return tokens->has_value(); }, tokens_)) return {};
  return fail(CommonWebError::bad_input(fmt::format("Either {} or {} must be set, not both", token_key_, url_key_)));
}

Result<void, CommonWebError> UrlInput::check_url_format() const {
  if (!urls_) return {};
  for (const auto& url : *urls_)
    if (!url.starts_with("http://") && !url.starts_with("https://"))
      return fail(CommonWebError::bad_input("URL must start with http:// or https://, bad URL: " + url));
  return {};
}

void UrlInput::set_tokens(MediaFileTokens files) const {
  match(
      tokens_, [&](std::optional<MediaFileToken>* token) { *token = files.front(); },
      [&](std::optional<MediaFileTokens>* tokens) { *tokens = std::move(files); });
}

void UrlInput::set_placeholder_tokens() const {
  if (urls_) set_tokens(MediaFileTokens(urls_->size()));
}

Result<void, CommonWebError> UrlInput::ingest(const Call& call, const UserToken& owner, uint64_t& left_to_fetch) const {
  if (!urls_) return {};
  MediaFileTokens files;
  for (const auto& url : *urls_) files.push_back(TRY(upload_url_to_media_file(call, owner, url, kind_, left_to_fetch)));
  set_tokens(std::move(files));
  return {};
}

Result<void, CommonWebError> ingest(const Call& call, const UserToken& owner, std::span<const UrlInput> inputs) {
  uint64_t left_to_fetch = largest_request;
  for (const auto& input : inputs) TRY(input.ingest(call, owner, left_to_fetch));
  return {};
}
