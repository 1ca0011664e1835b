// Uploads of PMX models. A model refers to its textures by relative paths, so it comes in an archive together with
// them, and the archive is unpacked into the bucket.
#include "lib/file_types/sniff.h"
#include "lib/files/filesys/filesys.h"
#include "lib/files/media/geotags.h"
#include "lib/log/log.h"
#include "service/web/lumora_web/http_server/endpoints/media_files/upload/engine_asset.h"
#include "service/web/lumora_web/http_server/endpoints/media_files/upload/pmx_files.h"
#include "service/web/lumora_web/http_server/endpoints/media_files/upload/uploaded_archive.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::InsertMediaFileGenericArgs;

namespace {

struct UploadPmxFileForm {
  std::string uuid_idempotency_token;
  MediaFileEngineCategory engine_category;
  std::optional<std::string> maybe_title;
  std::optional<Visibility> maybe_visibility;
  std::optional<MediaFileAnimationType> maybe_animation_type;
  std::optional<uint64_t> maybe_duration_millis;

  static constexpr FormSizes largest{.file = 512 << 20, .text = 2048};
};

Result<void> store_beside(const LegacyBucketClient& bucket, const bucket_paths::MediaFileBucketPath& model,
                          const std::filesystem::path& name, const std::filesystem::path& file) {
  TRY(remove_geotags_from_file(file));
  auto mime_type = get_mimetype_for_bytes(TRY(filesys::file_read_start(file, bytes_to_sniff)));
  return bucket.upload_filename_with_content_type(fmt::format("{}/{}", model.directory, name.string()), file,
                                                  mime_type.value_or("application/octet-stream"));
}

// Fails with a text that the client gets to see.
Result<StoredObject, std::string_view> extract_and_upload_pmx_files(const Call& call,
                                                                    const std::filesystem::path& archive,
                                                                    const std::filesystem::path& folder,
                                                                    InsertMediaFileGenericArgs row) {
  constexpr size_t most_entries = 255;
  auto entries = list_zip_archive(archive, most_entries);
  if (!entries) return fail(to_str(entries.error()));
  auto files = TRY(choose_pmx_files(*entries));
  auto unpacked = [&](size_t number) { return folder / std::to_string(number); };
  auto is_wanted = [&](size_t number) { return number == files.model || !files.names[number].empty(); };
  auto done = unpack_zip_archive(
      archive, [&](size_t number) { return is_wanted(number) ? std::optional(unpacked(number)) : std::nullopt; });
  if (!done) return fail(to_str(done.error()));

  const auto& bucket = call.server.public_bucket;
  auto failed = [](const Error& error) {
    log_warn("Upload media bytes to bucket error: {}", error.debug());
    return fail(std::string_view("upload error"));
  };
  auto model = store_object(
      bucket, {.file = unpacked(files.model), .prefix = "upload_", .extension = ".pmx", .row = std::move(row)});
  if (!model) return failed(model.error().cause);
  for (size_t i = 0; i < files.names.size(); ++i) {
    if (files.names[i].empty()) continue;
    auto stored = store_beside(bucket, model->path, files.names[i], unpacked(i));
    if (!stored) return failed(stored.error());
  }
  return *std::move(model);
}

Result<UploadMediaSuccessResponse, MediaFileUploadError> upload_pmx(Call& call, Form<UploadPmxFileForm> form) {
  TRY(uploader_if_admitted(call, require_moderator(call)));
  // Reads the user again, because the guard may return cached preferences.
  auto uploader = TRY(uploader_if_admitted(call, require_user_session_extended(call)));
  TRY(validate_and_spend_idempotency_token(call, form->uuid_idempotency_token));
  auto row = upload_row(uploader, form->maybe_visibility, std::nullopt);
  row.media_class = MediaFileClass::Mesh;
  row.media_type = MediaFileType::Pmx;
  row.maybe_mime_type = "application/octet-stream";
  describe_asset(*form, row);

  auto archive = TRY(path_of_archive(form.file, "unsupported file extension. Must be zip or pmx."));
  auto folder = call.server.temp_dirs.new_tempdir("pmx");
  if (!folder) return upload_server_error("Problem creating temp dir", folder.error());
  auto model = extract_and_upload_pmx_files(call, archive, folder->path(), std::move(row));
  if (!model) return refuse_archive(model.error());
  auto inserted = mysql_queries::insert_media_file_from_file_upload(
      call.server.mysql, model->path, mysql_queries::FileUploadOrigin::Upload, model->row);
  if (!inserted) return upload_server_error("New file creation DB error", inserted.error());
  return UploadMediaSuccessResponse{.media_file_token = std::move(inserted->token)};
}

}  // namespace

http::Response upload_pmx_media_file_handler(Call& call) { return answer(call, upload_pmx); }
