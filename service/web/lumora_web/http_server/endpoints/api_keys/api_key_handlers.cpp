// Endpoints with which users manage the API keys of their programs. They only accept sessions of the web site, so no
// key can manage keys.
#include "lib/deprecated/http_server_common/request.h"
#include "lib/text/text.h"
#include "lib/zentile_api_key/zentile_api_key.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/api_keys/api_keys.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/http_server/validations/texts.h"
#include "service/web/lumora_web/http_server/web_utils/limit_and_offset.h"
#include "service/web/lumora_web/http_server/web_utils/logged_transaction.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::ApiKeyRow, mysql_queries::log_failure;
using enum LogLevel;

namespace {

// Both limits count characters and not bytes: 255 times "ä" is a valid name although it takes 510
// bytes in UTF-8.
constexpr size_t longest_name = 255, longest_description = 512;

struct CreateApiKeyRequest {
  std::string name;
  std::optional<std::string> maybe_description;
};

struct CreateApiKeySuccessResponse {
  bool success = true;
  // Identifies the key in the paths of the other endpoints. It does not authorize anything, unlike
  // api_key below.
  ApiKeyToken api_key_token;
  std::string api_key;  // never shown again
};

// Checks the texts, generates the key and its token, and inserts them in a transaction that also
// locks the caller's session. The client gets the key only after the transaction has succeeded.
Result<CreateApiKeySuccessResponse, CommonWebError> create_api_key(Call& call, CreateApiKeyRequest request) {
  auto user = TRY(require_user_session(call));
  // The name is trimmed before it is checked, so "  robot " is stored as "robot", a name of spaces
  // counts as empty, and outer spaces don't use up the limit.
  mysql_queries::NewApiKey key{.name = std::string(trim(request.name)),
                               .owner_user_token = user.user_token,
                               .ip_address = get_request_ip(call.request)};
  if (key.name.empty()) return fail(CommonWebError::bad_input("name is empty"));
  TRY(validate_length("name", key.name, longest_name));
  // A description of spaces is stored as an empty text, while one that was not sent stays null.
  if (request.maybe_description) key.maybe_description = trim(*request.maybe_description);
  TRY(validate_length("description", key.maybe_description.value_or(""), longest_description));

  key.api_key = generate_api_key();
  key.token = ApiKeyToken::generate();
  // The session is checked again under a lock in the same transaction as the insert. If that
  // fails, TRY leaves the function before anything is inserted.
  TRY(logged_transaction(call.server.mysql, [&](mysql::Transaction& transaction) -> Result<void, CommonWebError> {
    TRY(lock_own_session(call, transaction, user.user_token));
    return log_failure(Warn, "insert_api_key failed", insert_api_key(transaction, key));
  }));
  // The reply takes the key from memory, since later replies can only show its first characters.
  return CreateApiKeySuccessResponse{.api_key_token = key.token, .api_key = key.api_key};
}

struct ListApiKeysSuccessResponse {
  bool success = true;
  std::vector<ApiKeyRow> api_keys;
};

Result<ListApiKeysSuccessResponse, CommonWebError> list_api_keys(Call& call, Query<LimitAndOffset> part) {
  auto user = TRY(require_user_session(call));
  // page_size() settles the limit: 100 if the client gives none, and 1000 if it asks for more,
  // such as 5000. A missing offset starts at the newest key.
  auto keys = TRY(log_failure(Warn, "list_api_keys_for_user failed",
                              mysql_queries::list_api_keys_for_user(call.server.mysql, user.user_token,
                                                                    part->page_size(), part->offset.value_or(0))));
  return ListApiKeysSuccessResponse{.api_keys = std::move(keys)};
}

// Returns deleted keys, too. Fails with NotFound if the key belongs to another user.
Result<ApiKeyRow, CommonWebError> find_own_key(const Call& call, const SessionUserRecord& user,
                                               const ApiKeyToken& token) {
  // The query is given the user as well as the token, so a key of another user comes back empty,
  // just like an unknown token. Both end as the same 404, which does not reveal that the key
  // exists.
  auto key = TRY(log_failure(Warn, "get_api_key_by_token failed",
                             mysql_queries::get_api_key_by_token(call.server.mysql, user.user_token, token)));
  if (!key) return fail(CommonWebError(CommonWebError::NotFound));
  return *std::move(key);
}

struct GetApiKeySuccessResponse {
  bool success = true;
  ApiKeyRow api_key;
};

// Deleted keys can still be read here, and maybe_deleted_at tells them apart. Updating one fails
// instead.
Result<GetApiKeySuccessResponse, CommonWebError> get_api_key(Call& call, PathToken<ApiKeyToken> token) {
  auto user = TRY(require_user_session(call));
  auto key = TRY(find_own_key(call, user, token));
  return GetApiKeySuccessResponse{.api_key = std::move(key)};
}

struct UpdateApiKeyRequest {
  // Leaving this out clears the stored description; it does not mean "unchanged".
  std::optional<std::string> maybe_description;
};

// Unlike on creation, the description is not trimmed: " kept " is stored with its spaces, and they
// count towards the limit.
Result<SimpleGenericJsonSuccess, CommonWebError> update_api_key(Call& call, PathToken<ApiKeyToken> token,
                                                                UpdateApiKeyRequest request) {
  auto user = TRY(require_user_session(call));
  TRY(validate_length("description", request.maybe_description.value_or(""), longest_description));
  auto key = TRY(find_own_key(call, user, token));
  if (key.maybe_deleted_at) return fail(CommonWebError(CommonWebError::NotFound));
  // This query gets the token but not the user, so find_own_key must have confirmed the owner
  // before.
  TRY(log_failure(Warn, "update_api_key failed",
                  mysql_queries::update_api_key(call.server.mysql, token, request.maybe_description,
                                                get_request_ip(call.request))));
  return SimpleGenericJsonSuccess{};
}

Result<SimpleGenericJsonSuccess, CommonWebError> delete_api_key(Call& call, PathToken<ApiKeyToken> token) {
  auto user = TRY(require_user_session(call));
  auto key = TRY(find_own_key(call, user, token));
  // Deleting a key twice succeeds both times, and the second call leaves the row alone. As with
  // updates, only the lookup above ensures that the key belongs to the caller.
  if (!key.maybe_deleted_at)
    TRY(log_failure(Warn, "delete_api_key failed", mysql_queries::delete_api_key(call.server.mysql, token)));
  return SimpleGenericJsonSuccess{};
}

}  // namespace

http::Response create_api_key_handler(Call& call) { return answer(call, create_api_key); }
http::Response list_api_keys_handler(Call& call) { return answer(call, list_api_keys); }
http::Response get_api_key_handler(Call& call) { return answer(call, get_api_key); }
http::Response update_api_key_handler(Call& call) { return answer(call, update_api_key); }
http::Response delete_api_key_handler(Call& call) { return answer(call, delete_api_key); }
