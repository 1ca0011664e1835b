/*
 * Chooses placeholder images from a hash of a token or name, and builds the paths and links of
 * real cover images. A cover starts as an optional hash in cover_path(), and a missing one stays
 * empty through the later steps. The placeholder doesn't depend on whether a cover exists.
 */
#include "service/web/lumora_web/http_server/common_responses/cover_images.h"

#include "lib/hashing/hashing.h"
#include "lib/text/text.h"

// Never change the hash or the selectors, because clients keep the placeholders that they were shown.
static uint8_t choose(std::string_view text, uint8_t choices, uint8_t selector) {
  std::string message(text);
  message += '\xFF';
  message += static_cast<char>(selector);
  return siphash_1_3(message) % choices;
}

// The first value is from 0 to 24 and the second from 0 to 7. Different selectors give each its
// own hash of the same token.
Placeholder default_cover(const MediaFileToken& token) { return {choose(token.text, 25, 5), choose(token.text, 8, 1)}; }

Placeholder default_cover(const ModelWeightToken& token) { return default_avatar_from_username(token.text); }

// Lower case comes first, so Ann and ann get the same placeholder. The same applies to model
// weight tokens, which are passed through here.
Placeholder default_avatar_from_username(std::string_view username) {
  auto name = to_lower(username);
  return {choose(name, 25, 21), choose(name, 9, 51)};
}

bool can_be_cover_image(MediaFileType type) {
  using enum MediaFileType;
  constexpr MediaFileType types[] = {Image, Jpg, Png, Gif, Webp};
  return std::ranges::count(types, type) > 0;
}

// Without a hash, the prefix and extension are ignored.
MaybeCoverPath cover_path(const std::optional<std::string>& hash, const std::optional<std::string>& prefix,
                          const std::optional<std::string>& extension) {
  return hash ? std::optional(bucket_paths::MediaFileBucketPath::from_object_hash(*hash, prefix, extension))
              : std::nullopt;
}

std::optional<CoverImageLinks> CoverImageLinks::from_maybe_media_path(const MediaHost& host,
                                                                      const MaybeCoverPath& cover) {
  if (!cover) return std::nullopt;
  auto path = cover->full_object_path();
  if (!is_still_image(path)) return std::nullopt;
  return CoverImageLinks{host.url(path), host.thumbnail_template(path)};
}

LegacyCoverImageDetails LegacyCoverImageDetails::from_maybe_media_path(const MediaHost& host,
                                                                       const MaybeCoverPath& cover,
                                                                       Placeholder default_cover) {
  if (!cover) return {.default_cover = default_cover};
  auto path = cover->full_object_path();
  // Must be built before `path` is moved into the record. If the path isn't a still image, path
  // and URL are still returned, but maybe_links is empty.
  auto url = host.url(path);
  return {.maybe_cover_image_public_bucket_path = std::move(path),
          .maybe_cover_image_public_bucket_url = std::move(url),
          .maybe_links = CoverImageLinks::from_maybe_media_path(host, cover),
          .default_cover = default_cover};
}
