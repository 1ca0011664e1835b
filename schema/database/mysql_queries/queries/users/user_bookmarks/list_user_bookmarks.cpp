#include "schema/database/mysql_queries/conditions.h"
#include "schema/database/mysql_queries/pages.h"
#include "schema/database/mysql_queries/queries/users/user_bookmarks/user_bookmarks.h"

namespace mysql_queries {

// Tokens of different kinds never match, so every kind is joined whatever the bookmark's is.
static constexpr std::string_view bookmarks_and_entities = R"(
      FROM user_bookmarks AS f
      JOIN users AS u ON f.user_token = u.token
      LEFT OUTER JOIN entity_stats
        ON entity_stats.entity_type = f.entity_type AND entity_stats.entity_token = f.entity_token
      LEFT OUTER JOIN model_weights ON model_weights.token = f.entity_token
      LEFT OUTER JOIN media_files AS model_weight_cover_images
        ON model_weights.maybe_cover_image_media_file_token = model_weight_cover_images.token
      LEFT OUTER JOIN users AS model_weight_creator ON model_weights.creator_user_token = model_weight_creator.token
      LEFT OUTER JOIN media_files ON media_files.token = f.entity_token
      LEFT OUTER JOIN media_files AS media_file_cover_images
        ON media_files.maybe_cover_image_media_file_token = media_file_cover_images.token
      LEFT OUTER JOIN users AS media_file_creator ON media_files.maybe_creator_user_token = media_file_creator.token
      LEFT OUTER JOIN tts_models ON tts_models.token = f.entity_token
      LEFT OUTER JOIN tts_results ON tts_results.token = f.entity_token
      LEFT OUTER JOIN users ON users.token = f.entity_token
      LEFT OUTER JOIN voice_conversion_models ON voice_conversion_models.token = f.entity_token
      LEFT OUTER JOIN zs_voices ON zs_voices.token = f.entity_token
      WHERE f.deleted_at IS NULL
        AND u.username = ?)";

static constexpr std::string_view bookmark_columns = R"(
        f.token,
        f.entity_type,
        f.entity_token,
        f.user_token,
        u.username,
        u.display_name AS user_display_name,
        u.email_gravatar_hash AS user_gravatar_hash,
        f.created_at,
        f.updated_at,
        CASE f.entity_type
          WHEN 'user' THEN users.display_name
          WHEN 'tts_model' THEN tts_models.title
          WHEN 'tts_result' THEN tts_results.raw_inference_text
          WHEN 'model_weight' THEN model_weights.title
          WHEN 'voice_conversion_model' THEN voice_conversion_models.title
          WHEN 'zs_voice' THEN zs_voices.title
        END AS maybe_descriptive_text,
        entity_stats.ratings_positive_count AS maybe_ratings_positive_count,
        entity_stats.ratings_negative_count AS maybe_ratings_negative_count,
        entity_stats.bookmark_count AS maybe_bookmark_count,
        media_files.media_type AS maybe_media_file_type,
        media_files.origin_category AS maybe_media_file_origin_category,
        media_files.origin_product_category AS maybe_media_file_origin_product,
        media_files.public_bucket_directory_hash AS maybe_media_file_public_bucket_hash,
        media_files.maybe_public_bucket_prefix AS maybe_media_file_public_bucket_prefix,
        media_files.maybe_public_bucket_extension AS maybe_media_file_public_bucket_extension,
        media_files.maybe_thumbnail_version AS maybe_media_file_thumbnail_version,
        media_files.created_at AS maybe_media_file_created_at,
        media_file_cover_images.public_bucket_directory_hash AS maybe_media_file_cover_image_public_bucket_hash,
        media_file_cover_images.maybe_public_bucket_prefix AS maybe_media_file_cover_image_public_bucket_prefix,
        media_file_cover_images.maybe_public_bucket_extension AS maybe_media_file_cover_image_public_bucket_extension,
        media_file_creator.token AS maybe_media_file_creator_user_token,
        media_file_creator.username AS maybe_media_file_creator_username,
        media_file_creator.display_name AS maybe_media_file_creator_display_name,
        media_file_creator.email_gravatar_hash AS maybe_media_file_creator_gravatar_hash,
        model_weights.weights_type AS maybe_model_weight_type,
        model_weights.weights_category AS maybe_model_weight_category,
        model_weight_cover_images.public_bucket_directory_hash AS maybe_model_weight_cover_image_public_bucket_hash,
        model_weight_cover_images.maybe_public_bucket_prefix AS maybe_model_weight_cover_image_public_bucket_prefix,
        model_weight_cover_images.maybe_public_bucket_extension
          AS maybe_model_weight_cover_image_public_bucket_extension,
        model_weight_creator.token AS maybe_model_weight_creator_user_token,
        model_weight_creator.username AS maybe_model_weight_creator_username,
        model_weight_creator.display_name AS maybe_model_weight_creator_display_name,
        model_weight_creator.email_gravatar_hash AS maybe_model_weight_creator_gravatar_hash)";

static std::string_view description_of(MediaFileType type) {
  using enum MediaFileType;
  switch (type) {
    case Audio:
    case Wav:
    case Mp3:
    case Opus:
    case Ogg:
    case Aac:
    case M4a:
    case Flac: return "audio media file";
    case Image:
    case Jpg:
    case Png:
    case Gif:
    case Webp: return "image media file";
    case Video:
    case Mp4:
    case Webm:
    case Mov: return "video media file";
    case Bvh:
    case Fbx:
    case Obj:
    case Glb:
    case Gltf: return "3d file";
    case Ply:
    case Spz: return "3d splat";
    case SceneRon:
    case SceneJson: return "3d scene";
    case MoodJson: return "mood board";
    case TimelineJson: return "video timeline";
    case EditorJson: return "2d editor project";
    case Pmd: return "polygon data";
    case Vmd: return "motion data";
    case Pmx: return "pmx data";
    case Csv: return "animation data";
    case Json: return "project file";
  }
  return "media file";
}

Result<UserBookmarkPage, DatabaseError> list_user_bookmarks_by_maybe_entity_type(Transactor db,
                                                                                 const UserBookmarkFilter& filter) {
  Conditions condition{std::string(bookmarks_and_entities), {filter.username}};
  condition.add_equal("f.entity_type", filter.maybe_entity_type);
  condition.add_equal("model_weights.weights_type", filter.maybe_weights_type);
  condition.add_equal("model_weights.weights_category", filter.maybe_weights_category);
  condition.add_equal("media_files.media_type", filter.maybe_media_file_type);

  UserBookmarkPage page{TRY(db.fetch_one<uint64_t>("SELECT COUNT(f.id)" + condition.sql, condition.values)), {}};
  auto order = filter.sort_ascending ? "ASC" : "DESC";
  condition.values.insert(condition.values.end(), {filter.page_size, page_offset(filter.page_size, filter.page_index)});
  page.bookmarks =
      TRY(db.fetch_all<UserBookmark>(fmt::format("SELECT {}{} ORDER BY f.created_at {}, f.id {} LIMIT ? OFFSET ?",
                                                 bookmark_columns, condition.sql, order, order),
                                     condition.values));
  for (auto& bookmark : page.bookmarks)
    if (bookmark.entity_type == UserBookmarkEntityType::MediaFile && bookmark.maybe_media_file_type)
      bookmark.maybe_descriptive_text = description_of(*bookmark.maybe_media_file_type);
  return page;
}

}  // namespace mysql_queries
