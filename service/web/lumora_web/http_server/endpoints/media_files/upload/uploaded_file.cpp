/*
 * Takes an uploaded file from its form part to the stored object. The functions build on each
 * other: removing the geotags yields the path, the type is determined from the bytes at that path,
 * upload_row() starts the database row, and store_upload() takes both file and row. Problems of
 * the server go through upload_server_error() and files that aren't acceptable through
 * refuse_upload(), so callers can pass on either kind with TRY.
 */
#include "service/web/lumora_web/http_server/endpoints/media_files/upload/uploaded_file.h"

#include "lib/file_types/sniff.h"
#include "lib/files/filesys/filesys.h"
#include "lib/files/media/geotags.h"
#include "lib/log/log.h"
#include "lib/text/text.h"
#include "service/web/lumora_web/state/server_state.h"

Result<std::filesystem::path, MediaFileUploadError> remove_geotags_from_upload(http::FormPart& file) {
  auto path = file.file();
  if (!path) return upload_server_error("Problem reading file", path.error());
  // Works on the file in place, so the path returned below is that of the changed file. If the
  // removal fails, the upload ends, because the file would otherwise be stored with its location.
  if (auto removed = remove_geotags_from_file(*path); !removed)
    return upload_server_error("Problem reading file", removed.error());
  return *std::move(path);
}

Result<std::optional<std::string>, MediaFileUploadError> sniff_upload(const std::filesystem::path& file) {
  // Reads only the beginning, so that a large video needn't be loaded to learn its type.
  auto start = filesys::file_read_start(file, bytes_to_sniff);
  if (!start) return upload_server_error("Problem reading file", start.error());
  return get_mimetype_for_bytes(*start).transform([](auto mime_type) { return std::string(mime_type); });
}

std::string shown_mime_type(std::string_view mime_type) {
  std::string shown;
  for (char c : mime_type)
    if (c == '/' || (static_cast<unsigned char>(c) < 128 && std::isalnum(c))) shown += c;
  return shown;
}

std::unexpected<MediaFileUploadError> refuse_mime_type(std::string_view mime_type) {
  return refuse_upload("unpermitted mime type: " + shown_mime_type(mime_type));
}

std::unexpected<MediaFileUploadError> refuse_unknown_mime_type(const std::optional<std::string>& mime_type) {
  log_warn("Invalid mimetype: {}", debug(mime_type));
  return refuse_upload("unknown mimetype: " + debug(mime_type));
}

Result<std::string, MediaFileUploadError> permitted_mime_type(const std::filesystem::path& file,
                                                              std::span<const std::string_view> permitted) {
  auto mime_type = TRY(sniff_upload(file));
  if (!mime_type) {
    log_warn("Could not determine mimetype for file");
    return refuse_upload("Could not determine mimetype for file");
  }
  if (std::ranges::find(permitted, *mime_type) == permitted.end()) return refuse_mime_type(*mime_type);
  return *std::move(mime_type);
}

std::string extension_of_mime_type(std::string_view mime_type) {
  auto format = mimetype_to_format(mime_type);
  return format ? fmt::format(".{}", *format) : "";
}

Result<BasicAudioInfo, MediaFileUploadError> decode_uploaded_audio(const std::filesystem::path& file) {
  auto info = decode_basic_audio_info(file);
  if (info) return *std::move(info);
  // The cause goes only to the log. The client gets the general text below.
  log_warn("file decoding error: {}", info.error().debug());
  return refuse_upload("could not decode file");
}

Result<std::optional<uint64_t>, MediaFileUploadError> audio_duration_millis(const std::filesystem::path& file,
                                                                            std::string_view mime_type) {
  // Only these types are decoded. For another one, such as "video/mp4", the caller gets nullopt,
  // and this function hasn't checked whether the file can be played.
  constexpr std::string_view decoded[] = {"audio/aac",    "audio/m4a",   "audio/mpeg", "audio/ogg",
                                          "audio/x-flac", "audio/x-wav", "video/webm"};
  if (std::ranges::find(decoded, mime_type) == std::end(decoded)) return std::nullopt;
  // TRY leaves the function if the file can't be decoded, so a file that merely begins like audio
  // is refused here and doesn't just lack a duration.
  return TRY(decode_uploaded_audio(file)).duration_millis;
}

Result<void, MediaFileUploadError> check_intermediate_file(std::optional<bool> is_intermediate,
                                                           const std::optional<PromptToken>& prompt) {
  // A missing flag counts as false. Only a flag that is true together with a prompt is refused;
  // either one alone is accepted.
  if (!is_intermediate.value_or(false) || !prompt) return {};
  return refuse_upload("Cannot set `is_intermediate_system_file` to true if `maybe_prompt_token` is provided.");
}

// Returns nullopt for an unknown name, so that front ends may be newer than the server.
static std::optional<GenerationProvider> try_parse_generation_provider(const std::optional<std::string>& text) {
  auto name = trim_or_empty(text);
  // A form that names no provider is normal, so it causes no warning, unlike an unknown name
  // below.
  if (!name) return std::nullopt;
  auto provider = find_str<GenerationProvider>(*name);
  if (!provider) log_warn("Could not parse generation provider: {}", quoted_text(*name));
  return provider;
}

mysql_queries::InsertMediaFileGenericArgs upload_row(const Uploader& uploader, std::optional<Visibility> visibility,
                                                     const std::optional<std::string>& generation_provider) {
  // The visibility in the form takes precedence over the uploader's preference. The category is
  // Upload even if a provider is named; that difference is made by origin_of_medium(). Callers add
  // what depends on the file, such as its class, type, title and duration.
  return {.origin_category = MediaFileOriginCategory::Upload,
          .maybe_generation_provider = try_parse_generation_provider(generation_provider),
          .maybe_creator_user_token = uploader.user,
          .maybe_creator_anonymous_visitor_token = uploader.visitor,
          .creator_ip_address = uploader.ip_address,
          .creator_set_visibility = visibility.value_or(uploader.preferred_visibility)};
}

mysql_queries::FileUploadOrigin origin_of_medium(const mysql_queries::InsertMediaFileGenericArgs& row) {
  using enum mysql_queries::FileUploadOrigin;
  // Looks at the row, not at the form, so a file with an unknown provider name counts as an
  // ordinary upload.
  return row.maybe_generation_provider ? Inference3rd : Upload;
}

Result<UploadMediaSuccessResponse, MediaFileUploadError> store_upload(const Call& call, MediaFileToStore file) {
  auto token = store_media_file(call.server.mysql, call.server.public_bucket, std::move(file));
  if (!token) {
    // The failed step is the index into this array, so the texts must stay in the order of the
    // step's enumerators, and a new step needs a text here.
    constexpr std::string_view failures[] = {"Problem hashing bytes", "Problem measuring file",
                                             "Upload media bytes to bucket error", "New file creation DB error"};
    return upload_server_error(failures[static_cast<size_t>(token.error().step)], token.error().cause);
  }
  // Operators search the log for this line, as docs/operations.md explains.
  log_info("new media file - token: {}", debug(*token));
  return UploadMediaSuccessResponse{.media_file_token = *std::move(token)};
}
