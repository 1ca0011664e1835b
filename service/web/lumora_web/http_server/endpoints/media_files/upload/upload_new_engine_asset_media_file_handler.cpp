// Uploads of files for the engine of the 3D editor. The file's extension decides its format, and the client states its
// purpose.
#include "service/web/lumora_web/http_server/endpoints/media_files/upload/engine_asset.h"

using Category = MediaFileEngineCategory;

namespace {

struct UploadNewEngineAssetFileForm {
  std::string uuid_idempotency_token;
  MediaFileEngineCategory engine_category;
  std::optional<std::string> maybe_title;
  std::optional<Visibility> maybe_visibility;
  std::optional<MediaFileAnimationType> maybe_animation_type;
  std::optional<uint64_t> maybe_duration_millis;
  std::optional<std::string> maybe_generation_provider;

  static constexpr FormSizes largest{.file = 5ull << 30, .text = 2048};
};

struct AssetFormat {
  std::string_view extension, mime_type;
  MediaFileClass media_class;
  MediaFileType media_type;
};
constexpr AssetFormat formats[] = {
    {".bvh", "application/octet-stream", MediaFileClass::Dimensional, MediaFileType::Bvh},
    {".fbx", "application/octet-stream", MediaFileClass::Mesh, MediaFileType::Fbx},
    {".glb", "application/octet-stream", MediaFileClass::Mesh, MediaFileType::Glb},
    {".gltf", "application/octet-stream", MediaFileClass::Mesh, MediaFileType::Gltf},
    {".pmd", "application/octet-stream", MediaFileClass::Mesh, MediaFileType::Pmd},
    {".vmd", "application/octet-stream", MediaFileClass::Dimensional, MediaFileType::Vmd},
    // The engine reads CSV files as VMD.
    {".csv", "application/octet-stream", MediaFileClass::Dimensional, MediaFileType::Vmd},
    {".jpg", "image/jpeg", MediaFileClass::Image, MediaFileType::Jpg},
    {".png", "image/png", MediaFileClass::Image, MediaFileType::Png},
    {".gif", "image/gif", MediaFileClass::Image, MediaFileType::Gif},
    {".mp4", "video/mp4", MediaFileClass::Video, MediaFileType::Mp4},
};

// Images and videos are shown on planes, so they have no animation type.
Result<void, MediaFileUploadError> check_plane(const UploadNewEngineAssetFileForm& form, std::string_view what,
                                               Category plane) {
  if (animation_type_of(form)) return refuse_upload(fmt::format("{} files cannot have an animation type.", what));
  if (form.maybe_duration_millis && plane == Category::ImagePlane)
    return refuse_upload("Image files cannot have a duration");
  if (form.engine_category != plane)
    return refuse_upload(fmt::format("{} files are only allowed for {}.", what, plane));
  return {};
}

Result<AssetFormat, MediaFileUploadError> check_format(const UploadNewEngineAssetFileForm& form,
                                                       const std::string& extension) {
  if (extension.empty()) return refuse_upload("no file extension");
  if (extension == ".csv" && form.engine_category != Category::Expression)
    return refuse_upload("CSV files are only allowed for expressions.");
  for (auto image : {".jpg", ".png", ".gif", ".jpeg"})
    if (extension == image) TRY(check_plane(form, "Image", Category::ImagePlane));
  if (extension == ".mp4") TRY(check_plane(form, "Video", Category::VideoPlane));
  auto format = std::ranges::find(formats, extension, &AssetFormat::extension);
  if (format != std::end(formats)) return *format;
  return refuse_upload(
      "unsupported file extension. Must be bvh, glb, gltf, fbx, csv (for expressions), or jpg, png, gif (for "
      "image_plane), or mp4 (for video_plane).");
}

Result<UploadMediaSuccessResponse, MediaFileUploadError> upload_engine_asset(Call& call,
                                                                             Form<UploadNewEngineAssetFileForm> form) {
  if (form->engine_category == Category::Animation && form->maybe_duration_millis.value_or(0) == 0)
    return refuse_upload("duration_millis must be supplied for animations");
  auto uploader = TRY(read_web_upload_session(call, MediaFileUploadError::NotAuthorized));
  TRY(rate_limit_upload(call, uploader));
  TRY(validate_and_spend_idempotency_token(call, form->uuid_idempotency_token));
  auto format = TRY(check_format(*form, std::filesystem::path(form.file.file_name.value_or("")).extension()));

  auto row = upload_row(uploader, form->maybe_visibility, form->maybe_generation_provider);
  row.media_class = format.media_class;
  row.media_type = format.media_type;
  row.maybe_mime_type = format.mime_type;
  describe_asset(*form, row);
  auto file = TRY(remove_geotags_from_upload(form.file));
  return store_upload(call, {.file = std::move(file),
                             .prefix = "asset_",
                             .extension = std::string(format.extension),
                             .row = std::move(row),
                             .uploaded_from = mysql_queries::FileUploadOrigin::Upload});
}

}  // namespace

http::Response upload_new_engine_asset_media_file_handler(Call& call) { return answer(call, upload_engine_asset); }
