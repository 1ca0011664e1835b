#pragma once
// The picture that stands for a media file, a model or a user, and what clients draw in its place where there is none.
#include "schema/buckets/bucket_paths/bucket_paths.h"
#include "schema/public/enums/media_files.h"
#include "schema/public/tokens/tokens.h"
#include "service/web/lumora_web/http_server/common_responses/media_links.h"

// One of the pictures and one of the colours that front ends have built in. The same thing always gets the same.
struct Placeholder {
  uint8_t image_index, color_index;
};
Placeholder default_cover(const MediaFileToken& token);
Placeholder default_cover(const ModelWeightToken& token);
Placeholder default_avatar_from_username(std::string_view username);

bool can_be_cover_image(MediaFileType type);

using MaybeCoverPath = std::optional<bucket_paths::MediaFileBucketPath>;
// From the columns of a cover's row, which may be missing.
MaybeCoverPath cover_path(const std::optional<std::string>& hash, const std::optional<std::string>& prefix,
                          const std::optional<std::string>& extension);

struct CoverImageLinks {
  std::string cdn_url, thumbnail_template;

  // None for a cover that is no still image.
  static std::optional<CoverImageLinks> from_maybe_media_path(const MediaHost& host, const MaybeCoverPath& cover);
};

struct MediaFileCoverImageDetails {
  std::optional<CoverImageLinks> maybe_links;
  Placeholder default_cover;
};

// The older, longer form: always that of models, and that of media files in some replies.
struct LegacyCoverImageDetails {
  std::optional<std::string> maybe_cover_image_public_bucket_path, maybe_cover_image_public_bucket_url;
  std::optional<CoverImageLinks> maybe_links;
  Placeholder default_cover;

  static LegacyCoverImageDetails from_maybe_media_path(const MediaHost& host, const MaybeCoverPath& cover,
                                                       Placeholder default_cover);
};
