/*
 * Derives URLs by joining the host's base address, an optional resizing prefix and a path.
 * MediaLinks::from_rooted_path() decides by the path's extension whether to add a thumbnail
 * template or video previews, and forms the preview names by appending to the video's path.
 * Nothing here checks whether a file exists. url() encodes its path, while thumbnail_template()
 * inserts it as it is.
 */
#include "service/web/lumora_web/http_server/common_responses/media_links.h"

#include "lib/easyenv/env.h"
#include "lib/url_utils/url.h"

Result<MediaHost> MediaHost::from_settings(ServerEnvironment environment) {
  bool is_cdn = environment == ServerEnvironment::Production;
  const char* setting = is_cdn ? "MEDIA_CDN_URL" : "MEDIA_BUCKET_URL";
  // Paths are appended with their own leading slash, so slashes at the end are dropped. Parsing
  // merely checks the address; the text itself is kept.
  auto url = TRY(get_env_string_required(setting));
  while (url.ends_with('/')) url.pop_back();
  if (auto parsed = Url::parse(url); !parsed)
    return fail(fmt::format("{} is not a valid URL", setting), parsed.error());
  return MediaHost{std::move(url), is_cdn};
}

// A percent sign passes, so a path that already contains %20 isn't encoded twice. Bytes from 0x7F
// up don't pass, so é becomes %C3%A9.
static bool may_stand_in_path(unsigned char c) {
  switch (c) {
    case '"':
    case '#':
    case '<':
    case '>':
    case '?':
    case '`':
    case '{':
    case '}': return false;
    default: return c > ' ' && c < 0x7F;
  }
}

// Encodes the path as browsers do.
static std::string encoded_path(std::string_view path) {
  std::string encoded;
  encoded.reserve(path.size() + 1);
  if (!path.starts_with('/')) encoded += '/';
  for (unsigned char c : path)
    if (may_stand_in_path(c)) encoded += static_cast<char>(c);
    else fmt::format_to(std::back_inserter(encoded), "%{:02X}", c);
  return encoded;
}

std::string MediaHost::url(std::string_view path) const { return base_url + encoded_path(path); }

std::string MediaHost::thumbnail_template(std::string_view path) const {
  return fmt::format("{}{}{}", base_url, resizes_images ? "/cdn-cgi/image/width={WIDTH},quality=95" : "", path);
}

std::string MediaHost::url_of_limited_size(std::string_view path, uint64_t bytes) const {
  // An image of exactly 8,000,000 bytes still keeps its plain URL.
  if (!resizes_images || bytes <= 8'000'000 || !is_still_image(path)) return url(path);
  constexpr std::string_view width = "{WIDTH}";
  // Encoding the path first turns its braces into %7B and %7D. The template contains the
  // placeholder because resizes_images was checked above; without it, replace() would throw.
  auto smaller = thumbnail_template(encoded_path(path));
  // As a PNG, the copy of an upright image could still be too large. If the CDN can't resize the image, it redirects to
  // the original.
  return smaller.replace(smaller.find(width), width.size(), "1920,format=jpeg,onerror=redirect");
}

// The comparison is case-sensitive, and .jpeg and .webp don't count.
bool is_still_image(std::string_view path) {
  return path.ends_with(".jpg") || path.ends_with(".png") || path.ends_with(".gif");
}

// Returns whether the animated preview is a WebP file. If the version isn't known yet, this depends on when the file
// was created.
static bool has_webp_preview(const VideoThumbnailInfo& info) {
  constexpr DateTime first_webp = std::chrono::sys_days(std::chrono::year(2026) / 10 / 10);
  return info.maybe_thumbnail_version ? *info.maybe_thumbnail_version >= 2 : info.created_at >= first_webp;
}

static VideoPreviews video_previews(const MediaHost& host, std::string_view video, const VideoThumbnailInfo& info) {
  auto still = fmt::format("{}-thumb.jpg", video), gif = fmt::format("{}-thumb.gif", video);
  // Without a WebP preview, the GIF is used here too, so the animated preview and its fallback are
  // the same URL.
  auto animated = has_webp_preview(info) ? fmt::format("{}-thumb.webp", video) : gif;
  return {.still = host.url(still),
          .animated = host.url(animated),
          .still_thumbnail_template = host.thumbnail_template(still),
          .animated_thumbnail_template = host.thumbnail_template(animated),
          .maybe_catalina_fallback_animated_gif = host.url(gif),
          .maybe_catalina_fallback_animated_gif_thumbnail_template = host.thumbnail_template(gif)};
}

MediaLinks MediaLinks::from_rooted_path(const MediaHost& host, std::string_view path, const VideoThumbnailInfo& info) {
  MediaLinks links{.cdn_url = host.url(path)};
  if (is_still_image(path)) links.maybe_thumbnail_template = host.thumbnail_template(path);
  if (path.ends_with(".mp4")) links.maybe_video_previews = video_previews(host, path, info);
  return links;
}
