#pragma once
// The URLs of a stored file and its previews. All of them are derived from the file's path in the public bucket.
#include <optional>
#include <string>
#include <string_view>

#include "lib/bootstrap/server_environment.h"
#include "lib/reflect/type.h"

// The public address of the media bucket. In production, this is a CDN, which also resizes images.
struct MediaHost {
  std::string base_url;  // without a slash at the end
  bool resizes_images = false;

  // Reads MEDIA_CDN_URL in production, and MEDIA_BUCKET_URL elsewhere.
  static Result<MediaHost> from_settings(ServerEnvironment environment);

  std::string url(std::string_view path) const;
  // Returns the URL of an image in which clients replace "{WIDTH}" by the width that they need. If images are not
  // resized, returns the plain URL of the image.
  std::string thumbnail_template(std::string_view path) const;
  // Returns the URL of a file that a provider makes a video or a 3D object from. Many providers reject large images,
  // but only after the user has paid. So for an image of more than 8 MB, returns the URL of a smaller copy, if images
  // are resized.
  std::string url_of_limited_size(std::string_view path, uint64_t bytes) const;
};

// Determines which previews a video has.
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
  std::optional<std::string> maybe_thumbnail_template;  // only for still images
  std::optional<VideoPreviews> maybe_video_previews;

  static MediaLinks from_rooted_path(const MediaHost& host, std::string_view path, const VideoThumbnailInfo& info);
};

// Returns whether clients can show the file as an image, judging by its extension.
bool is_still_image(std::string_view path);
