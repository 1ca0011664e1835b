// Signs in a device without a password. The device creates a challenge and polls it. Its user, who is signed in on the
// web site, reviews the challenge there, and approves or declines it. Each of these requests locks the challenge's row
// until its response is ready.
#include "schema/database/mysql_queries/queries/user_login_challenges/user_login_challenges.h"
#include "service/web/lumora_web/http_server/endpoints/login_challenges/security.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/http_server/session/signed_in.h"

using mysql_queries::RedeemedSessionRecord;
using enum UserLoginChallengeStatus;
using enum UserLoginChallengeFailureType;

namespace {

// An unknown secret, a missing browser session and a device session that can't be opened all get
// this same 401, so the answer doesn't tell which check failed.
std::unexpected<CommonWebError> not_authorized() { return fail(CommonWebError(CommonWebError::NotAuthorized)); }

struct ChallengeState {
  UserLoginChallengeStatus status;
  std::optional<UserLoginChallengeFailureType> maybe_failure_type;
};

// The row as it was when it was locked. Later updates in the same transaction don't change this
// copy, so its status can lag behind the database. Use state() for whatever is reported or
// decided.
struct LockedChallenge : mysql_queries::LoginChallenge {
  bool has_run_out;  // even if it was redeemed in time

  ChallengeState state() const {
    // Running out overrides every stored state except a decline. A redeemed challenge that has run
    // out is thus reported as failed and expired, while a declined one stays declined. An empty
    // maybe_failure_type differs from UserDeclined too, so pending and approved challenges also
    // expire here.
    if (has_run_out && maybe_failure_type != UserDeclined) return {Failed, Expired};
    return {status, maybe_failure_type};
  }
};

// Callers pass lock_by_device or lock_by_approval, depending on which secret they hold, so both
// functions must keep the same signature.
Result<LockedChallenge, CommonWebError> lock_challenge(mysql::Transaction& transaction,
                                                       decltype(&mysql_queries::lock_by_device) lock_by,
                                                       std::string_view digest) {
  auto challenge = TRY(lock_by(transaction, digest));
  if (!challenge) return not_authorized();
  bool has_run_out = TRY(mysql_queries::is_challenge_expired(transaction, challenge->id));
  // This update belongs to the caller's transaction. The caller must commit even if it only
  // reports the failure, or the expiry isn't stored.
  if (has_run_out) TRY(mysql_queries::expire_challenge(transaction, challenge->id));
  return LockedChallenge{*std::move(challenge), has_run_out};
}

// Responses contain secrets, and the page that requests them has one in its URL. Browsers must neither cache the
// responses nor send that URL to other sites.
template <class Handler>
http::Response answer_without_caching(Call& call, Handler handler) {
  // The limit must be set before answer reads the body. A body of 1024 bytes is accepted, and one
  // of 1025 gets 413.
  call.json_limit = 1024;
  auto response = answer(call, handler);
  // Set after answer returns, so that errors carry these headers as well.
  response.headers.set("Cache-Control", "no-store");
  response.headers.set("Referrer-Policy", "no-referrer");
  return response;
}

// ---- The device ----

struct CreateLoginChallengeRequest {};

struct CreateLoginChallengeResponse {
  bool success = true;
  // The secrets leave the server in this response: device_token by itself, and the approval token
  // inside verification_url.
  std::string device_token, verification_url, confirmation_code;
  DateTime expires_at;
  uint32_t poll_interval_seconds = 5;
};

Result<CreateLoginChallengeResponse, CommonWebError> create_login_challenge(Call& call, CreateLoginChallengeRequest) {
  // Creating has the strict limit, because it adds a row for an anonymous caller. Polls and
  // reviews count against the other one.
  auto ip_address = TRY(admit_client(call.request, true));
  // The two secrets keep the roles apart. The device can poll with its own, but that one is not
  // accepted for a decision.
  auto approval_token = new_secret(), device_token = new_secret();
  auto approval_hash = TRY(secret_hash(approval_token));
  auto device_hash = TRY(secret_hash(device_token));
  mysql_queries::NewLoginChallenge challenge{.token = UserLoginChallengeToken::generate(),
                                             .approval_token_sha256 = approval_hash,
                                             .device_token_sha256 = device_hash,
                                             .confirmation_code = new_confirmation_code(),
                                             .ip_address = ip_address};
  // Browsers don't send the part after "#" to any server, so the secret stays private.
  auto page = TRY(verification_page(call.request)) + "#approval_token=" + approval_token;
  const auto& mysql = call.server.mysql;
  TRY(create_challenge(mysql, challenge));
  // The row is read back for expires_at, which is not among the values passed in above.
  auto created = TRY(mysql_queries::lock_by_device(mysql, challenge.device_token_sha256));
  if (!created) return fail(CommonWebError(CommonWebError::NotFound));
  return CreateLoginChallengeResponse{.device_token = device_token,
                                      .verification_url = page,
                                      .confirmation_code = challenge.confirmation_code,
                                      .expires_at = created->expires_at};
}

struct PollLoginChallengeRequest {
  std::string device_token;
};

// The state's fields appear directly in the JSON object, and the session is left out while it is
// empty. A pending poll and a decision therefore look alike.
struct LoginChallengeResponse {
  bool success = true;
  reflect::Flattened<ChallengeState> state;
  reflect::OmitEmpty<std::string> maybe_signed_session;
};

// Returns the device's session. The first poll after the approval creates it. Later polls get the same one as long as
// the challenge is valid, because a response may have been lost. Returns nullopt if the challenge expired at the last
// moment.
Result<std::optional<RedeemedSessionRecord>, CommonWebError> device_session(mysql::Transaction& transaction,
                                                                            const LockedChallenge& challenge,
                                                                            const std::string& ip_address) {
  // The user who approved, not the caller, becomes the owner of the session. Without a recorded
  // user there is nobody to sign in.
  const auto& user = challenge.maybe_deciding_user_token;
  if (!user) return not_authorized();
  auto session_id = challenge.maybe_redeemed_user_session_id;
  // A challenge that is already redeemed skips this block and uses the session id stored in its
  // row. That is how repeated polls get the same session.
  if (challenge.status == Approved) {
    auto opened =
        TRY(mysql_queries::create_bridge_session(transaction, UserSessionToken::generate(), *user, ip_address));
    // No row is inserted if the user may not sign in any more, for example after a ban. The caller
    // then returns without a commit, and the challenge stays approved.
    if (opened.rows_affected != 1) return not_authorized();
    // The session has already been inserted at this point, so the caller must roll back when it
    // gets nullopt.
    if (TRY(mysql_queries::mark_redeemed(transaction, challenge.id, opened.id, ip_address)) != 1) return std::nullopt;
    session_id = opened.id;
  }
  if (!session_id) return not_authorized();
  // Both paths read the session again, so a later poll gets 401 once the session has been deleted,
  // and no new one is created.
  auto session = TRY(mysql_queries::find_redeemed_session(transaction, *session_id, user->text));
  if (!session) return not_authorized();
  return session;
}

// The row stays locked from lock_challenge to the commit. If two polls arrive together after the
// approval, the second waits, finds the challenge redeemed and gets the session that the first one
// created.
Result<JsonReply<LoginChallengeResponse>, CommonWebError> poll_login_challenge(Call& call,
                                                                               PollLoginChallengeRequest request) {
  auto ip_address = TRY(admit_client(call.request, false));
  auto digest = TRY(secret_hash(request.device_token));
  auto transaction = TRY(call.server.mysql.begin());
  auto challenge = TRY(lock_challenge(transaction, mysql_queries::lock_by_device, digest));
  auto state = challenge.state();
  // Approved and redeemed challenges go on to device_session. The commit is needed even for a
  // failed one, because lock_challenge may just have recorded the expiry.
  if (state.status == Pending || state.status == Failed) {
    TRY(transaction.commit());
    return LoginChallengeResponse{.state = state};
  }
  auto session = TRY(device_session(transaction, challenge, ip_address));
  if (!session) {
    // Removes the session that device_session inserted before it found that the challenge could no
    // longer be redeemed.
    TRY(transaction.rollback());
    return LoginChallengeResponse{.state = ChallengeState{Failed, Expired}};
  }
  // The response is built before the commit, so that a failure here leaves the challenge approved
  // and the device can poll again. The state is written out because challenge may still hold the
  // approved status from before.
  auto response = TRY(signed_in(call, UserSessionToken(session->token), UserToken(session->user_token),
                                LoginChallengeResponse{.state = ChallengeState{Redeemed, std::nullopt}},
                                &LoginChallengeResponse::maybe_signed_session));
  TRY(transaction.commit());
  return response;
}

// ---- The user, in the browser ----

struct Review {
  // The digest is kept so that decide_login_challenge can lock the same row again after its
  // update.
  std::string ip_address, digest;
  // Still open when begin_review returns. The caller must commit it.
  mysql::Transaction transaction;
  RedeemedSessionRecord approver;
  LockedChallenge challenge;
};

// A cookie that can't be decoded and a missing session both end in 401. The query is also narrower
// than an ordinary session lookup: impersonated sessions are refused, as are expired ones and
// those of banned users.
Result<RedeemedSessionRecord, CommonWebError> approving_session(const Call& call, mysql::Transaction& transaction) {
  auto payload = call.server.session_cookies.decode_session_payload_from_request(call.request);
  if (!payload || !*payload) return not_authorized();
  auto session = TRY(mysql_queries::find_approving_session(transaction, (*payload)->session_token));
  if (!session) return not_authorized();
  return *std::move(session);
}

// The checks that need no database come first, so a foreign origin, too many calls or a malformed
// token never open a transaction. Review and decide both start here and therefore take their locks
// in the same order: the approver's session first, then the challenge.
Result<Review, CommonWebError> begin_review(const Call& call, std::string_view approval_token) {
  TRY(require_approval_origin(call.request));
  auto ip_address = TRY(admit_client(call.request, false));
  auto digest = TRY(secret_hash(approval_token));
  auto transaction = TRY(call.server.mysql.begin());
  auto approver = TRY(approving_session(call, transaction));
  TRY(lock_own_session(call, transaction, UserToken(approver.user_token)));
  auto challenge = TRY(lock_challenge(transaction, mysql_queries::lock_by_approval, digest));
  return Review{std::move(ip_address), std::move(digest), std::move(transaction), std::move(approver),
                std::move(challenge)};
}

struct ReviewLoginChallengeRequest {
  std::string approval_token;
};

struct ReviewLoginChallengeResponse {
  bool success = true;
  reflect::Flattened<ChallengeState> state;
  std::string confirmation_code, requesting_ip;
  DateTime expires_at;
  std::string username;
};

Result<ReviewLoginChallengeResponse, CommonWebError> review_login_challenge(Call& call,
                                                                            ReviewLoginChallengeRequest request) {
  auto [ip_address, digest, transaction, approver, challenge] = TRY(begin_review(call, request.approval_token));
  // Nothing was decided, but the commit stores an expiry that lock_challenge may have recorded.
  // The values used below are copies and remain usable.
  TRY(transaction.commit());
  // requesting_ip is the address that created the challenge, not the ip_address of this browser,
  // so that the user can recognize the device.
  return ReviewLoginChallengeResponse{.state = challenge.state(),
                                      .confirmation_code = challenge.confirmation_code,
                                      .requesting_ip = challenge.ip_address_creation,
                                      .expires_at = challenge.expires_at,
                                      .username = approver.username};
}

struct DecideLoginChallengeRequest {
  std::string approval_token;
  bool approve;
};

// Only the first decision counts. Later ones just get the state of the challenge.
Result<LoginChallengeResponse, CommonWebError> decide_login_challenge(Call& call, DecideLoginChallengeRequest request) {
  auto [ip_address, digest, transaction, approver, challenge] = TRY(begin_review(call, request.approval_token));
  // Asks state() and not the stored status, which may still say pending in this copy although the
  // challenge has just expired.
  if (challenge.state().status == Pending) {
    TRY(mysql_queries::decide_challenge(transaction, challenge.id, request.approve, UserToken(approver.user_token),
                                        ip_address));
    // The copy still holds the old status, so the row is read again in the same transaction. This
    // also checks the expiry once more, so an approval at the last moment can be answered with
    // expired.
    challenge = TRY(lock_challenge(transaction, mysql_queries::lock_by_approval, digest));
  }
  TRY(transaction.commit());
  return LoginChallengeResponse{.state = challenge.state()};
}

}  // namespace

http::Response login_challenge_create_handler(Call& call) {
  return answer_without_caching(call, create_login_challenge);
}
http::Response login_challenge_poll_handler(Call& call) { return answer_without_caching(call, poll_login_challenge); }
http::Response login_challenge_review_handler(Call& call) {
  return answer_without_caching(call, review_login_challenge);
}
http::Response login_challenge_decide_handler(Call& call) {
  return answer_without_caching(call, decide_login_challenge);
}
