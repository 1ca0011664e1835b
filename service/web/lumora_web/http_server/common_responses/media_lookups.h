#pragma once
// The media files that a request names. Every token must name a live file, and only where it says so may one stand
// there twice; otherwise the caller gets a 400 that tells which are missing.
#include <map>

#include "schema/database/mysql_queries/queries/media_files/get_media_files.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"
#include "service/web/lumora_web/http_server/common_responses/media_links.h"

using MediaFileTokens = std::vector<MediaFileToken>;
using MediaFileUrls = std::map<MediaFileToken, std::string>;

// In no particular order.
Result<std::vector<mysql_queries::MediaFileListItem>, CommonWebError> fetch_all_required_media_files(
    Transactor db, const MediaFileTokens& tokens);

// Public URLs, for providers to fetch.
Result<MediaFileUrls, CommonWebError> lookup_image_urls_as_map(Transactor db, const MediaHost& host,
                                                               const MediaFileTokens& tokens);
// In the order of the tokens; none for no tokens.
Result<std::optional<std::vector<std::string>>, CommonWebError> lookup_image_urls_as_optional_list(
    Transactor db, const MediaHost& host, const MediaFileTokens& tokens);

struct MediaFileUrlsInOrder {
  std::vector<std::string> list;  // one for each token, repeated where it was
  MediaFileUrls map;
};
// Tokens may repeat.
Result<MediaFileUrlsInOrder, CommonWebError> lookup_media_files_as_cdn_url_list_and_map(
    Transactor db, const MediaHost& host, const MediaFileTokens& tokens,
    const std::optional<std::string>& cdn_override = {});
// The file's URL; with an override, only its path behind that.
std::string apply_media_cdn_override(const MediaLinks& links, std::optional<std::string> cdn_override);

// For previews in lists, which do without: what can't be found or read is left out.
std::map<MediaFileToken, VideoThumbnailInfo> lookup_video_thumbnail_info_by_tokens(Transactor db,
                                                                                   const MediaFileTokens& tokens);
