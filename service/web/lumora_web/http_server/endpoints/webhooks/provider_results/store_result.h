#pragma once
// Downloads what a provider has made, determines its type and stores it in the library. If possible, download all files
// of a delivery before you store the first one. Otherwise, if a download takes long or the server is killed meanwhile,
// the next delivery stores the first files again.
#include "lib/files/temporary_file.h"
#include "schema/database/mysql_queries/queries/generic_inference/find_jobs.h"
#include "schema/database/mysql_queries/queries/media_files/insert_media_file.h"
#include "service/media_storage/media_storage.h"
#include "service/media_storage/result_row.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"
#include "service/web/lumora_web/http_server/endpoints/webhooks/provider_results/resolve_file_metadata.h"

class ServerState;

struct ResultKind {
  std::string_view word;                      // in messages
  std::optional<MediaFileClass> media_class;  // nullopt: splat or mesh, depending on the file's type
  Measures measures = Measures::None;
  bool with_thumbnails = false;
  bool turns_webp_into_png = false;
  std::optional<IdCategory> numbered_as = IdCategory::FileUpload;
  std::string_view maker = {};  // the provider's name in messages; empty for fal
};
inline constexpr ResultKind video_result{"video", MediaFileClass::Video, Measures::Video, true};
inline constexpr ResultKind audio_result{"audio", MediaFileClass::Audio};
inline constexpr ResultKind image_result{
    .word = "image", .media_class = MediaFileClass::Image, .measures = Measures::Image, .turns_webp_into_png = true};
inline constexpr ResultKind mesh_result{"mesh", std::nullopt};
inline constexpr ResultKind cover_result{
    .word = "cover image", .media_class = MediaFileClass::Image, .numbered_as = std::nullopt};

struct ResultFile {
  std::string url;
  std::optional<std::string> content_type;  // as declared by the provider
  std::optional<std::string> file_name;     // decides the type of a model if nothing else does
};

struct DownloadedFile {
  TemporaryFile file;
  ResolvedFileMetadata metadata;
};
using Download = Result<DownloadedFile, CommonWebError>;
Download download_result(const ResultKind& kind, const ResultFile& result);

Result<MediaFileToken, CommonWebError> store_result(const ServerState& server, const ResultKind& kind,
                                                    DownloadedFile downloaded,
                                                    mysql_queries::InsertMediaFileGenericArgs row);
