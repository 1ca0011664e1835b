// Lists what one request generated. Anyone who knows the batch's token sees its files, except for other users' private
// ones. Public files reveal this token.
#include "service/web/lumora_web/http_server/endpoints/media_files/media_file_lists.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/http_server/session/user_features.h"

using mysql_queries::MediaFileListItem;

namespace {

// Gathers what the batch queries match private files against: the visitor token from the cookie,
// the user's token, and whether this user sees private files of others. A stranger has neither
// token. The visitor token is read for logged-in users too, so what they generated in this browser
// before signing up stays visible to them.
mysql_queries::BatchViewer batch_viewer(const Call& call, const std::optional<SessionUserRecord>& user) {
  mysql_queries::BatchViewer viewer{
      .maybe_visitor = call.server.visitor_cookies.get_avt_token_from_request(call.request),
      .can_see_private = user && sees_private_files(*user)};
  if (user) viewer.maybe_user = user->user_token;
  return viewer;
}

// ---- In pages ----

struct ListMediaFilesByBatchQueryParams {
  reflect::Flattened<NumberedPageParams> page;
  std::optional<MediaFileType> filter_media_type;  // accepted, but has never had an effect
};

// The names stand in the order in which the fields appear in the JSON, so moving one changes the
// response text. `cover_image/default` sends null for an uploaded cover and keeps only the default
// cover's indexes.
const MediaFileInfo<MediaFileListItem> batch_media_file_info(R"(
    token media_class media_type maybe_engine_category maybe_animation_type origin origin_category
    origin_product_category maybe_origin_model_type maybe_origin_model_token public_bucket_path public_bucket_url
    media_links cover_image/default creator_set_visibility is_user_upload is_intermediate_system_file maybe_title
    maybe_text_transcript maybe_style_name maybe_duration_millis stats created_at updated_at)");

// Either match is enough: a GLB of any product counts, and so does a workflow's PNG. SceneRon is
// not matched here, although the lists for one user do remove it.
bool is_for_studio(const MediaFileListItem& file) {
  using Type = MediaFileType;
  using Product = MediaFileOriginProductCategory;
  constexpr Type types[] = {Type::Bvh, Type::Fbx, Type::Glb, Type::Gltf};
  constexpr Product products[] = {Product::Mocap, Product::VideoFilter, Product::Workflow};
  return std::ranges::count(types, file.media_type) > 0 ||
         std::ranges::count(products, file.origin_product_category) > 0;
}

Result<ListMediaFilesSuccessResponse<PaginationPage>, CommonWebError> list_media_files_by_batch_token(
    Call& call, PathToken<BatchGenerationToken> batch, Query<ListMediaFilesByBatchQueryParams> query) {
  const ServerState& server = call.server;
  auto viewer = TRY(find_viewer(call));
  auto page = TRY(read_numbered_page(query->page));
  auto found = TRY(log_failure(
      LogLevel::Warn, "Query error",
      mysql_queries::list_media_files_by_batch_token(server.mysql, batch, batch_viewer(call, viewer), page)));
  // Runs after the page was read, so a page can be shorter than its size while the page count
  // still includes the removed files.
  if (!allowed_studio_access(server.feature_flags, viewer)) std::erase_if(found.records, is_for_studio);
  return ListMediaFilesSuccessResponse<PaginationPage>{
      .results = batch_media_file_info.of_all(std::move(found.records), server.media_host),
      .pagination = {query->page.page_index.value_or(0), found.total_page_count}};
}

// ---- The whole batch ----

struct ListBatchGeneratedReduxMediaFilesSuccessResponse {
  bool success = true;
  std::vector<MediaFileDetails> media_files;
};

// `cover_image/compact` leaves out the two bucket fields of the cover and keeps its links and
// default indexes.
const MediaFileInfo<mysql_queries::BatchMediaFile> batch_generated_redux_media_file_info(R"(
    token media_class media_type maybe_batch_token media_links cover_image/compact maybe_creator_user
    creator_set_visibility maybe_prompt_token maybe_title maybe_original_filename maybe_duration_millis created_at
    updated_at)");

// Passes no page to the query, so the response has no pagination either. The files come oldest
// first.
Result<ListBatchGeneratedReduxMediaFilesSuccessResponse, CommonWebError> list_batch_generated_redux_media_files(
    Call& call, PathToken<BatchGenerationToken> batch) {
  const ServerState& server = call.server;
  auto viewer = TRY(find_viewer(call));
  // Deleted files depend on this permission alone, apart from the rule for private files. The
  // paged list above passes no such flag to its query.
  bool can_see_deleted = viewer && viewer->permissions.can_delete_other_users_tts_results;
  auto files = TRY(log_failure(LogLevel::Warn, "query error",
                               mysql_queries::list_batch_generated_redux_media_files(
                                   server.mysql, batch, batch_viewer(call, viewer), can_see_deleted)));
  return ListBatchGeneratedReduxMediaFilesSuccessResponse{
      .media_files = batch_generated_redux_media_file_info.of_all(std::move(files), server.media_host)};
}

}  // namespace

http::Response list_media_files_by_batch_token_handler(Call& call) {
  return answer(call, list_media_files_by_batch_token);
}
http::Response list_batch_generated_redux_media_files_handler(Call& call) {
  return answer(call, list_batch_generated_redux_media_files);
}
