/*
 * Fetches a provider's file into a temporary file and turns it into a stored media file with its
 * database row. download_result() downloads the file, finds its type and, if the kind asks for it,
 * converts it. store_result() takes over the resulting DownloadedFile, completes the row that the
 * caller has begun and passes both to the media storage. The ResultKind steers both steps.
 */
#include "service/web/lumora_web/http_server/endpoints/webhooks/provider_results/store_result.h"

#include "lib/file_types/sniff.h"
#include "lib/files/filesys/filesys.h"
#include "lib/files/images/image_info.h"
#include "lib/http_client/download.h"
#include "lib/log/log.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::InsertMediaFileGenericArgs;

namespace {

std::unexpected<CommonWebError> server_error(const std::string& message) {
  log_warn("{}", message);
  return fail(CommonWebError::server_error_with_message(message));
}

// Tries twice, because providers sometimes return an almost empty file if it is requested too early.
Result<TemporaryFile, CommonWebError> download(const ResultKind& kind, const std::string& url) {
  auto attempt = [&](std::string_view on_retry) -> Result<TemporaryFile, CommonWebError> {
    auto file = http_download_url_to_file(url, UrlFrom::OurselvesOrProvider);
    if (file) return *std::move(file);
    auto reason = file.error().display();
    log_warn("Failed to download {}{} from {}: {}", kind.word, on_retry, url, reason);
    return fail(CommonWebError(Error(fmt::format("Failed to download {}{}: {}", kind.word, on_retry, reason))));
  };
  constexpr uint64_t next_to_nothing = 10;
  // An error of the first attempt is returned at once. The second attempt is only for downloads
  // that succeeded with 10 bytes or fewer.
  auto file = TRY(attempt(""));
  auto size = TRY(filesys::file_size(file.path()));
  if (size > next_to_nothing) return file;
  log_warn("Downloaded only {} bytes from {} — retrying once", size, url);
  file = TRY(attempt(" on retry"));
  // After the retry, only an empty file is an error. One of 5 bytes passes here and is left to the
  // detection of its type.
  if (TRY(filesys::file_size(file.path())) == 0)
    return server_error(fmt::format("The {} at {} is empty", kind.word, url));
  return file;
}

// The metadata is fixed instead of being detected again, since the converter has just written a
// PNG file.
Download as_png(const TemporaryFile& webp) {
  log_info("Zentile can't handle WebP images yet; converting to PNG...");
  auto png = webp_file_to_png_file(webp.path());
  if (!png) {
    log_warn("Failed to convert WebP to PNG: {}", png.error().display());
    return fail(CommonWebError(png.error()));
  }
  return DownloadedFile{*std::move(png), {"image/png", MetadataSource::MagicBytes, FileExtension::Png}};
}

std::string unknown_type_message(const ResultKind& kind, const ResultFile& result, uint64_t bytes) {
  if (!kind.maker.empty())
    return fmt::format("Could not determine file type for {} {} (bytes: {})", kind.maker, kind.word, bytes);
  return fmt::format("Could not determine file type for {} (bytes: {}, fal content_type: {})", kind.word, bytes,
                     debug(result.content_type));
}

// row.media_type must be set before this call, because it tells splats (PLY) from meshes.
void describe_model(InsertMediaFileGenericArgs& row) {
  if (row.media_type == MediaFileType::Ply) {
    row.media_class = MediaFileClass::Splat;
    row.origin_product_category = MediaFileOriginProductCategory::WorldGen;
  } else {
    row.media_class = MediaFileClass::Mesh;
    row.maybe_engine_category = MediaFileEngineCategory::Object;
  }
}

}  // namespace

Download download_result(const ResultKind& kind, const ResultFile& result) {
  auto file = TRY(download(kind, result.url));
  auto first_bytes = TRY(filesys::file_read_start(file.path(), bytes_to_sniff));
  // A kind without a media class is a model. Only for models may the file name decide the type, so
  // it is withheld for the other kinds.
  bool is_model = !kind.media_class;
  auto metadata = resolve_file_metadata(first_bytes, result.content_type, is_model ? result.file_name : std::nullopt);
  // If the size can't be read for the message, that error is returned instead.
  if (!metadata) return server_error(unknown_type_message(kind, result, TRY(filesys::file_size(file.path()))));
  log_info("File type: {}, extension: {}, source: {}", metadata->mime_type, metadata->extension, metadata->source);
  if (kind.turns_webp_into_png && metadata->extension == FileExtension::Webp) return as_png(file);
  return DownloadedFile{std::move(file), *std::move(metadata)};
}

Result<MediaFileToken, CommonWebError> store_result(const ServerState& server, const ResultKind& kind,
                                                    DownloadedFile downloaded, InsertMediaFileGenericArgs row) {
  // These refer to the parameter, which keeps the temporary file alive until the upload has
  // returned.
  auto& [file, metadata] = downloaded;
  row.media_type = try_from_mime_type(metadata.mime_type);
  // Checked before the upload, so that an unsupported type leaves nothing stored.
  if (!row.media_type) return server_error("Unsupported media file type: " + metadata.mime_type);
  if (kind.media_class) row.media_class = *kind.media_class;
  else describe_model(row);
  // Moved only here, because the checks above still read the type.
  row.maybe_mime_type = std::move(metadata.mime_type);

  auto token = store_media_file(server.mysql, server.public_bucket,
                                {.file = file.path(),
                                 .label = kind.word,
                                 .extension = extension_with_period(metadata.extension),
                                 .measures = kind.measures,
                                 .with_thumbnails = kind.with_thumbnails,
                                 .row = std::move(row),
                                 .numbered_as = kind.numbered_as});
  if (!token) {
    // The log gets the message, while the reply is made from the cause.
    log_warn("{}", token.error().message);
    return fail(CommonWebError(token.error().cause));
  }
  log_info("Media file of {} uploaded with token: {}", kind.word, *token);
  return *std::move(token);
}
