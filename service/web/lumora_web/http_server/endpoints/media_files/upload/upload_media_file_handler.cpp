#include "lib/files/filesys/filesys.h"
#include "lib/text/text.h"
#include "service/web/lumora_web/http_server/endpoints/media_files/upload/older_upload_form.h"
#include "service/web/lumora_web/http_server/endpoints/media_files/upload/permitted_mime_types.h"
#include "service/web/lumora_web/http_server/endpoints/media_files/upload/uploaded_file.h"

namespace {

struct FileKind {
  std::string mime_type;
  MediaFileType media_type;
  std::string extension;
};

// 3D formats that can't be told apart by a MIME type.
struct Signature {
  std::string_view first_bytes, mime_type;
  MediaFileType media_type;
};
constexpr Signature signatures_3d[] = {
    {"HIERARCHY", "application/octet-stream", MediaFileType::Bvh},
    {"Kaydara FBX Binary", "application/octet-stream", MediaFileType::Fbx},
    {"{", "application/json", MediaFileType::Gltf},
};

Result<FileKind, MediaFileUploadError> kind_of_3d_file(const std::filesystem::path& file) {
  auto start = filesys::file_read_start(file, 32);
  if (!start) return upload_server_error("Problem reading file", start.error());
  for (const auto& [first_bytes, mime_type, type] : signatures_3d)
    if (start->starts_with(first_bytes)) return FileKind{std::string(mime_type), type, fmt::format(".{}", type)};
  return refuse_unknown_mime_type(std::nullopt);
}

Result<FileKind, MediaFileUploadError> kind_of_file(const std::filesystem::path& file, std::string_view name) {
  auto mime_type = TRY(sniff_upload(file));
  if (!mime_type) return kind_of_3d_file(file);
  if (mime_type == "application/gzip" && name.ends_with(".spz"))
    return FileKind{*mime_type, MediaFileType::Spz, ".spz"};
  auto is_among = [&](const auto& types) { return std::ranges::find(types, *mime_type) != std::end(types); };
  if (!is_among(AUDIO_MIME_TYPES) && !is_among(IMAGE_MIME_TYPES) && !is_among(VIDEO_MIME_TYPES))
    return refuse_mime_type(*mime_type);
  auto media_type = try_from_mime_type(*mime_type);
  if (!media_type) return refuse_unknown_mime_type(mime_type);
  return FileKind{*mime_type, *media_type, extension_of_mime_type(*mime_type)};
}

Result<UploadMediaSuccessResponse, MediaFileUploadError> process_upload_media_file(
    Call& call, UnreadForm<UploadMediaFileForm> unread) {
  auto uploader = TRY(read_upload_session(call));
  TRY(rate_limit_upload(call, uploader));
  auto form = TRY(drain_multipart_request(call, unread));
  auto [visibility, file] = TRY(check_older_upload(call, form));
  auto name = to_ascii_lower(trim(form.file->file_name.value_or("")));
  auto kind = TRY(kind_of_file(file, name));
  if (name.contains("ceramic") && name.ends_with(".spz")) kind.extension = ".ceramic.spz";

  auto row = upload_row(uploader, visibility, form.texts.at("maybe_generation_provider"));
  row.media_class = to_media_class(kind.media_type);
  row.media_type = kind.media_type;
  row.maybe_title = form.texts.at("title");
  row.maybe_origin_filename = form.file->file_name;
  bool is_video = row.media_class == MediaFileClass::Video;
  auto duration = TRY(audio_duration_millis(file, kind.mime_type));
  row.maybe_mime_type = std::move(kind.mime_type);
  return store_upload(call, {.file = file,
                             .prefix = "upload_",
                             .extension = std::move(kind.extension),
                             .measures = is_video ? Measures::Video : Measures::None,
                             .duration_unless_measured = duration,
                             .row = std::move(row)});
}

}  // namespace

http::Response upload_media_file_handler(Call& call) { return answer(call, process_upload_media_file); }
