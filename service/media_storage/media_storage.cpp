#include "service/media_storage/media_storage.h"

#include "api_clients/thumbnail_generator/task_client/thumbnail_task.h"
#include "lib/ffmpeg_utils/ffprobe/measure_film.h"
#include "lib/file_types/sniff.h"
#include "lib/files/filesys/filesys.h"
#include "lib/files/images/image_info.h"
#include "lib/hashing/hashing.h"
#include "lib/log/log.h"
#include "lib/runtime/client.h"

using bucket_paths::MediaFileBucketPath;
using mysql_queries::InsertMediaFileGenericArgs;
using Step = MediaStorageError::Step;

static std::unexpected<MediaStorageError> failure(Step step, const std::string& what, Error cause) {
  auto message = fmt::format("Failed to {}: {}", what, cause.display());
  return fail(MediaStorageError{step, std::move(message), std::move(cause)});
}

static Result<void> weigh_and_hash(const std::filesystem::path& file, InsertMediaFileGenericArgs& row) {
  row.file_size_bytes = TRY(filesys::file_size(file));
  row.checksum_sha2 = TRY(sha256_hash_file(file));
  return {};
}

static Result<void, ImageInfoError> measure_image(const std::filesystem::path& file, InsertMediaFileGenericArgs& row) {
  auto info = TRY(ImageInfo::decode_image_from_file(file));
  row.maybe_frame_width = info.width;
  row.maybe_frame_height = info.height;
  return {};
}

// Returns whether the file itself is a video. The type as which it is stored doesn't matter, because an order can use
// any stored file as a video.
static bool is_video(const std::filesystem::path& file) {
  auto start = filesys::file_read_start(file, bytes_to_sniff);
  return start && get_mimetype_for_bytes(*start).value_or("").starts_with("video/");
}

static void measure_video(const MediaFileToStore& file, InsertMediaFileGenericArgs& row) {
  row.maybe_measured_millis.reset();
  if (file.measures != Measures::Video && !is_video(file.file)) return;
  auto video = ffmpeg_utils::measure_film(file.file);
  if (!video) {
    log_warn("Could not probe uploaded video: {}", video.error().debug());
    return;
  }
  row.maybe_measured_millis = video->millis;
  if (file.measures != Measures::Video) return;
  auto fill = [](auto& value, auto measured) {
    if (!value && std::in_range<uint32_t>(measured)) value = static_cast<uint32_t>(measured);
  };
  if (video->info.duration) fill(row.maybe_duration_millis, video->info.duration->duration_millis);
  if (video->info.dimensions) {
    fill(row.maybe_frame_width, video->info.dimensions->width);
    fill(row.maybe_frame_height, video->info.dimensions->height);
  }
}

static void store_companion(const LegacyBucketClient& bucket, const MediaFileBucketPath& beside,
                            const CompanionFile& companion) {
  auto path = MediaFileBucketPath::from_object_hash(beside.object_hash, beside.maybe_prefix, companion.suffix);
  log_info("Uploading original sibling to bucket path: {}", path.full_object_path());
  auto uploaded =
      bucket.upload_filename_with_content_type(path.full_object_path(), companion.file, companion.mime_type);
  if (!uploaded) log_warn("Upload original sibling to bucket error: {}", uploaded.error().debug());
}

Result<StoredObject, MediaStorageError> store_object(const LegacyBucketClient& bucket, const MediaFileToStore& file) {
  runtime::ignore_disconnect();  // otherwise, a video could be stored without the length by which it is billed
  auto row = file.row;
  if (auto hashed = weigh_and_hash(file.file, row); !hashed)
    return failure(Step::Hash, fmt::format("hash {} bytes", file.label), hashed.error());

  measure_video(file, row);
  if (!row.maybe_duration_millis) row.maybe_duration_millis = file.duration_unless_measured;
  if (file.measures == Measures::Image)
    if (auto measured = measure_image(file.file, row); !measured)
      return failure(Step::Measure, "decode image info", measured.error());

  auto extension = file.extension.empty() ? std::nullopt : std::optional(file.extension);
  auto path = MediaFileBucketPath::generate_new(file.prefix, extension);
  log_info("{}: {}", file.upload_line, path.full_object_path());
  auto uploaded = bucket.upload_filename_with_content_type(path.full_object_path(), file.file,
                                                           row.maybe_mime_type.value_or("application/octet-stream"));
  if (!uploaded) return failure(Step::Upload, fmt::format("upload {} to bucket", file.label), uploaded.error());
  if (file.companion) store_companion(bucket, path, *file.companion);
  return StoredObject{std::move(path), std::move(row)};
}

void request_thumbnails(const LegacyBucketClient& bucket, const StoredObject& video, const MediaFileToken& token) {
  auto type = find_str<ThumbnailTaskInputMimeType>(video.row.maybe_mime_type.value_or(""));
  ThumbnailTaskBuilder task{.source_mimetype = type.value_or(ThumbnailTaskInputMimeType::MP4),
                            .bucket = bucket.bucket_name(),
                            .path = video.path.full_object_path(),
                            .output_suffix = "thumb",
                            .event_id = token.text};
  runtime::spawn([task = std::move(task)] {
    if (auto sent = task.send_all(); !sent)
      log_error("Failed to create some/all thumbnail tasks: {}", variant_name(sent.error()));
  });
}

Result<MediaFileToken, MediaStorageError> store_media_file(const mysql::Pool& mysql, const LegacyBucketClient& bucket,
                                                           MediaFileToStore file) {
  auto object = TRY(store_object(bucket, file));
  auto inserted =
      file.uploaded_from
          ? mysql_queries::insert_media_file_from_file_upload(mysql, object.path, *file.uploaded_from, object.row)
          : mysql_queries::insert_media_file_generic(mysql, object.path, object.row, file.numbered_as);
  if (!inserted) return failure(Step::Insert, fmt::format("insert {} media file record", file.label), inserted.error());
  if (file.with_thumbnails) request_thumbnails(bucket, object, inserted->token);
  return std::move(inserted->token);
}
