#pragma once
// The cover images of media files, models and users, and the placeholders that clients draw if there is none.
#include "schema/buckets/bucket_paths/bucket_paths.h"
#include "schema/public/enums/media_files.h"
#include "schema/public/tokens/tokens.h"
#include "service/web/lumora_web/http_server/common_responses/media_links.h"

// One of the images and one of the colors that are built into the front ends. The same token or user name always gets
// the same placeholder.
struct Placeholder {
  uint8_t image_index, color_index;
};
Placeholder default_cover(const MediaFileToken& token);
Placeholder default_cover(const ModelWeightToken& token);
Placeholder default_avatar_from_username(std::string_view username);

bool can_be_cover_image(MediaFileType type);

using MaybeCoverPath = std::optional<bucket_paths::MediaFileBucketPath>;
// Returns the path of a cover image from the columns of its row, or nullopt if there is no such row.
MaybeCoverPath cover_path(const std::optional<std::string>& hash, const std::optional<std::string>& prefix,
                          const std::optional<std::string>& extension);

struct CoverImageLinks {
  std::string cdn_url, thumbnail_template;

  // Returns nullopt if there is no cover, or if it isn't a still image.
  static std::optional<CoverImageLinks> from_maybe_media_path(const MediaHost& host, const MaybeCoverPath& cover);
};

struct MediaFileCoverImageDetails {
  std::optional<CoverImageLinks> maybe_links;
  Placeholder default_cover;
};

// The older, longer form. All models have it, and media files in some responses.
struct LegacyCoverImageDetails {
  std::optional<std::string> maybe_cover_image_public_bucket_path, maybe_cover_image_public_bucket_url;
  std::optional<CoverImageLinks> maybe_links;
  Placeholder default_cover;

  static LegacyCoverImageDetails from_maybe_media_path(const MediaHost& host, const MaybeCoverPath& cover,
                                                       Placeholder default_cover);
};
