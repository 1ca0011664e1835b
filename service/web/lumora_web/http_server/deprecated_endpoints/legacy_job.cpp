/*
 * Provides the steps that the older job endpoints share. An endpoint first calls begin_legacy_job,
 * which admits the caller, applies the rate limit and prepares a row from the kind of job, the
 * plan and the request. The endpoint then fills in what is particular to its job, such as the
 * source file, and passes the result to enqueue_legacy_job, which attaches the arguments and
 * writes the row. Nothing about the job itself is stored before that second call.
 */
#include "service/web/lumora_web/http_server/deprecated_endpoints/legacy_job.h"

#include "lib/deprecated/http_server_common/request.h"
#include "lib/log/log.h"
#include "lib/result/match.h"
#include "schema/database/mysql_queries/queries/idempotency_tokens/idempotency_tokens.h"
#include "service/web/lumora_web/http_server/requests/request_attributes.h"
#include "service/web/lumora_web/http_server/session/ended_session.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/http_server/session/user_features.h"
#include "service/web/lumora_web/http_server/validations/texts.h"
#include "service/web/lumora_web/http_server/web_utils/idempotency.h"
#include "service/web/lumora_web/state/server_state.h"

using MaybeUser = std::optional<UserSessionExtended>;

// The reason goes only to the log. The client gets the same NotAuthorized error whatever the
// reason was.
static std::unexpected<CommonWebError> refuse(std::string_view why) {
  log_warn("{}", why);
  return fail(CommonWebError(CommonWebError::NotAuthorized));
}

// Returns the user, or nothing for an admitted visitor without a session. SignedIn rests wholly on
// its guard and returns at once. The other kinds of access go through the checks below, and those
// two that depend on feature flags are tested against them even for visitors.
static Result<MaybeUser, CommonWebError> admit(const Call& call, LegacyJobAccess access) {
  if (access == LegacyJobAccess::SignedIn) return TRY(require_user_session_extended(call));
  auto user = TRY(find_user_session_extended(call));
  // If no user was found, this may still refuse the call before it is treated as one from a
  // logged-out visitor.
  if (!user) TRY(reject_ended_session(call));
  const auto& flags = call.server.feature_flags;
  if (access == LegacyJobAccess::Studio && !allowed_studio_access(flags, user))
    return refuse("Lumora Studio access is not permitted for user");
  if (access == LegacyJobAccess::VideoStyleTransfer && !allowed_video_style_transfer_access(flags, user))
    return refuse("Video style transfer access is not permitted for user");
  if (user && user->is_banned) return refuse("User is not authorized because they are banned.");
  return user;
}

// The order of the steps matters. The limiter depends on who the user is, and the idempotency
// token is spent only after the limiter has let the request pass, so a request that was turned
// away can be repeated with the same token.
Result<LegacyJob, CommonWebError> begin_legacy_job(const Call& call, const LegacyJobKind& kind,
                                                   const std::string& uuid_idempotency_token,
                                                   std::optional<Visibility> visibility) {
  const ServerState& server = call.server;
  auto user = TRY(admit(call, kind.access));
  // The kind names the limiter for signed-in users through a pointer to a member. All visitors
  // without a session fall under one common limiter instead.
  const auto& limiter = user ? server.rate_limiters.*kind.limiter_of_users : server.rate_limiters.logged_out;
  TRY(limiter.rate_limit_request(call.request));
  // For these kinds the token is spent here, outside the transaction that stores the job. A
  // failure after this point therefore leaves it spent, and write_job must not insert it a second
  // time.
  if (kind.spends_idempotency_token_first) {
    TRY(validate_idempotency_token_format(uuid_idempotency_token));
    if (!spend_idempotency_token(server.mysql, uuid_idempotency_token))
      return fail(CommonWebError::bad_input("invalid idempotency token"));
  }

  auto plan = get_correct_plan_for_session(server.premium_plans, server.server_environment, user);
  // The kind holds either a fixed answer or a pointer to a member of Plan. With true, as for the
  // FBX conversion, the plan has no influence; with a pointer, the value is read from the caller's
  // plan.
  bool requires_keepalive = match(
      kind.requires_keepalive, [](bool always) { return always; }, [&](bool Plan::* by_plan) { return plan.*by_plan; });
  // Used only if the endpoint passes no visibility. An endpoint that passes Public gets a public
  // result whatever the user prefers.
  auto preferred_visibility = user ? user->preferred_tts_result_visibility : Visibility::Public;
  return LegacyJob{
      .kind = kind,
      .plan = plan,
      .by_moderator = user && user->permissions.can_ban_users,
      .row = {.uuid_idempotency_token = uuid_idempotency_token,
              .job_type = kind.job_type,
              .product_category = kind.product_category,
              .inference_category = kind.inference_category,
              .maybe_model_type = kind.model_type,
              .maybe_creator_user_token = user ? std::optional(user->user_token) : std::nullopt,
              .maybe_creator_anonymous_visitor_token = server.visitor_cookies.get_avt_token_from_request(call.request),
              .creator_ip_address = get_request_ip(call.request),
              .creator_set_visibility = visibility.value_or(preferred_visibility),
              .priority_level = plan.priority_level,
              .is_keepalive_required = requires_keepalive,
              .is_debug_request = has_debug_header(call.request),
              .maybe_routing_tag = get_routing_tag_header(call.request)}};
}

// Inserts the job's row and spends its idempotency token in one transaction. Therefore, a paid order that has spent the
// same token never conflicts with this row, and a job that couldn't be stored can be sent again.
static Result<InferenceJobToken, CommonWebError> write_job(
    mysql::Transaction& transaction, const LegacyJobKind& kind,
    const mysql_queries::InsertFullGenericInferenceJobRecordArgs& row) {
  auto repeated = [] { return fail(CommonWebError::bad_input("Duplicate idempotency token")); };
  auto inserted = mysql_queries::insert_generic_inference_job(transaction, row);
  if (!inserted) {
    log_warn("New generic inference job creation DB error: {}", inserted.error().debug());
    // A repeated token is the client's mistake and is reported as bad input. Other database errors
    // are passed on as they are.
    if (inserted.error().is_idempotency_duplicate()) return repeated();
    return fail(inserted.error());
  }
  // Skipped if begin_legacy_job has already spent the token, since inserting it again would make
  // the job look like a repeat of itself.
  if (!kind.spends_idempotency_token_first &&
      !mysql_queries::insert_idempotency_token(transaction, row.uuid_idempotency_token))
    return repeated();
  return std::move(inserted->token);
}

// Returns the token of the stored job, with which the client can refer to it.
Result<EnqueueLegacyJobSuccessResponse, CommonWebError> enqueue_legacy_job(
    const Call& call, const LegacyJob& job, std::optional<mysql_queries::PolymorphicInferenceArgs> arguments) {
  // Works on a copy because the job is const and the arguments still have to be added.
  auto row = job.row;
  // The wrapper with the category is created even if there are no arguments. The FBX conversion
  // passes none, and its row still records FormatConversion.
  row.maybe_inference_args.emplace(job.kind.category_of_arguments).args = std::move(arguments);
  // Logged before the row is written, so the announcement doesn't prove that the job was stored.
  if (!job.kind.announcement.empty()) log_info("{}", job.kind.announcement);
  auto token = TRY(call.server.mysql.transaction(
      [&](mysql::Transaction& transaction) { return write_job(transaction, job.kind, row); }));
  return EnqueueLegacyJobSuccessResponse{.inference_job_token = std::move(token)};
}
