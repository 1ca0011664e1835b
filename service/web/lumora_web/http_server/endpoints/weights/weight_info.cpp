/*
 * Copies groups of fields from a weight's database row into the shapes that responses use. Nothing
 * here queries or changes anything.
 */
#include "service/web/lumora_web/http_server/endpoints/weights/weight_info.h"

UserDetailsLight weight_creator(const RetrievedModelWeight& weight) {
  const auto& source = weight.source;
  return UserDetailsLight::from_db_fields(source.creator_user_token, source.creator_username,
                                          source.creator_display_name, source.creator_gravatar_hash);
}

uint32_t weight_usage_count(const RetrievedModelWeight& weight) {
  // Clamping in 64 bits first matters: 4,294,967,296 becomes 4,294,967,295, where a plain
  // conversion would wrap to 0.
  return std::min<uint64_t>(weight.cached_usage_count, UINT32_MAX);
}

WeightCover weight_cover(const RetrievedModelWeight& weight, const MediaHost& host) {
  const auto& cover = weight.cover_image;
  auto path = cover_path(cover.maybe_cover_image_public_bucket_hash, cover.maybe_cover_image_public_bucket_prefix,
                         cover.maybe_cover_image_public_bucket_extension);
  // The default cover is derived from the weight's token.
  auto details = LegacyCoverImageDetails::from_maybe_media_path(host, path, default_cover(weight.title.token));
  return {details, details.maybe_cover_image_public_bucket_path};
}

WeightFile weight_file(const RetrievedModelWeight& weight) {
  return {weight.source.file_size_bytes, weight.source.file_checksum_sha2};
}
