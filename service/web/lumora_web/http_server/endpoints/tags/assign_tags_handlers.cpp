/*
 * Adds, replaces and clears tags on one media file or on many. Every request ends in assign_tags,
 * which checks the session, narrows the files to the caller's own and changes the links in one
 * transaction. The one-file functions reach it through assign_to_one, which turns an unowned file
 * into a 404, while the bulk functions go through assign_to_many, which applies the size limits
 * and reports the files that were accepted. Tags are parsed before the session is checked, so bad
 * input gets a 400 even when signed out.
 */
#include "schema/database/mysql_queries/log_failure.h"
#include "service/web/lumora_web/http_server/endpoints/tags/tag_input.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/http_server/web_utils/bulk_requests.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::log_failure;
using mysql_queries::NewTagValue;

namespace {

enum class TagMode : uint8_t { Add, Set };  // Set removes all other tags

// Returns the tags of the request. Adding requires at least one.
Result<std::vector<NewTagValue>, CommonWebError> tags_to_assign(const TagInput& input, TagMode mode) {
  auto values = TRY(parse_tag_input(input));
  // An empty list is an error only for Add. For Set it is valid and removes all tags of the file,
  // as the input "," does.
  if (mode == TagMode::Add && values.empty()) return fail(CommonWebError::bad_input("no tags supplied after trimming"));
  return values;
}

struct AssignedTags {
  std::vector<MediaFileToken> accepted;  // the caller's own files
  std::vector<TagDetails> tags;
  uint64_t removed_count = 0;
};

// Shared last step of all five endpoints. It skips files that the caller does not own without an
// error, so callers that need a 404 must look at accepted themselves.
Result<AssignedTags, CommonWebError> assign_tags(const Call& call, const std::vector<MediaFileToken>& files,
                                                 const std::vector<NewTagValue>& values, TagMode mode) {
  auto user = TRY(require_user_session(call));
  auto owned =
      TRY(log_failure(LogLevel::Warn, "Media file ownership check failed",
                      mysql_queries::filter_owned_media_file_tokens(call.server.mysql, user.user_token, files)));
  // Returns before the transaction, so a request without any own file creates no tags either:
  // setting "Fox" on another user's file leaves the caller's tag list as it was.
  if (owned.empty()) return AssignedTags{};
  // Only the owned files go into the query, never the requested ones. The last argument tells it
  // to remove the other tags, which is what separates Set from Add.
  auto applied = call.server.mysql.transaction([&](mysql::Transaction& transaction) {
    return mysql_queries::apply_tags_to_media_files(transaction, user.user_token, owned, values, mode == TagMode::Set);
  });
  auto outcome = TRY(log_failure(LogLevel::Warn, "apply_tags_to_media_files failed", std::move(applied)));
  return AssignedTags{std::move(owned), tag_rows_to_details(outcome.tags), outcome.removed_link_count};
}

// ---- One file ----

Result<AssignedTags, CommonWebError> assign_to_one(const Call& call, const MediaFileToken& file,
                                                   const std::vector<NewTagValue>& values, TagMode mode) {
  auto assigned = TRY(assign_tags(call, {file}, values, mode));
  // An unknown file and another user's file look the same here, and both get a 404.
  if (assigned.accepted.empty()) return fail(CommonWebError::NotFound);
  return assigned;
}

struct AddMediaFileTagsSuccessResponse {
  bool success = true;
  std::vector<TagDetails> tags;
};

Result<AddMediaFileTagsSuccessResponse, CommonWebError> add_media_file_tags(Call& call, PathToken<MediaFileToken> file,
                                                                            TagInput request) {
  auto values = TRY(tags_to_assign(request, TagMode::Add));
  auto outcome = TRY(assign_to_one(call, file, values, TagMode::Add));
  return AddMediaFileTagsSuccessResponse{.tags = std::move(outcome.tags)};
}

struct SetMediaFileTagsSuccessResponse {
  bool success = true;
  std::vector<TagDetails> tags;
  uint64_t removed_count;
};

Result<SetMediaFileTagsSuccessResponse, CommonWebError> set_media_file_tags(Call& call, PathToken<MediaFileToken> file,
                                                                            TagInput request) {
  auto values = TRY(tags_to_assign(request, TagMode::Set));
  auto assigned = TRY(assign_to_one(call, file, values, TagMode::Set));
  return SetMediaFileTagsSuccessResponse{.tags = std::move(assigned.tags), .removed_count = assigned.removed_count};
}

struct ClearMediaFileTagsSuccessResponse {
  bool success = true;
  uint64_t removed_count;
};

Result<ClearMediaFileTagsSuccessResponse, CommonWebError> clear_media_file_tags(Call& call,
                                                                                PathToken<MediaFileToken> file) {
  // Clearing is Set with no tags. It skips tags_to_assign because the request has no tag input,
  // which the parser would refuse.
  auto outcome = TRY(assign_to_one(call, file, {}, TagMode::Set));
  return ClearMediaFileTagsSuccessResponse{.removed_count = outcome.removed_count};
}

// ---- Many files ----

struct BulkTagsRequest {
  std::vector<MediaFileToken> media_file_tokens;
  // Flattened puts the tag fields beside media_file_tokens in the JSON, as in
  // {"media_file_tokens":["m_1"],"maybe_tags":"Cat"}.
  reflect::Flattened<TagInput> tags;
};

// Checks everything that can be checked without the database, then leaves ownership to
// assign_tags. It takes the request by value because it moves the tokens out of it.
Result<AssignedTags, CommonWebError> assign_to_many(const Call& call, BulkTagsRequest request, TagMode mode) {
  constexpr size_t most_pairs = 25000;
  auto values = TRY(tags_to_assign(request.tags, mode));
  // Comes before both limits, so a token that is repeated counts once.
  auto files = without_duplicates(std::move(request.media_file_tokens));
  TRY(refuse_too_many(files.size(), "media files"));
  // Bounds the number of links that one request can touch. 250 files with 100 tags make 25000
  // pairs and pass; 251 files make 25100 and are refused, though each count alone is allowed. Both
  // counts are already limited, so the product cannot overflow.
  if (files.size() * values.size() > most_pairs)
    return fail(CommonWebError::bad_input(fmt::format("media_files × tags is too large (max {} pairs)", most_pairs)));
  return assign_tags(call, files, values, mode);
}

struct BulkAddTagsSuccessResponse {
  bool success = true;
  // May be shorter than the request: files that are unknown or belong to others are left out, and
  // this list is how the client learns of it.
  std::vector<MediaFileToken> accepted_media_file_tokens;
  std::vector<TagDetails> tags;
};

Result<BulkAddTagsSuccessResponse, CommonWebError> bulk_add_tags(Call& call, BulkTagsRequest request) {
  auto assigned = TRY(assign_to_many(call, std::move(request), TagMode::Add));
  return BulkAddTagsSuccessResponse{.accepted_media_file_tokens = std::move(assigned.accepted),
                                    .tags = std::move(assigned.tags)};
}

struct BulkSetTagsSuccessResponse {
  bool success = true;
  std::vector<MediaFileToken> accepted_media_file_tokens;
  std::vector<TagDetails> tags;
  uint64_t removed_count;
};

Result<BulkSetTagsSuccessResponse, CommonWebError> bulk_set_tags(Call& call, BulkTagsRequest request) {
  auto assigned = TRY(assign_to_many(call, std::move(request), TagMode::Set));
  return BulkSetTagsSuccessResponse{.accepted_media_file_tokens = std::move(assigned.accepted),
                                    .tags = std::move(assigned.tags),
                                    .removed_count = assigned.removed_count};
}

}  // namespace

http::Response add_media_file_tags_handler(Call& call) { return answer(call, add_media_file_tags); }
http::Response set_media_file_tags_handler(Call& call) { return answer(call, set_media_file_tags); }
http::Response clear_media_file_tags_handler(Call& call) { return answer(call, clear_media_file_tags); }
http::Response bulk_add_tags_handler(Call& call) { return answer(call, bulk_add_tags); }
http::Response bulk_set_tags_handler(Call& call) { return answer(call, bulk_set_tags); }
