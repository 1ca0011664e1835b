#include "service/web/lumora_web/http_server/common_responses/media_lookups.h"

#include "lib/log/log.h"
#include "lib/url_utils/url.h"
#include "service/web/lumora_web/http_server/web_utils/bulk_requests.h"

using mysql_queries::MediaFileListItem;

static std::string shown(const MediaFileTokens& tokens) {
  std::string text;
  for (const auto& token : tokens) text += (text.empty() ? "" : ", ") + debug(token);
  return text;
}

// Describes which tokens were requested, which of them are missing, and which were found.
template <class File>
static std::string difference(const std::vector<File>& files, const MediaFileTokens& tokens) {
  MediaFileTokens found, missing;
  for (const auto& file : files) found.push_back(file.token);
  std::set<MediaFileToken> known(found.begin(), found.end());
  std::ranges::copy_if(tokens, std::back_inserter(missing), [&](const auto& token) { return !known.contains(token); });
  return fmt::format(", in original: [{}], req {{{}}}, ret {{{}}}", shown(missing), shown(tokens), shown(found));
}

template <class File>
static Result<std::vector<File>, CommonWebError> require_all(Result<std::vector<File>, DatabaseError> files,
                                                             const MediaFileTokens& tokens, std::string_view what,
                                                             bool tells_difference = true) {
  if (!files) {
    log_error("Error getting media files by tokens: {}", debug(files.error()));
    return fail(files.error());
  }
  // The database ignores blanks after a token, so it may return files whose tokens differ from the requested ones.
  // Callers would not find those.
  std::set<MediaFileToken> wanted(tokens.begin(), tokens.end());
  std::erase_if(*files, [&](const File& file) { return !wanted.contains(file.token); });
  if (files->size() == tokens.size()) return *std::move(files);
  log_warn("Wrong number of media files returned for tokens: {} found for {} {}", files->size(), tokens.size(), what);
  return fail(CommonWebError::bad_input(
      fmt::format("Not all media files could be found. Media files found: {}, {} provided: {}{}", files->size(), what,
                  tokens.size(), tells_difference ? difference(*files, tokens) : "")));
}

Result<std::vector<MediaFileListItem>, CommonWebError> fetch_all_required_media_files(Transactor db,
                                                                                      const MediaFileTokens& tokens) {
  return require_all(mysql_queries::batch_get_media_files_by_tokens(db, tokens, false), tokens, "tokens", false);
}

static Result<MediaFileUrls, CommonWebError> lookup_urls(Transactor db, const MediaHost& host,
                                                         const MediaFileTokens& tokens, std::string_view what) {
  MediaFileUrls urls;
  auto files = mysql_queries::batch_get_media_file_thumbnails_by_tokens(db, tokens);
  for (const auto& file : TRY(require_all(std::move(files), tokens, what)))
    urls[file.token] = host.url(file.location.bucket_path().full_object_path());
  return urls;
}

Result<MediaFileUrls, CommonWebError> lookup_image_urls_as_map(Transactor db, const MediaHost& host,
                                                               const MediaFileTokens& tokens) {
  return lookup_urls(db, host, tokens, "tokens");
}

static std::vector<std::string> in_order(const MediaFileUrls& urls, const MediaFileTokens& tokens) {
  std::vector<std::string> list;
  for (const auto& token : tokens) list.push_back(urls.at(token));
  return list;
}

Result<std::optional<std::vector<std::string>>, CommonWebError> lookup_image_urls_as_optional_list(
    Transactor db, const MediaHost& host, const MediaFileTokens& tokens) {
  if (tokens.empty()) return std::nullopt;
  return in_order(TRY(lookup_image_urls_as_map(db, host, tokens)), tokens);
}

std::string apply_media_cdn_override(const MediaLinks& links, std::optional<std::string> cdn_override) {
  if (!cdn_override) return links.cdn_url;
  while (cdn_override->ends_with('/')) cdn_override->pop_back();
  auto url = Url::parse(links.cdn_url);
  return url ? *cdn_override + url->path : links.cdn_url;
}

Result<MediaFileUrlsInOrder, CommonWebError> lookup_media_files_as_cdn_url_list_and_map(
    Transactor db, const MediaHost& host, const MediaFileTokens& tokens,
    const std::optional<std::string>& cdn_override) {
  auto urls = TRY(lookup_urls(db, host, without_duplicates(tokens), "unique tokens"));
  for (auto& [token, url] : urls) url = apply_media_cdn_override({.cdn_url = url}, cdn_override);
  return MediaFileUrlsInOrder{in_order(urls, tokens), std::move(urls)};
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
