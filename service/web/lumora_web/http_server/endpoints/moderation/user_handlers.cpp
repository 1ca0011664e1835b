// Endpoints with which staff find and ban accounts.
#include "lib/text/text.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/users/user_profiles/user_profiles.h"
#include "service/web/lumora_web/http_server/endpoints/moderation/staff_changes.h"
#include "service/web/lumora_web/http_server/endpoints/moderation/user_lookup.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::log_failure;
using enum LogLevel;

namespace {

struct ModeratorUserLookupRequest {
  std::string search;
};

// A search that finds nobody is a success with a null user, not a 404.
struct ModeratorUserLookupSuccessResponse {
  bool success = true;
  std::optional<mysql_queries::LookupUserForModerationResult> maybe_user;
};

Result<ModeratorUserLookupSuccessResponse, CommonWebError> moderator_user_lookup(Call& call,
                                                                                 ModeratorUserLookupRequest request) {
  TRY(require_moderator(call));
  auto search = trim(request.search);
  // A blank search returns here, without a query.
  if (search.empty()) return ModeratorUserLookupSuccessResponse{};
  auto kind = is_user_token(search)  ? UserLookup::Token
              : search.contains('@') ? UserLookup::Email
                                     : UserLookup::Username;
  // UserLookup cleans the text again by its kind. This matters for addresses, which may have been
  // pasted with invisible characters around them.
  auto user = TRY(log_failure(Warn, "moderator_user_lookup error", look_up_user(call.server.mysql, {kind, search})));
  return ModeratorUserLookupSuccessResponse{.maybe_user = std::move(user)};
}

struct ModeratorUserLookupByStripeCustomerIdRequest {
  std::string stripe_customer_id;
};

struct ModeratorUserLookupByStripeCustomerIdResponse {
  bool success = true;
  std::vector<mysql_queries::UserByStripeCustomerIdResult> users;
};

Result<ModeratorUserLookupByStripeCustomerIdResponse, CommonWebError> moderator_user_lookup_by_stripe_customer_id(
    Call& call, ModeratorUserLookupByStripeCustomerIdRequest request) {
  TRY(require_moderator(call));
  auto customer = trim(request.stripe_customer_id);
  // A blank ID gives an empty list without a query, so it can't match rows by accident.
  if (customer.empty()) return ModeratorUserLookupByStripeCustomerIdResponse{};
  auto users = TRY(log_failure(Warn, "moderator_user_lookup_by_stripe_customer_id error",
                               mysql_queries::lookup_users_by_stripe_customer_id(call.server.mysql, customer)));
  return ModeratorUserLookupByStripeCustomerIdResponse{.users = std::move(users)};
}

// ---- The newest accounts ----

constexpr uint32_t signups_per_page = 100;

// Both listings of sign-ups take this request. Without a cursor they start at the newest account,
// and to go on, the caller sends back the next_cursor of the page before.
struct ModeratorListUsersBySignupDateRequest {
  std::optional<uint64_t> id_cursor;
};

// The two listings differ only in their rows. The cursor is null once nothing follows: with 102
// accounts, the first page has 100 rows and a cursor, and the second has 2 rows and null.
template <class Entry>
struct SignupsResponse {
  bool success = true;
  std::vector<Entry> users;
  std::optional<uint64_t> next_cursor;
};
using ModeratorListUsersBySignupDateResponse = SignupsResponse<mysql_queries::ListUsersBySignupDateRow>;
using ModeratorListSubscribingUsersBySignupDateResponse =
    SignupsResponse<mysql_queries::ListSubscribingUsersBySignupDateRow>;

Result<ModeratorListUsersBySignupDateResponse, CommonWebError> moderator_list_users_by_signup_date(
    Call& call, ModeratorListUsersBySignupDateRequest request) {
  TRY(require_moderator(call));
  auto page = TRY(log_failure(
      Warn, "moderator_list_users_by_signup_date error",
      mysql_queries::list_users_by_signup_date_for_moderation(call.server.mysql, request.id_cursor, signups_per_page)));
  return ModeratorListUsersBySignupDateResponse{.users = std::move(page.rows), .next_cursor = page.maybe_next_cursor};
}

// Pages like the listing of all accounts, but only over subscribers. The cursor is an account's
// ID, so sending the ID of the last subscriber gives an empty page.
Result<ModeratorListSubscribingUsersBySignupDateResponse, CommonWebError>
moderator_list_subscribing_users_by_signup_date(Call& call, ModeratorListUsersBySignupDateRequest request) {
  TRY(require_moderator(call));
  auto page = TRY(log_failure(Warn, "moderator_list_subscribing_users_by_signup_date error",
                              mysql_queries::list_subscribing_users_by_signup_date_for_moderation(
                                  call.server.mysql, request.id_cursor, signups_per_page)));
  return ModeratorListSubscribingUsersBySignupDateResponse{.users = std::move(page.rows),
                                                           .next_cursor = page.maybe_next_cursor};
}

// ---- Bans ----

struct ModerationBanUserRequest {
  std::string username;
  // True bans the user and false lifts the ban. The same endpoint serves both.
  bool is_banned;
  // Replaces the notes stored before, also when a ban is lifted.
  std::string mod_notes;
};

// Ends no session. Endpoints that use the session cache notice the ban only when the cached session expires. Sessions
// of staff are not cached.
Result<SimpleGenericJsonSuccess, CommonWebError> moderation_ban_user(Call& call, ModerationBanUserRequest request) {
  auto moderator = TRY(require_moderator(call));
  // Being a moderator is not enough to ban: the permission is checked separately, and before the
  // username is looked up, so a moderator without it learns nothing about the account.
  if (!moderator.permissions.can_ban_users) {
    log_warn("User {} is not allowed to ban users", moderator.user_token);
    return fail(CommonWebError::NotAuthorized);
  }
  // The name is put in lower case but not trimmed, so "ANN" finds ann while " ann" gives a 404.
  auto username = to_lower(request.username);
  auto found = TRY(
      log_failure(Warn, "User lookup error", mysql_queries::get_user_profile_by_username(call.server.mysql, username)));
  if (!found) {
    log_warn("User not found for ban: {}", username);
    return fail(CommonWebError::NotFound);
  }
  // Refers into `found`, which must therefore outlive the change below.
  const auto& user = found->profile.user_token;
  // The audit action and the stored status both derive from is_banned, so they can't disagree.
  auto action = request.is_banned ? StaffAuditAction::BanUser : StaffAuditAction::UnbanUser;
  auto change = [&](mysql::Transaction& transaction) -> Result<void, CommonWebError> {
    // Comes first in the transaction, so if it fails, nothing is logged as done and no status is
    // set. The log line after it is written before the commit: it may appear twice after a
    // deadlock, or for a change that fails later.
    TRY(lock_user_as_staff(transaction, user, moderator));
    // Operators search the log for this line, as docs/backups.md explains.
    log_info("Moderator {} {} user {} ({})", moderator.user_token, action, user, username);
    return log_failure(Warn, "Failed to set user ban status",
                       mysql_queries::set_user_ban_status(transaction, user, request.is_banned, request.mod_notes,
                                                          moderator.user_token));
  };
  TRY(make_audited_change(call, staff_action(call, moderator, action, user), change));
  // Unlike the line inside the transaction, this one is written once, and only after the change
  // and its audit entry have succeeded.
  log_info("User {} ban status set to {} by moderator {}", user, request.is_banned, moderator.user_token);
  return SimpleGenericJsonSuccess{};
}

}  // namespace

http::Response moderator_user_lookup_handler(Call& call) { return answer(call, moderator_user_lookup); }
http::Response moderator_user_lookup_by_stripe_customer_id_handler(Call& call) {
  return answer(call, moderator_user_lookup_by_stripe_customer_id);
}
http::Response moderator_list_users_by_signup_date_handler(Call& call) {
  return answer(call, moderator_list_users_by_signup_date);
}
http::Response moderator_list_subscribing_users_by_signup_date_handler(Call& call) {
  return answer(call, moderator_list_subscribing_users_by_signup_date);
}
http::Response moderation_ban_user_handler(Call& call) { return answer(call, moderation_ban_user); }
