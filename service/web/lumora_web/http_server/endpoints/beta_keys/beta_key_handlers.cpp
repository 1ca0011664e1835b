// Endpoints for beta keys, the invitations to the studio. Staff create and annotate them, and users pass them on.
#include "lib/log/log.h"
#include "lib/markdown/markdown.h"
#include "lib/random/random.h"
#include "lib/text/text.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/beta_keys/beta_keys.h"
#include "schema/database/mysql_queries/queries/users/user_profiles/user_profiles.h"
#include "service/web/lumora_web/http_server/common_responses/pagination.h"
#include "service/web/lumora_web/http_server/common_responses/user_details.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::BetaKeyListFilter, mysql_queries::BetaKeyListItem, mysql_queries::log_failure;
using enum LogLevel;

namespace {

Result<std::optional<UserToken>, CommonWebError> find_referrer(Transactor db,
                                                               const std::optional<std::string>& username) {
  if (!username) return std::nullopt;
  auto profile = TRY(log_failure(Warn, "Error looking up the referrer",
                                 mysql_queries::get_user_profile_by_username(db, to_lower(*username))));
  if (!profile) return fail(CommonWebError::bad_input("referrer user not found"));
  return profile->profile.user_token;
}

struct CreateBetaKeysRequest {
  std::string uuid_idempotency_token;  // required, but ignored
  std::optional<std::string> maybe_referrer_username, maybe_note;
  uint32_t number_of_keys;
};

struct CreateBetaKeysSuccessResponse {
  bool success = true;
  std::vector<std::string> beta_keys;
};

Result<CreateBetaKeysSuccessResponse, CommonWebError> create_beta_keys(Call& call, CreateBetaKeysRequest request) {
  auto moderator = TRY(require_moderator(call));
  const auto& mysql = call.server.mysql;
  auto referrer = TRY(find_referrer(mysql, request.maybe_referrer_username));
  mysql_queries::NewBetaKeys keys{.creator_user_token = moderator.user_token,
                                  .maybe_referrer_user_token = std::move(referrer),
                                  .maybe_notes = request.maybe_note};
  keys.key_values.resize(std::min(request.number_of_keys, 100u));
  for (auto& key_value : keys.key_values) key_value = crockford_entropy_lower(8);
  TRY(log_failure(Warn, "Error inserting beta keys", insert_batch_of_beta_keys(mysql, keys)));
  return CreateBetaKeysSuccessResponse{.beta_keys = std::move(keys.key_values)};
}

struct ListBetaKeysQueryParams {
  std::optional<bool> sort_ascending;
  std::optional<uint64_t> page_size, page_index;
  std::optional<std::string> maybe_referrer_username;
  std::optional<bool> only_list_remaining;
  std::optional<BetaKeyListFilter> filter;
};

struct BetaKeyItem {
  BetaKeyToken token;
  BetaKeyProduct product;
  std::string key_value;
  UserDetailsLight creator;
  std::optional<UserDetailsLight> maybe_referrer, maybe_redeemer;
  bool is_distributed;
  std::optional<std::string> maybe_note, maybe_note_html;
  DateTime created_at;
  std::optional<DateTime> maybe_redeemed_at;
};

struct ListBetaKeysSuccessResponse {
  bool success = true;
  std::vector<BetaKeyItem> beta_keys;
  PaginationPage pagination;
};

BetaKeyItem item_of(const BetaKeyListItem& key) {
  return {.token = key.token,
          .product = key.product,
          .key_value = key.key_value,
          .creator = UserDetailsLight::from_db_fields(key.creator_user_token, key.creator_username,
                                                      key.creator_display_name, key.creator_gravatar_hash),
          .maybe_referrer = UserDetailsLight::from_optional_db_fields(
              key.maybe_referrer_user_token, key.maybe_referrer_username, key.maybe_referrer_display_name,
              key.maybe_referrer_gravatar_hash),
          .maybe_redeemer = UserDetailsLight::from_optional_db_fields(
              key.maybe_redeemer_user_token, key.maybe_redeemer_username, key.maybe_redeemer_display_name,
              key.maybe_redeemer_gravatar_hash),
          .is_distributed = key.is_distributed,
          .maybe_note = key.maybe_notes,
          .maybe_note_html = key.maybe_notes.transform(markdown_with_socials_to_html),
          .created_at = key.created_at,
          .maybe_redeemed_at = key.maybe_redeemed_at};
}

Result<ListBetaKeysSuccessResponse, CommonWebError> list_beta_keys(Call& call, Query<ListBetaKeysQueryParams> query) {
  auto user = TRY(require_user_session(call));
  const auto& mysql = call.server.mysql;
  bool only_remaining = query->only_list_remaining.value_or(false);
  mysql_queries::BetaKeyListOptions options{
      .maybe_referrer_user_token = user.user_token,
      .filter = query->filter.value_or(only_remaining ? BetaKeyListFilter::Unredeemed : BetaKeyListFilter::All),
      .sort_ascending = query->sort_ascending.value_or(false),
      .page_size = query->page_size.value_or(500),
      .page_index = query->page_index.value_or(0)};
  if (options.page_size == 0) return fail(CommonWebError::bad_input("page_size must be at least 1"));
  if (user.permissions.can_ban_users)
    options.maybe_referrer_user_token = TRY(find_referrer(mysql, query->maybe_referrer_username));

  auto page = mysql_queries::list_beta_keys(mysql, options);
  if (!page) {
    log_warn("Query error: {}", page.error().debug());
    return fail(CommonWebError(page.error()));
  }
  ListBetaKeysSuccessResponse response{
      .pagination = {.current = options.page_index, .total_page_count = static_cast<uint64_t>(page->total_page_count)}};
  for (const auto& key : page->beta_keys) response.beta_keys.push_back(item_of(key));
  return response;
}

struct EditBetaKeyNoteRequest {
  std::optional<std::string> note;
};

Result<SimpleGenericJsonSuccess, CommonWebError> edit_beta_key_note(Call& call, PathToken<BetaKeyToken> key,
                                                                    EditBetaKeyNoteRequest request) {
  TRY(require_moderator(call));
  TRY(mysql_queries::set_beta_key_notes(call.server.mysql, key, trim_or_empty(request.note)));
  return SimpleGenericJsonSuccess{};
}

struct EditBetaKeyDistributedFlagRequest {
  bool is_distributed;
};

Result<SimpleGenericJsonSuccess, CommonWebError> edit_beta_key_distributed_flag(
    Call& call, PathToken<BetaKeyToken> key, EditBetaKeyDistributedFlagRequest request) {
  TRY(require_moderator(call));
  TRY(mysql_queries::set_beta_key_is_distributed(call.server.mysql, key, request.is_distributed));
  return SimpleGenericJsonSuccess{};
}

}  // namespace

http::Response create_beta_keys_handler(Call& call) { return answer(call, create_beta_keys); }
http::Response list_beta_keys_handler(Call& call) { return answer(call, list_beta_keys); }
http::Response edit_beta_key_note_handler(Call& call) { return answer(call, edit_beta_key_note); }
http::Response edit_beta_key_distributed_flag_handler(Call& call) {
  return answer(call, edit_beta_key_distributed_flag);
}
