// Searches media files by title. A program outside this system fills the index, which lacks the versions of thumbnails,
// so they are read from the database. Covers may have been deleted after they were indexed.
#include "schema/database/elasticsearch_schema/search_media_files.h"
#include "service/web/lumora_web/http_server/common_responses/media_lookups.h"
#include "service/web/lumora_web/http_server/endpoints/media_files/media_file_lists.h"
#include "service/web/lumora_web/http_server/session/guards.h"

using elasticsearch_schema::MediaFileDocument;
using elasticsearch_schema::SearchArgs;
using mysql_queries::log_failure;
using mysql_queries::MediaFile;

namespace {

struct SearchMediaFilesQueryParams {
  std::string search_term;
  reflect::Flattened<MediaFileFilterParams> filter;
};

struct SearchMediaFilesSuccessResponse {
  bool success = true;
  std::vector<MediaFileDetails> results;
};

const MediaFileInfo<MediaFile> found_media_file_info(R"(
    token media_class media_type maybe_engine_category maybe_animation_type public_bucket_path public_bucket_url
    media_links cover_image maybe_creator creator_set_visibility is_featured is_user_upload is_intermediate_system_file
    maybe_title created_at updated_at)");

// Gives indexed files the same type as database rows, so that a MediaFileInfo can build their
// details. The document is taken by value so that its strings can be moved rather than copied. A
// missing is_user_upload or is_intermediate_system_file counts as false, and members not set here
// keep their defaults.
MediaFile as_row(MediaFileDocument document) {
  MediaFile file{.token = std::move(document.token),
                 .media_class = document.media_class,
                 .media_type = document.media_type,
                 .maybe_engine_category = document.maybe_engine_category,
                 .maybe_animation_type = document.maybe_animation_type,
                 .maybe_title = std::move(document.maybe_title),
                 .creator_set_visibility = document.creator_set_visibility,
                 .is_user_upload = document.is_user_upload.value_or(false),
                 .is_intermediate_system_file = document.is_intermediate_system_file.value_or(false),
                 .is_featured = document.is_featured,
                 .created_at = document.created_at,
                 .updated_at = document.updated_at};
  // The braces here and in the two assignments below fill members by position, so the order of the
  // values must follow that of the struct.
  file.creator = mysql_queries::MediaFileCreator{
      std::move(document.maybe_creator_user_token), std::move(document.maybe_creator_username),
      std::move(document.maybe_creator_display_name), std::move(document.maybe_creator_gravatar_hash)};
  file.cover_image = mysql_queries::MediaFileCoverImage{std::move(document.maybe_cover_image_public_bucket_hash),
                                                        std::move(document.maybe_cover_image_public_bucket_prefix),
                                                        std::move(document.maybe_cover_image_public_bucket_extension)};
  file.location = mysql_queries::MediaFileLocation{std::move(document.public_bucket_directory_hash),
                                                   std::move(document.maybe_public_bucket_prefix),
                                                   std::move(document.maybe_public_bucket_extension), std::nullopt};
  return file;
}

// Removes files that were made private or deleted after they were indexed.
Result<void, CommonWebError> leave_out_private_or_deleted(const ServerState& server, bool can_see_private,
                                                          std::vector<MediaFileDocument>& documents) {
  // Gathers the tokens so that one query can ask about all the documents.
  MediaFileTokens tokens;
  for (const auto& document : documents) tokens.push_back(document.token);
  auto hidden =
      TRY(log_failure(LogLevel::Warn, "Query error",
                      mysql_queries::filter_private_or_deleted_media_files(server.mysql, tokens, can_see_private)));
  // Erasing in place keeps the remaining documents in the order in which the search returned them.
  std::erase_if(documents, [&](const auto& document) { return std::ranges::count(hidden, document.token) > 0; });
  return {};
}

// Shared by both searches. Each caller fills in args with just its own limit, a creator or the
// featured flag, and the rest comes from the query here. The index finds the documents, then the
// database has the last word on which are shown and which covers still exist.
Result<SearchMediaFilesSuccessResponse, CommonWebError> search(const ServerState& server,
                                                               const SearchMediaFilesQueryParams& query,
                                                               SearchArgs args) {
  auto filters = query.filter.filters();
  args.search_term = query.search_term;
  args.media_classes = std::move(filters.media_classes);
  args.media_types = std::move(filters.media_types);
  args.engine_categories = std::move(filters.engine_categories);
  auto documents = elasticsearch_schema::search_media_files(server.elasticsearch, args);
  // Not a TRY, because the details of the error go to the log while the client gets the
  // CommonWebError made from it.
  if (!documents) {
    log_warn("Searching error: {}", documents.error().debug());
    return fail(CommonWebError(documents.error()));
  }
  // Only search_session_media_files sets a creator token, and there it's the searcher's own, so
  // its presence also decides whether private files may be seen. This runs before the tokens below
  // are gathered, so files left out cost no lookup.
  TRY(leave_out_private_or_deleted(server, args.maybe_creator_user_token.has_value(), *documents));
  // One lookup serves two purposes: a video's entry supplies its thumbnail info, and a cover's
  // entry shows that the cover still exists.
  MediaFileTokens videos_and_covers;
  for (const auto& document : *documents) {
    // The extension includes its dot, and a document without an extension never equals .mp4.
    if (document.maybe_public_bucket_extension == ".mp4") videos_and_covers.push_back(document.token);
    if (const auto& cover = document.maybe_cover_image_media_file_token) videos_and_covers.push_back(*cover);
  }
  // A token missing from the result isn't an error. If the lookup returned nothing at all, the
  // search would still answer, but without covers or thumbnail info.
  auto thumbnail_infos = lookup_video_thumbnail_info_by_tokens(server.mysql, videos_and_covers);

  SearchMediaFilesSuccessResponse response;
  for (auto& document : *documents) {
    // Refers into document, so it may be used only until document is moved at the end of the loop.
    const auto& cover = document.maybe_cover_image_media_file_token;
    // With the hash gone, as_row() makes a cover image without one, while the file itself stays in
    // the results.
    if (cover && !thumbnail_infos.contains(*cover)) document.maybe_cover_image_public_bucket_hash.reset();  // deleted
    MediaFileView view;
    // Looks for the file's own token, not its cover's. Besides videos this can match a file that
    // is the cover of another result, since its token was gathered too.
    if (auto info = thumbnail_infos.find(document.token); info != thumbnail_infos.end())
      view.maybe_thumbnail_info = info->second;
    // Has to come last: as_row() moves the token out of the document, and the steps above still
    // read it.
    response.results.push_back(found_media_file_info.of(as_row(std::move(document)), server.media_host, view));
  }
  return response;
}

Result<SearchMediaFilesSuccessResponse, CommonWebError> search_session_media_files(
    Call& call, Query<SearchMediaFilesQueryParams> query) {
  // Must come before the search, as the token limits it to the user's files. Without a session
  // nothing is searched.
  auto user = TRY(require_user_session(call));
  return search(call.server, *query, {.maybe_creator_user_token = user.user_token});
}

Result<SearchMediaFilesSuccessResponse, CommonWebError> search_featured_media_files(
    Call& call, Query<SearchMediaFilesQueryParams> query) {
  // Needs no session. As no creator token is set, search() asks for private files to be left out.
  return search(call.server, *query, {.maybe_is_featured = true});
}

}  // namespace

http::Response search_session_media_files_handler(Call& call) { return answer(call, search_session_media_files); }
http::Response search_featured_media_files_handler(Call& call) { return answer(call, search_featured_media_files); }
