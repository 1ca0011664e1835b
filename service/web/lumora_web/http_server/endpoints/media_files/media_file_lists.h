/*
 * Holds what several lists of media files have in common: the shape of a paged answer, the filters
 * clients may send, and the fields shown for featured or pinned files. A handler takes the filter
 * parameters from its query, calls filters() to turn their text into sets of enum values, and
 * hands the rows it finds to a MediaFileInfo, which makes the details for the response.
 */
#pragma once
// Types that the lists of media files share.
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/media_files/list_media_files.h"
#include "service/web/lumora_web/http_server/answer.h"
#include "service/web/lumora_web/http_server/common_responses/media_file_info.h"
#include "service/web/lumora_web/http_server/endpoints/media_files/scoped_filters.h"
#include "service/web/lumora_web/http_server/web_utils/list_pages.h"
#include "service/web/lumora_web/state/server_state.h"

template <class Pagination>
struct ListMediaFilesSuccessResponse {
  bool success = true;
  std::vector<MediaFileDetails> results;
  Pagination pagination;
};

struct MediaFileFilterParams {
  std::optional<std::string> filter_media_classes, filter_media_type, filter_engine_categories;

  // Parses the text anew on each call and returns fresh sets, so callers may move them out. A
  // missing parameter gives an empty set, which doesn't filter.
  mysql_queries::MediaFileFilters filters() const {
    return {.media_types = get_scoped_media_types(filter_media_type),
            .media_classes = get_scoped_media_classes(filter_media_classes),
            .engine_categories = get_scoped_engine_categories(filter_engine_categories)};
  }
};

// The fields in the lists of files that staff have featured or pinned.
inline const MediaFileInfo<mysql_queries::MediaFileListItem> featured_media_file_info(R"(
    token media_class media_type maybe_engine_category maybe_animation_type public_bucket_path public_bucket_url
    media_links cover_image origin_category origin_product_category maybe_origin_model_type maybe_origin_model_token
    origin maybe_creator is_user_upload is_intermediate_system_file maybe_title maybe_text_transcript maybe_style_name
    maybe_duration_millis stats created_at updated_at)");
