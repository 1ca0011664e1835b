// Personal tokens of the older voice site. They don't give access to anything: programs authenticate themselves with
// API keys.
#include "lib/deprecated/http_server_common/request.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/api_tokens/api_tokens.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::AvailableApiToken, mysql_queries::log_failure;
using enum LogLevel;

namespace {

// Accepts banned users at first, so that their attempt can be logged with the action before it is
// refused. The action appears only in the log.
Result<UserToken, CommonWebError> require_token_holder(const Call& call, std::string_view action) {
  auto user = TRY(require_user_session_even_if_banned(call));
  if (!user.is_banned) return user.user_token;
  log_warn("banned users cannot {} API tokens", action);
  return fail(CommonWebError::NotAuthorized);
}

// Returns the caller, if they own the token and it wasn't deleted.
Result<UserToken, CommonWebError> require_owner(const Call& call, const std::string& api_token) {
  // Ownership is checked by searching the caller's own list. A token of someone else is therefore
  // answered like one that doesn't exist, with NotFound. A failed query returns earlier with its
  // own error.
  auto user = TRY(require_token_holder(call, "edit"));
  auto tokens = TRY(log_failure(Warn, "Error querying tokens",
                                mysql_queries::list_available_api_tokens_for_user(call.server.mysql, user)));
  if (std::ranges::find(tokens, api_token, &AvailableApiToken::api_token) != tokens.end()) return user;
  log_warn("Invalid API Token");
  return fail(CommonWebError::NotFound);
}

struct CreateApiTokenRequest {
  std::string idempotency_token;
};

struct CreateApiTokenResponse {
  bool success = true;
  ApiTokenExternal api_token;
};

Result<CreateApiTokenResponse, CommonWebError> create_api_token(Call& call, CreateApiTokenRequest request) {
  auto user = TRY(require_token_holder(call, "create"));
  // Both tokens are generated here, but only the external one is put into the response.
  mysql_queries::NewApiToken token{.internal_token = ApiTokenInternal::generate(),
                                   .api_token = ApiTokenExternal::generate(),
                                   .user_token = std::move(user),
                                   .uuid_idempotency_token = std::move(request.idempotency_token),
                                   .ip_address = get_request_ip(call.request)};
  TRY(log_failure(Warn, "API token creation errror", create_api_token_for_user(call.server.mysql, token)));
  // The external token may be moved out only now, because the query above still reads it.
  return CreateApiTokenResponse{.api_token = std::move(token.api_token)};
}

// list_api_tokens fills this by position. If the two dates changed places here, the code would
// still compile but swap their values.
struct ApiToken {
  std::string api_token;
  std::optional<std::string> maybe_short_description;
  DateTime created_at, updated_at;
};

struct ListApiTokensResponse {
  bool success = true;
  std::vector<ApiToken> api_tokens;
};

// A user without tokens gets a success with an empty list. Banned users can't list their tokens
// either.
Result<ListApiTokensResponse, CommonWebError> list_api_tokens(Call& call) {
  auto user = TRY(require_token_holder(call, "use"));
  auto rows = TRY(log_failure(Warn, "API token query error",
                              mysql_queries::list_available_api_tokens_for_user(call.server.mysql, user)));
  ListApiTokensResponse response;
  for (const auto& row : rows)
    response.api_tokens.push_back({row.api_token, row.maybe_short_description, row.created_at, row.updated_at});
  return response;
}

struct EditApiTokenRequest {
  std::string api_token;
  std::optional<std::string> maybe_short_description;
};

// The ownership check comes first, so the update runs only for a token found in the caller's list.
// A missing description is handed to the query as nullopt, not rejected.
Result<SimpleGenericJsonSuccess, CommonWebError> edit_api_token(Call& call, EditApiTokenRequest request) {
  auto user = TRY(require_owner(call, request.api_token));
  TRY(log_failure(Warn, "Error with query",
                  mysql_queries::edit_api_token(call.server.mysql, user, request.api_token,
                                                request.maybe_short_description, get_request_ip(call.request))));
  return SimpleGenericJsonSuccess{};
}

// Takes the token from the path, not from a body. Deleting the same token again gives NotFound,
// because require_owner no longer finds it among the available ones.
Result<SimpleGenericJsonSuccess, CommonWebError> delete_api_token(Call& call, PathValue<std::string> api_token) {
  auto user = TRY(require_owner(call, api_token));
  TRY(log_failure(Warn, "Error with query",
                  mysql_queries::delete_api_token(call.server.mysql, user, *api_token, get_request_ip(call.request))));
  return SimpleGenericJsonSuccess{};
}

}  // namespace

http::Response create_api_token_handler(Call& call) { return answer(call, create_api_token); }
http::Response list_api_tokens_handler(Call& call) { return answer(call, list_api_tokens); }
http::Response edit_api_token_handler(Call& call) { return answer(call, edit_api_token); }
http::Response delete_api_token_handler(Call& call) { return answer(call, delete_api_token); }
