/*
 * Maps names of record fields to SQL expressions and lists the joins that these expressions refer
 * to, so that a weight can be read together with its creator, cover image, statistics and featured
 * state. Both sources share the two arrays and differ in where the language comes from. The
 * aliases in the joins must match the prefixes in the expressions, where m is the weight itself.
 */
#include "schema/database/mysql_queries/queries/model_weights/select_model_weights.h"

namespace mysql_queries {

// The first six are only for voice_model_weights.
static constexpr RecordSource::Field fields[] = {
    {"maybe_ietf_language_tag", "voice.ietf_language_tag"},
    {"maybe_ietf_primary_language_subtag", "voice.ietf_primary_language_subtag"},
    {"maybe_default_pretrained_vocoder", "voice.maybe_default_pretrained_vocoder"},
    {"maybe_text_pipeline_type", "voice.text_pipeline_type"},
    {"ietf_language_tag", "COALESCE(voice.ietf_language_tag, 'en')"},
    {"ietf_primary_language_subtag", "COALESCE(voice.ietf_primary_language_subtag, 'en')"},
    {"weight_id", "m.id"},
    {"weight_type", "m.weights_type"},
    {"creator_username", "creator.username"},
    {"creator_display_name", "creator.display_name"},
    {"creator_gravatar_hash", "creator.email_gravatar_hash"},
    {"maybe_cover_image_public_bucket_hash", "cover_image.public_bucket_directory_hash"},
    {"maybe_cover_image_public_bucket_prefix", "cover_image.maybe_public_bucket_prefix"},
    {"maybe_cover_image_public_bucket_extension", "cover_image.maybe_public_bucket_extension"},
    {"maybe_ratings_positive_count", "stats.ratings_positive_count"},
    {"maybe_ratings_negative_count", "stats.ratings_negative_count"},
    {"maybe_bookmark_count", "stats.bookmark_count"},
    {"is_featured", "featured.entity_token IS NOT NULL"},
};

// The creator is required, so a weight without a user row is not returned, while a missing voice
// row just leaves nulls. The check of featured.deleted_at belongs in the join condition: as a
// filter on the result, it would drop the weight instead of making is_featured false.
static constexpr RecordSource::Join joins[] = {
    {"creator", "users AS creator ON creator.token = m.creator_user_token", true},
    live({"cover_image", "media_files AS cover_image ON cover_image.token = m.maybe_cover_image_media_file_token"}),
    {"stats", "entity_stats AS stats ON stats.entity_type = 'model_weight' AND stats.entity_token = m.token"},
    {"featured",
     "featured_items AS featured ON featured.entity_type = 'model_weight' AND featured.entity_token = m.token"
     " AND featured.deleted_at IS NULL"},
    {"voice", "model_weights_extension_tts_details AS voice ON voice.model_weights_token = m.token"},
};

// Skips the six voice fields, so the language is read from the weight's own columns. The number
// has to follow when voice fields are added or removed.
const RecordSource model_weights{"model_weights", std::span(fields).subspan(6), joins};
const RecordSource voice_model_weights{"model_weights", fields, joins};

}  // namespace mysql_queries
