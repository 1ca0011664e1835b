#pragma once
// Where clients fetch a stored file and its previews. All of it follows from the file's path in the public bucket.
#include <optional>
#include <string>
#include <string_view>

#include "lib/bootstrap/server_environment.h"
#include "lib/reflect/type.h"

// The public address of the media bucket: in production that of a CDN, which makes smaller copies of images.
struct MediaHost {
  std::string base_url;  // without a slash at the end
  bool resizes_images = false;

  // MEDIA_CDN_URL in production, else MEDIA_BUCKET_URL.
  static Result<MediaHost> from_settings(ServerEnvironment environment);

  std::string url(std::string_view path) const;
  // Where images are resized, clients put a width in place of "{WIDTH}".
  std::string thumbnail_template(std::string_view path) const;
};

// What tells which previews a video has.
struct VideoThumbnailInfo {
  DateTime created_at;
  std::optional<uint8_t> maybe_thumbnail_version;
};

struct VideoPreviews {
  std::string still, animated, still_thumbnail_template, animated_thumbnail_template;
  std::optional<std::string> maybe_catalina_fallback_animated_gif;
  std::optional<std::string> maybe_catalina_fallback_animated_gif_thumbnail_template;
};

struct MediaLinks {
  std::string cdn_url;
  std::optional<std::string> maybe_thumbnail_template;  // of still images
  std::optional<VideoPreviews> maybe_video_previews;

  static MediaLinks from_rooted_path(const MediaHost& host, std::string_view path, const VideoThumbnailInfo& info);
};

// Whether clients can show the file as a picture, by its extension.
bool is_still_image(std::string_view path);
