/*
 * Lists for moderators who invited whom, either across the site or for one referrer. Both
 * endpoints check the moderator, let own_list() handle the cursor and the limit around their own
 * query, and pass the page to the same conversion. That conversion splits each flat row into an
 * invited user and a referrer.
 */
#include "lib/text/text.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/user_referrals/user_referrals.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/http_server/web_utils/own_lists.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::log_failure, mysql_queries::UserReferralListItem;

namespace {

// Filled by position in response_of(). Three of the members are strings, so a change of their
// order here would still compile but mix up the values.
struct InvitedUserDetails {
  UserToken token;
  std::string username, display_name, email_address;
};

// Unlike the invited user, the referrer is listed without an email address.
struct ReferrerUserDetails {
  UserToken token;
  std::string username, display_name;
};

struct UserReferralResponse {
  InvitedUserDetails invited_user;
  ReferrerUserDetails referrer_user;
  std::optional<UserReferralCodeToken> maybe_referral_code_token;
  std::optional<std::string> maybe_referral_url, maybe_landing_url;
  DateTime created_at;
};

struct ListUserReferralsSuccessResponse {
  bool success = true;
  std::vector<UserReferralResponse> referrals;
  std::optional<std::string> maybe_cursor;
};

// Copies from the page instead of moving, as it takes a constant reference. Callers can therefore
// pass a temporary page, which lives until the call ends.
ListUserReferralsSuccessResponse response_of(const OwnListPage<UserReferralListItem>& page) {
  ListUserReferralsSuccessResponse response{.maybe_cursor = page.maybe_cursor};
  for (const auto& row : page.rows)
    response.referrals.push_back(
        {.invited_user = {row.invited_user_token, row.invited_username, row.invited_display_name,
                          row.invited_email_address},
         .referrer_user = {row.referrer_user_token, row.referrer_username, row.referrer_display_name},
         .maybe_referral_code_token = row.maybe_referral_code_token,
         .maybe_referral_url = row.maybe_referral_url,
         .maybe_landing_url = row.maybe_landing_url,
         .created_at = row.created_at});
  return response;
}

Result<ListUserReferralsSuccessResponse, CommonWebError> moderator_list_global_user_referrals(
    Call& call, Query<OwnListParams> query) {
  TRY(require_moderator(call));
  // The name passed to own_list() differs from that of the listing for one user.
  return response_of(TRY(own_list(call, "modusrref", *query, [&](std::optional<uint64_t> cursor, uint32_t limit) {
    return log_failure(LogLevel::Warn, "Failed to list user referrals",
                       mysql_queries::list_global_user_referrals(call.server.mysql, cursor, limit));
  })));
}

Result<ListUserReferralsSuccessResponse, CommonWebError> moderator_list_user_referrals_for_user(
    Call& call, PathValue<std::string> username, Query<OwnListParams> query) {
  TRY(require_moderator(call));
  // Matches the way usernames are stored, so " Ann" in the path means ann. The name goes straight
  // into the query, with no lookup of the account before it.
  auto referrer = to_lower(trim(*username));
  // Selects by the person who invited. A user who was invited but has invited nobody gets an empty
  // list.
  return response_of(TRY(own_list(call, "modusrrefu", *query, [&](std::optional<uint64_t> cursor, uint32_t limit) {
    return log_failure(LogLevel::Warn, "Failed to list user referrals for user",
                       mysql_queries::list_user_referrals_for_user(call.server.mysql, referrer, cursor, limit));
  })));
}

}  // namespace

http::Response moderator_list_global_user_referrals_handler(Call& call) {
  return answer(call, moderator_list_global_user_referrals);
}
http::Response moderator_list_user_referrals_for_user_handler(Call& call) {
  return answer(call, moderator_list_user_referrals_for_user);
}
