// The older endpoint for videos. It accepts only MP4, and doesn't convert the file.
#include "lib/files/videos/get_mp4_info.h"
#include "service/web/lumora_web/http_server/endpoints/media_files/upload/older_upload_form.h"
#include "service/web/lumora_web/http_server/endpoints/media_files/upload/uploaded_file.h"

// Browsers name a file "blob" if they have recorded it themselves.
static bool is_from_device(const OlderUploadForm& form) {
  // Only "device" and "file" settle the question. With any other text the file name decides, and a
  // form without a file counts as not from a device. at() throws if the form has no entry for
  // "source", so the entry must exist even when the client sent none.
  const auto& source = form.texts.at("source");
  if (source == "device" || source == "file") return source == "device";
  return form.file && form.file->file_name == "blob";
}

static Result<UploadMediaSuccessResponse, MediaFileUploadError> upload_video(Call& call,
                                                                             UnreadForm<UploadMediaFileForm> unread) {
  // Overrides the default error for banned users, so they get the plain NotAuthorized here. This
  // and the rate limit come first, while the form is still unread.
  auto uploader = TRY(read_web_upload_session(call, MediaFileUploadError::NotAuthorized));
  TRY(rate_limit_upload(call, uploader));
  auto form = TRY(drain_multipart_request(call, unread));
  auto [visibility, file] = TRY(check_older_upload(call, form));
  auto mime_type = TRY(sniff_upload(file));
  if (!mime_type) return refuse_upload("unknown mimetype");
  if (mime_type != "video/mp4") return refuse_upload("unsupported mimetype");
  // The first bytes can look like MP4 although the rest can't be parsed. Such a file ends in a
  // server error, not in a refusal like the wrong types above.
  auto info = get_mp4_info_for_file(file);
  if (!info) return upload_server_error("Error reading mp4 info", info.error());

  // This form names no generation provider, so the origin below depends only on is_from_device().
  auto row = upload_row(uploader, visibility, std::nullopt);
  row.media_class = MediaFileClass::Video;
  row.media_type = MediaFileType::Mp4;
  row.maybe_title = form.texts.at("title");
  row.maybe_duration_millis = info->duration_millis;
  row.maybe_mime_type = mime_type;
  using enum mysql_queries::FileUploadOrigin;
  return store_upload(call, {.file = file,
                             .prefix = "video_",
                             .extension = ".mp4",
                             .row = std::move(row),
                             .uploaded_from = is_from_device(form) ? DeviceApi : Upload});
}

http::Response upload_video_media_file_handler(Call& call) { return answer(call, upload_video); }
