// Returns the record that belongs to any token or username that staff enter.
#include "lib/text/text.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/generic_inference/job_status.h"
#include "schema/database/mysql_queries/queries/media_files/get_media_files.h"
#include "schema/database/mysql_queries/queries/model_weights/model_weights.h"
#include "schema/database/mysql_queries/queries/prompts/prompts.h"
#include "schema/database/mysql_queries/queries/users/user_profiles/user_profiles.h"
#include "service/web/lumora_web/http_server/endpoints/moderation/user_lookup.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/state/server_state.h"

namespace {

struct ModeratorTokenInfoResponse {
  bool success = true;
  std::optional<std::string> maybe_payload;  // JSON within a string, so that one response serves all kinds
};

template <class Record>
Result<std::optional<std::string>, DatabaseError> maybe_to_string(Result<std::optional<Record>, DatabaseError> found) {
  return TRY(std::move(found)).transform(json::write<Record>);
}

Result<std::optional<std::string>, DatabaseError> find_payload(Transactor db, const std::string& token) {
  using namespace mysql_queries;
  constexpr bool can_see_deleted = true;
  if (is_user_token(token)) return maybe_to_string(get_user_profile_by_token(db, UserToken(token)));
  if (token.starts_with(MediaFileToken::prefix()))
    return maybe_to_string(get_media_file(db, MediaFileToken(token), can_see_deleted));
  if (token.starts_with(ModelWeightToken::prefix()))
    return maybe_to_string(get_weight_by_token(db, ModelWeightToken(token), can_see_deleted));
  if (token.starts_with(InferenceJobToken::prefix()))
    return maybe_to_string(get_inference_job_status(db, InferenceJobToken(token)));
  if (token.starts_with(PromptToken::prefix())) return maybe_to_string(get_prompt(db, PromptToken(token)));
  return maybe_to_string(get_user_profile_by_username(db, to_lower(token)));
}

Result<ModeratorTokenInfoResponse, CommonWebError> moderator_get_token_info(Call& call, PathValue<std::string> token) {
  TRY(require_moderator(call));
  auto payload = TRY(mysql_queries::log_failure(LogLevel::Warn, "Error looking up a token",
                                                find_payload(call.server.mysql, std::string(trim(*token)))));
  return ModeratorTokenInfoResponse{.maybe_payload = std::move(payload)};
}

}  // namespace

http::Response moderator_get_token_info_handler(Call& call) { return answer(call, moderator_get_token_info); }
