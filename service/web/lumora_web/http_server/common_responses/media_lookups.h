#pragma once
// Looks up the media files that a request names. If one of them doesn't exist or was deleted, the request fails with a
// 400 that says so. It also fails if a token is repeated, except where a function accepts that.
#include <map>

#include "schema/database/mysql_queries/queries/media_files/get_media_files.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"
#include "service/web/lumora_web/http_server/common_responses/media_links.h"

using MediaFileTokens = std::vector<MediaFileToken>;
using MediaFileUrls = std::map<MediaFileToken, std::string>;

// Returns the files in any order.
Result<std::vector<mysql_queries::MediaFileThumbnailRow>, CommonWebError> fetch_all_required_media_files(
    Transactor db, const MediaFileTokens& tokens);

// Returns the public URL from which a provider can download the file. `limits_size` selects
// MediaHost::url_of_limited_size().
std::string url_for_provider(const MediaHost& host, const mysql_queries::MediaFileThumbnailRow& file, bool limits_size);
Result<MediaFileUrls, CommonWebError> lookup_image_urls_as_map(Transactor db, const MediaHost& host,
                                                               const MediaFileTokens& tokens, bool limits_size = false);
// Returns the URLs in the order of the tokens, or nullopt if there are no tokens.
Result<std::optional<std::vector<std::string>>, CommonWebError> lookup_image_urls_as_optional_list(
    Transactor db, const MediaHost& host, const MediaFileTokens& tokens);

struct MediaFileUrlsInOrder {
  std::vector<std::string> list;  // one per token, including repeated ones
  MediaFileUrls map;
  MediaFileUrls of_limited_size;  // the same as `map` if there is an override
};
// Accepts repeated tokens.
Result<MediaFileUrlsInOrder, CommonWebError> lookup_media_files_as_cdn_url_list_and_map(
    Transactor db, const MediaHost& host, const MediaFileTokens& tokens,
    const std::optional<std::string>& cdn_override = {});
// Returns the file's URL. An override replaces everything before the path.
std::string apply_media_cdn_override(const MediaLinks& links, std::optional<std::string> cdn_override);

// Returns what is known about the previews of these videos. Files that can't be found or read are left out, because
// lists can do without their previews.
std::map<MediaFileToken, VideoThumbnailInfo> lookup_video_thumbnail_info_by_tokens(Transactor db,
                                                                                   const MediaFileTokens& tokens);
