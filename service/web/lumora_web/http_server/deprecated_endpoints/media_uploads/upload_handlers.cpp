// The oldest upload endpoints. They don't convert files, and don't store them as media files. Jobs refer to these
// uploads by their tokens.
#include "lib/hashing/hashing.h"
#include "lib/log/log.h"
#include "schema/database/mysql_queries/queries/media_uploads/media_uploads.h"
#include "schema/database/mysql_queries/queries/public_event_feed/public_event_feed.h"
#include "service/web/lumora_web/http_server/endpoints/media_files/upload/older_upload_form.h"
#include "service/web/lumora_web/http_server/endpoints/media_files/upload/uploaded_file.h"
#include "service/web/lumora_web/http_server/validations/texts.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::InsertMediaUploadArgs;

namespace {

using MimeTypes = std::span<const std::string_view>;

// The list holds two video types as well. upload_formats goes by MIME type alone, so a video/mp4
// file sent to the audio endpoint is stored with the media type Video, not Audio.
constexpr std::string_view audio_mime_types[] = {"audio/aac",   "audio/m4a",  "audio/mp4",  "video/mp4",
                                                 "audio/mpeg",  "audio/ogg",  "audio/opus", "audio/x-flac",
                                                 "audio/x-wav", "audio/webm", "video/webm"};
constexpr std::string_view image_mime_types[] = {"image/jpeg", "image/png", "image/webp"};
constexpr std::string_view media_mime_types[] = {"audio/aac",       "audio/m4a",    "audio/mpeg",  "audio/ogg",
                                                 "audio/opus",      "audio/x-flac", "audio/x-wav", "video/mp4",
                                                 "video/quicktime", "video/webm"};

// What gets recorded for a MIME type, whichever endpoint received the file. The endpoints differ
// only in the types they allow.
struct UploadFormat {
  std::string_view mime_type;
  MediaUploadType media_type;
  bool is_probed;  // whether to determine the length and the codec of its audio
};
using enum MediaUploadType;
// A linear search by mime_type reads this table, so each type should have one row. To accept a new
// type, add it both here and to the list of the endpoint that should take it.
constexpr UploadFormat upload_formats[] = {
    {"audio/aac", Audio, true},   {"audio/m4a", Audio, true},   {"audio/mpeg", Audio, true},
    {"audio/ogg", Audio, true},   {"audio/opus", Audio, false}, {"audio/x-flac", Audio, true},
    {"audio/x-wav", Audio, true}, {"image/jpeg", Image, false}, {"image/png", Image, false},
    {"image/webp", Image, false}, {"video/mp4", Video, false},  {"video/quicktime", Video, true},
    {"video/webm", Video, true},
};

// Goes by what sniff_upload finds in the file, not by a type that the client states. A file is
// refused if its type can't be determined, if this endpoint doesn't allow it, or if upload_formats
// has no row for it.
Result<UploadFormat, MediaFileUploadError> format_of(const std::filesystem::path& file, MimeTypes allowed) {
  auto mime_type = TRY(sniff_upload(file));
  if (!mime_type) return refuse_unknown_mime_type(mime_type);
  if (std::ranges::count(allowed, *mime_type) == 0) return refuse_mime_type(*mime_type);
  auto format = std::ranges::find(upload_formats, *mime_type, &UploadFormat::mime_type);
  // An allowed type may have no row: audio/mp4 is in audio_mime_types but not in the table, so it
  // is refused here. Without this check the next line would dereference the end of the array.
  if (format == std::end(upload_formats)) return refuse_unknown_mime_type(mime_type);
  return *format;
}

// Browsers name their recordings "blob".
MediaUploadSource source_of(const OlderUploadForm& form) {
  // The source is optional, and an absent one equals neither word below. "file" is tested first,
  // so it wins even when the file is named "blob". The caller must have checked that form.file is
  // set.
  const auto& source = form.texts.at("source");
  if (source == "file") return MediaUploadSource::File;
  bool is_recorded = source == "device" || form.file->file_name == "blob";
  return is_recorded ? MediaUploadSource::DeviceApi : MediaUploadSource::Unknown;
}

// Gathers all values of the database row before anything is stored, so a file that is refused here
// never reaches the bucket. The form must contain both the idempotency token and the file, as both
// are dereferenced without a check; handle_upload makes sure of that.
Result<InsertMediaUploadArgs, MediaFileUploadError> describe(const Uploader& uploader, const OlderUploadForm& form,
                                                             const std::filesystem::path& file, MimeTypes allowed) {
  auto format = TRY(format_of(file, allowed));
  // Hashes the file that store sends to the bucket. The name and the size in the row come from
  // form.file instead, so they describe the upload as it was received.
  auto checksum = sha256_hash_file(file);
  if (!checksum) return upload_server_error("Problem hashing bytes", checksum.error());
  // Keeps its defaults for formats that aren't probed, such as image/png or video/mp4. A duration
  // that is absent is stored as 0, so 0 means unknown rather than empty.
  BasicAudioInfo sound;
  if (format.is_probed) sound = TRY(decode_uploaded_audio(file));
  return InsertMediaUploadArgs{.uuid_idempotency_token = *form.texts.at("uuid_idempotency_token"),
                               .media_type = format.media_type,
                               .media_source = source_of(form),
                               .maybe_original_filename = form.file->file_name,
                               .original_file_size_bytes = form.file->size,
                               .original_duration_millis = sound.duration_millis.value_or(0),
                               .maybe_original_mime_type = std::string(format.mime_type),
                               .maybe_original_audio_encoding = sound.codec_name,
                               .checksum_sha2 = *checksum,
                               .maybe_creator_user_token = uploader.user,
                               .creator_ip_address = uploader.ip_address,
                               .creator_set_visibility = uploader.preferred_visibility};
}

// Sends the bytes first, then inserts the row, then publishes the event. In this order a row never
// refers to an object whose upload failed, and the event can carry the token that the insert
// returned. The MIME type in upload must be set, because it becomes the content type of the
// object; describe always sets it.
Result<MediaUploadToken, MediaFileUploadError> store(const ServerState& server, const std::filesystem::path& file,
                                                     const InsertMediaUploadArgs& upload) {
  auto path = bucket_paths::MediaUploadOriginalFilePath::generate_new();
  log_info("Uploading media to bucket path: {}", path.full_object_path());
  auto sent = server.public_bucket.upload_filename_with_content_type(path.full_object_path(), file,
                                                                     *upload.maybe_original_mime_type);
  if (!sent) return upload_server_error("Upload media bytes to bucket error", sent.error());
  auto inserted = mysql_queries::insert_media_upload(server.mysql, path, upload);
  if (!inserted) return upload_server_error("New media upload creation DB error", inserted.error());
  log_info("new media upload id: {} token: {}", inserted->id, inserted->token);

  bool is_recorded = upload.media_source == MediaUploadSource::DeviceApi;
  // The new upload is both the target and the created entity of the event. An upload without a
  // user gives an event without a target user, since transform leaves an empty optional empty.
  auto published = mysql_queries::publish_firehose_event(
      server.mysql,
      {.event_type = is_recorded ? FirehoseEventType::DeviceMediaRecorded : FirehoseEventType::MediaUploaded,
       .maybe_target_user_token =
           upload.maybe_creator_user_token.transform([](const auto& token) { return token.text; }),
       .maybe_target_entity_token = inserted->token.text,
       .maybe_created_entity_token = inserted->token.text});
  // Only a warning, because the bytes and the row are already stored. Failing here would withhold
  // the token of an upload that exists.
  if (!published) log_warn("error publishing event: {}", published.error().display());
  return inserted->token;
}

struct UploadAudioSuccessResponse {
  bool success = true;
  MediaUploadToken upload_token;
};

// The list of types is a template argument, so each endpoint gets a function of its own with the
// plain signature that answer is given. The session and the rate limit are checked before the form
// is drained, so a refused caller is turned away without its body being read here.
template <const auto& allowed_mime_types>
Result<UploadAudioSuccessResponse, MediaFileUploadError> handle_upload(Call& call, UnreadForm<UploadMediaForm> unread) {
  // Programs pass the upload's token to an older job, so they don't need to own the upload.
  auto uploader = TRY(read_web_upload_session(call, MediaFileUploadError::NotAuthorized, Programs::Anonymous));
  TRY(rate_limit_upload(call, uploader));
  auto form = TRY(drain_multipart_request(call, unread));
  const auto& uuid = form.texts.at("uuid_idempotency_token");
  if (!uuid) return refuse_upload("no uuid");

  // A client that repeats a request gets the upload that was stored the first time.
  auto earlier = mysql_queries::get_media_upload_by_uuid(call.server.mysql, *uuid);
  // The lookup has two layers: the outer result tells whether the query worked, the inner one
  // whether an upload with this token exists.
  if (!earlier) return upload_server_error("Error checking for previous upload", earlier.error());
  // Returns before the file is looked at, so a repeated request succeeds even without a file, and
  // nothing is stored or published twice.
  if (*earlier) return UploadAudioSuccessResponse{.upload_token = (*earlier)->token};

  // Only a token that is about to be stored needs the right format. One that matched an earlier
  // upload has already been answered.
  TRY(validate_idempotency_token_format(*uuid));
  log_info("Upload maybe filesize: {}", debug(form.file ? std::optional(form.file->size) : std::nullopt));
  if (!form.file) return refuse_upload("missing file contents");
  // Must come before describe, so that the checksum and the stored bytes both belong to the file
  // without geotags. From here on, file is used for the contents, and form.file only for the name
  // and the size.
  auto file = TRY(remove_geotags_from_upload(*form.file));
  auto upload = TRY(describe(uploader, form, file, allowed_mime_types));
  auto token = TRY(store(call.server, file, upload));
  return UploadAudioSuccessResponse{.upload_token = std::move(token)};
}

}  // namespace

http::Response upload_audio_handler(Call& call) { return answer(call, handle_upload<audio_mime_types>); }
http::Response upload_image_handler(Call& call) { return answer(call, handle_upload<image_mime_types>); }
http::Response upload_media_handler(Call& call) { return answer(call, handle_upload<media_mime_types>); }
