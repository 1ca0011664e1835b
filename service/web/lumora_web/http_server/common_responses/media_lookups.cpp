/*
 * Turns requested tokens into rows or URLs. The strict lookups go through find_all(), which makes
 * one query, drops rows that weren't asked for and accepts the result only if the number of files
 * equals the number of tokens. URLs are then collected in a map by token, from which lists are put
 * back into the order of the request. The lookup of thumbnail infos bypasses find_all(), so
 * neither gaps nor database errors make it fail.
 */
#include "service/web/lumora_web/http_server/common_responses/media_lookups.h"

#include "lib/log/log.h"
#include "lib/url_utils/url.h"
#include "service/web/lumora_web/http_server/web_utils/bulk_requests.h"

using mysql_queries::MediaFileThumbnailRow;
using Files = std::vector<MediaFileThumbnailRow>;

static std::string shown(const MediaFileTokens& tokens) {
  std::string text;
  for (const auto& token : tokens) text += (text.empty() ? "" : ", ") + debug(token);
  return text;
}

// Describes which tokens were requested, which of them are missing, and which were found.
static std::string difference(const Files& files, const MediaFileTokens& tokens) {
  MediaFileTokens found, missing;
  for (const auto& file : files) found.push_back(file.token);
  std::set<MediaFileToken> known(found.begin(), found.end());
  // A missing token that was requested twice is listed twice, whereas a repeated token that was
  // found isn't listed as missing at all.
  std::ranges::copy_if(tokens, std::back_inserter(missing), [&](const auto& token) { return !known.contains(token); });
  return fmt::format(", in original: [{}], req {{{}}}, ret {{{}}}", shown(missing), shown(tokens), shown(found));
}

static Result<Files, CommonWebError> find_all(Transactor db, const MediaFileTokens& tokens, std::string_view what,
                                              bool tells_difference = true) {
  auto files = mysql_queries::batch_get_media_file_thumbnails_by_tokens(db, tokens);
  if (!files) {
    log_error("Error getting media files by tokens: {}", debug(files.error()));
    return fail(files.error());
  }
  // The database ignores blanks after a token, so it may return files whose tokens differ from the requested ones.
  // Callers would not find those.
  std::set<MediaFileToken> wanted(tokens.begin(), tokens.end());
  std::erase_if(*files, [&](const auto& file) { return !wanted.contains(file.token); });
  // A token given twice counts twice here but matches one row, so a request for a and a is
  // refused, with an empty list of missing files.
  if (files->size() == tokens.size()) return *std::move(files);
  log_warn("Wrong number of media files returned for tokens: {} found for {} {}", files->size(), tokens.size(), what);
  return fail(CommonWebError::bad_input(
      fmt::format("Not all media files could be found. Media files found: {}, {} provided: {}{}", files->size(), what,
                  tokens.size(), tells_difference ? difference(*files, tokens) : "")));
}

Result<Files, CommonWebError> fetch_all_required_media_files(Transactor db, const MediaFileTokens& tokens) {
  // The message then gives the counts without the lists of tokens.
  return find_all(db, tokens, "tokens", false);
}

std::string url_for_provider(const MediaHost& host, const MediaFileThumbnailRow& file, bool limits_size) {
  auto path = file.location.bucket_path().full_object_path();
  return limits_size ? host.url_of_limited_size(path, file.file_size_bytes) : host.url(path);
}

static MediaFileUrls urls_for_provider(const MediaHost& host, const Files& files, bool limits_size) {
  MediaFileUrls urls;
  for (const auto& file : files) urls[file.token] = url_for_provider(host, file, limits_size);
  return urls;
}

Result<MediaFileUrls, CommonWebError> lookup_image_urls_as_map(Transactor db, const MediaHost& host,
                                                               const MediaFileTokens& tokens, bool limits_size) {
  return urls_for_provider(host, TRY(find_all(db, tokens, "tokens")), limits_size);
}

static std::vector<std::string> in_order(const MediaFileUrls& urls, const MediaFileTokens& tokens) {
  std::vector<std::string> list;
  // at() would throw for an unknown token. The callers pass tokens that find_all() has already
  // matched, so each has an entry.
  for (const auto& token : tokens) list.push_back(urls.at(token));
  return list;
}

Result<std::optional<std::vector<std::string>>, CommonWebError> lookup_image_urls_as_optional_list(
    Transactor db, const MediaHost& host, const MediaFileTokens& tokens) {
  // An empty request makes no query.
  if (tokens.empty()) return std::nullopt;
  return in_order(TRY(lookup_image_urls_as_map(db, host, tokens)), tokens);
}

std::string apply_media_cdn_override(const MediaLinks& links, std::optional<std::string> cdn_override) {
  if (!cdn_override) return links.cdn_url;
  while (cdn_override->ends_with('/')) cdn_override->pop_back();
  // Just the parsed path is kept, so a query string or fragment is lost. An override ending in
  // /files// and the path /media/a.png give /files/media/a.png. If the URL can't be parsed, it is
  // returned without the override.
  auto url = Url::parse(links.cdn_url);
  return url ? *cdn_override + url->path : links.cdn_url;
}

Result<MediaFileUrlsInOrder, CommonWebError> lookup_media_files_as_cdn_url_list_and_map(
    Transactor db, const MediaHost& host, const MediaFileTokens& tokens,
    const std::optional<std::string>& cdn_override) {
  // find_all() compares counts, so repeats are removed first. For b, a, b it looks up two tokens,
  // while the list below is built from all three.
  auto files = TRY(find_all(db, without_duplicates(tokens), "unique tokens"));
  auto urls = urls_for_provider(host, files, false);
  for (auto& [token, url] : urls) url = apply_media_cdn_override({.cdn_url = url}, cdn_override);
  // An override turns off the size limit, and the plain URLs are copied instead.
  auto of_limited_size = cdn_override ? urls : urls_for_provider(host, files, true);
  // The list must be built before urls is moved. The braces guarantee this, as they evaluate their
  // elements from left to right.
  return MediaFileUrlsInOrder{in_order(urls, tokens), std::move(urls), std::move(of_limited_size)};
}

std::map<MediaFileToken, VideoThumbnailInfo> lookup_video_thumbnail_info_by_tokens(Transactor db,
                                                                                   const MediaFileTokens& tokens) {
  auto files = mysql_queries::batch_get_media_file_thumbnails_by_tokens(db, tokens);
  if (!files) {
    log_warn("Error looking up video thumbnail info; falling back to NULL versions: {}", debug(files.error()));
    return {};
  }
  std::map<MediaFileToken, VideoThumbnailInfo> infos;
  for (auto& file : *files) infos[std::move(file.token)] = {file.created_at, file.location.maybe_thumbnail_version};
  return infos;
}
