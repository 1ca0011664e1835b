/*
 * Maps the field names of records to SQL expressions, and table aliases to the joins that those
 * expressions read from. The header's select_media_files passes media_files to select_records,
 * which builds the SELECT for a record type. In both tables, m stands for the media_files row
 * being listed. An alias used by a field has to be present in the final query. The alias page has
 * no join here, so a query that reads added_to_folder_at must bring in page by other means.
 */
#include "schema/database/mysql_queries/queries/media_files/select_media_files.h"

namespace mysql_queries {

// everybodys_media_files omits the first field, and therefore reads the column of media_files instead.
static constexpr RecordSource::Field fields[] = {
    {"maybe_creator_user_token", "creator.token"},
    {"maybe_creator_username", "creator.username"},
    {"maybe_creator_display_name", "creator.display_name"},
    {"maybe_creator_gravatar_hash", "creator.email_gravatar_hash"},
    {"maybe_prompt_args", "prompt.maybe_other_args"},
    {"extra_media_file_info", "m.extra_file_modification_info"},
    {"maybe_file_cover_image_public_bucket_hash", "cover_image.public_bucket_directory_hash"},
    {"maybe_file_cover_image_public_bucket_prefix", "cover_image.maybe_public_bucket_prefix"},
    {"maybe_file_cover_image_public_bucket_extension", "cover_image.maybe_public_bucket_extension"},
    {"maybe_ratings_positive_count", "stats.ratings_positive_count"},
    {"maybe_ratings_negative_count", "stats.ratings_negative_count"},
    {"maybe_bookmark_count", "stats.bookmark_count"},
    {"is_featured", "featured.entity_token IS NOT NULL"},
    {"added_to_folder_at", "page.added_to_folder_at"},
    {"maybe_origin_model_title", "weight.title"},
    {"maybe_model_weights_token", "weight.token"},
    {"maybe_model_weights_title", "weight.title"},
    {"maybe_model_weights_type", "weight.weights_type"},
    {"maybe_model_weights_category", "weight.weights_category"},
    {"maybe_model_cover_image_public_bucket_hash", "weight_cover_image.public_bucket_directory_hash"},
    {"maybe_model_cover_image_public_bucket_prefix", "weight_cover_image.maybe_public_bucket_prefix"},
    {"maybe_model_cover_image_public_bucket_extension", "weight_cover_image.maybe_public_bucket_extension"},
    {"maybe_model_weight_creator_user_token", "weight_creator.token"},
    {"maybe_model_weight_creator_username", "weight_creator.username"},
    {"maybe_model_weight_creator_display_name", "weight_creator.display_name"},
    {"maybe_model_weight_creator_gravatar_hash", "weight_creator.email_gravatar_hash"},
};

// The order matters: an ON clause can only name tables joined before it, so weight must stay ahead
// of weight_cover_image and weight_creator. Both cover images come from media_files again, and
// need their own aliases to stay apart from m. The entity_type conditions keep out rows that
// belong to other kinds of entities.
static constexpr RecordSource::Join joins[] = {
    {"creator", "users AS creator ON creator.token = m.maybe_creator_user_token"},
    live({"cover_image", "media_files AS cover_image ON cover_image.token = m.maybe_cover_image_media_file_token"}),
    {"stats", "entity_stats AS stats ON stats.entity_type = 'media_file' AND stats.entity_token = m.token"},
    {"prompt", "prompts AS prompt ON prompt.token = m.maybe_prompt_token"},
    {"featured",
     "featured_items AS featured ON featured.entity_type = 'media_file' AND featured.entity_token = m.token"
     " AND featured.deleted_at IS NULL"},
    {"weight", "model_weights AS weight ON weight.token = m.maybe_origin_model_token"},
    live({"weight_cover_image",
          "media_files AS weight_cover_image ON weight_cover_image.token = weight.maybe_cover_image_media_file_token"}),
    {"weight_creator", "users AS weight_creator ON weight_creator.token = weight.creator_user_token"},
};

// The header's extern declaration gives these const objects external linkage. Without it, they
// would be visible in this file only.
const RecordSource media_files{"media_files", fields, joins};
// Drops exactly the entry at index 0, so maybe_creator_user_token must stay first in fields. If
// another entry were put before it, that one would be dropped instead, and the token would again
// come from the joined users row.
const RecordSource everybodys_media_files{"media_files", std::span(fields).subspan(1), joins};

}  // namespace mysql_queries
