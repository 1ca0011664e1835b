// Endpoints for the codes with which users invite other people.
#include <unicode/uchar.h>
#include <unicode/utf8.h>

#include "lib/log/log.h"
#include "lib/random/random.h"
#include "lib/text/text.h"
#include "schema/database/mysql_queries/queries/user_referral_codes/user_referral_codes.h"
#include "service/web/lumora_web/http_server/answer.h"
#include "service/web/lumora_web/http_server/validations/invalid_input.h"
#include "service/web/lumora_web/state/server_state.h"

namespace {

// Creating a code is refused once the user's list has this many entries, so a fifth is accepted
// and a sixth is not.
constexpr size_t most_active_codes = 5;

// Like require_user_session(), but an invalid session cookie leads to 401 instead of 500.
Result<SessionUserRecord, CommonWebError> require_caller(const Call& call) {
  // There are three outcomes: an error, no session, or a user. The error is logged and converted,
  // while a missing session and a banned user get the same answer.
  auto user = call.server.session_checker.maybe_get_user_session(call.request);
  if (!user) {
    log_warn("Session checker error: {}", user.error().debug());
    return fail(CommonWebError(user.error()));
  }
  if (!*user || (*user)->is_banned) return fail(CommonWebError(CommonWebError::NotAuthorized));
  // Moves the record out of both the Result and the optional inside it.
  return **std::move(user);
}

struct ListReferralCodesResponse {
  bool success = true;
  std::vector<mysql_queries::ReferralCodeRow> referral_codes;
};

Result<ListReferralCodesResponse, CommonWebError> list_referral_codes(Call& call) {
  auto user = TRY(require_caller(call));
  auto codes = TRY(mysql_queries::list_referral_codes_for_user(call.server.mysql, user.user_token));
  return ListReferralCodesResponse{.referral_codes = std::move(codes)};
}

// Works on Unicode properties, not just ASCII. Letters such as "é" pass, and the number mask
// covers all numeric categories, so "²" passes as well.
bool is_letter_or_digit(UChar32 c) {
  return u_hasBinaryProperty(c, UCHAR_ALPHABETIC) || U_GET_GC_MASK(c) & U_GC_N_MASK;
}

// Expects a code that has already been trimmed, since a space at either end would be refused as a
// character.
Result<void, InvalidInput> validate_referral_code(std::string_view code) {
  if (code.empty()) return fail(InvalidInput{"Referral code cannot be empty"});
  // A code that is too long comes back shortened from truncate_str() and so no longer equals
  // itself.
  if (truncate_str(code, 32) != code) return fail(InvalidInput{"Referral code must be 32 characters or fewer"});
  for (size_t at = 0; at < code.size();) {
    UChar32 c;
    // U8_NEXT moves the position past a whole character, which is why the loop has no increment.
    // Malformed UTF-8 yields a negative value, which matches nothing in the check below and is
    // refused.
    U8_NEXT(code.data(), at, code.size(), c);
    if (!is_letter_or_digit(c) && c != '_' && c != '.' && c != '-')
      return fail(InvalidInput{"Referral code may only contain letters, numbers, underscores, periods, and dashes"});
  }
  return {};
}

struct CreateReferralCodeRequest {
  std::string code;
};

struct CreateReferralCodeResponse {
  bool success = true;
  UserReferralCodeToken token;
  std::string code, code_lowercase;
};

Result<CreateReferralCodeResponse, CommonWebError> create_referral_code(Call& call, CreateReferralCodeRequest request) {
  auto user = TRY(require_caller(call));
  // A user without this feature flag is turned away before the code is even looked at.
  if (!UserSessionFeatureFlags::from_optional_str(user.maybe_feature_flags).can_use_referrals_program())
    return fail(CommonWebError(CommonWebError::NotAuthorized));
  auto code = trim(request.code);
  TRY(validate_referral_code(code));
  const auto& mysql = call.server.mysql;
  if (TRY(mysql_queries::list_referral_codes_for_user(mysql, user.user_token)).size() >= most_active_codes)
    return fail(CommonWebError::bad_input(
        fmt::format("You can have at most {} active referral codes. Delete one first.", most_active_codes)));

  // Keeps the spelling the user chose next to a lowercase form, for example "Ann.B" and "ann.b".
  mysql_queries::NewReferralCode row{UserReferralCodeToken::generate(), std::string(code), to_lower(code),
                                     user.user_token};
  auto inserted = insert_referral_code(mysql, row);
  // Whether a code is taken is learnt from the insert itself, not from a query beforehand, so no
  // other request can slip in between. A duplicate is the user's mistake and gets a 400; other
  // errors are passed on.
  if (!inserted && inserted.error().is_duplicate())
    return fail(CommonWebError::bad_input("This referral code is already in use"));
  if (!inserted) return fail(CommonWebError(inserted.error()));
  return CreateReferralCodeResponse{true, row.token, row.code, row.code_lowercase};
}

Result<SimpleGenericJsonSuccess, CommonWebError> delete_referral_code(Call& call,
                                                                      PathToken<UserReferralCodeToken> code) {
  auto user = TRY(require_caller(call));
  // The prefix has 9 characters and at most 20 follow, so the result of up to 29 stays within the
  // 32 allowed for a code.
  auto replacement = "_deleted_" + generate_random_uuid().substr(0, 20);
  // The caller's own token is part of the query. If no row was changed, the answer is "not
  // authorized" and does not tell whether the code exists.
  if (TRY(mysql_queries::delete_referral_code(call.server.mysql, code, user.user_token, replacement)) == 0)
    return fail(CommonWebError(CommonWebError::NotAuthorized));
  return SimpleGenericJsonSuccess{};
}

}  // namespace

http::Response list_referral_codes_handler(Call& call) { return answer(call, list_referral_codes); }
http::Response create_referral_code_handler(Call& call) { return answer(call, create_referral_code); }
http::Response delete_referral_code_handler(Call& call) { return answer(call, delete_referral_code); }
