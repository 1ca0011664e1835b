// Endpoints with which users change their name, email address and password. Each one validates the input before it
// checks the session.
#include "lib/deprecated/http_server_common/request.h"
#include "lib/input_checks/input_checks.h"
#include "lib/log/log.h"
#include "lib/passwords/bcrypt.h"
#include "lib/text/slurs.h"
#include "lib/text/text.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/users/user/users.h"
#include "schema/database/mysql_queries/queries/users/user_email_changes/user_email_changes.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/http_server/validations/accounts.h"
#include "service/web/lumora_web/http_server/web_utils/logged_transaction.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::log_failure;
using enum LogLevel;

namespace {

// Removes the session from the cache, which would otherwise return the old values for another minute.
SimpleGenericJsonSuccess changed(const Call& call) {
  // Callers come here only once the database has accepted the change. If the entry were deleted
  // earlier, a parallel request could put the old values back into the cache.
  call.server.session_checker.try_delete_session_cache(call.request);
  return {};
}

struct ChangePasswordRequest {
  std::string password, password_confirmation;
};

Result<SimpleGenericJsonSuccess, CommonWebError> change_password(Call& call, ChangePasswordRequest request) {
  std::string password(trim(request.password));
  TRY(validate_passwords(password, trim(request.password_confirmation)));
  auto user = TRY(require_user_session_extended(call));
  // Bcrypt is slow by design, so the hash is made before the transaction begins. Inside, it would
  // lengthen the time for which the transaction and its lock stay open.
  auto password_hash = bcrypt_hash_password(password);
  if (!password_hash) {
    log_warn("Bcrypt error: {}", password_hash.error().display());
    return fail(CommonWebError(password_hash.error()));
  }
  TRY(logged_transaction(call.server.mysql, [&](mysql::Transaction& transaction) -> Result<void, CommonWebError> {
    // If the lock can't be had, TRY leaves the lambda before the update is attempted.
    TRY(lock_own_session(call, transaction, user.user_token));
    return log_failure(
        Warn, "Error updating password",
        mysql_queries::update_password(transaction, user.user_token, *password_hash, get_request_ip(call.request)));
  }));
  return changed(call);
}

struct EditEmailRequest {
  std::string email_address;
};

// Both writes go through the caller's transaction, so the new address and the row that records the
// change belong together. A change from A to B updates the user to B and then adds a row with A as
// the old and B as the new address.
Result<void, CommonWebError> store_email(const Call& call, mysql::Transaction& transaction, const UserToken& user,
                                         const std::string& address) {
  // Must come before the update, because `locked` also supplies the old address, which the update
  // overwrites and the history row needs.
  auto locked = TRY(lock_own_session(call, transaction, user));
  auto ip_address = get_request_ip(call.request);
  // No lookup precedes the update, since its answer could be outdated a moment later. The error of
  // the update itself tells whether the address is taken. That case is the user's to solve and
  // isn't logged, while other errors are.
  if (auto updated = mysql_queries::update_email(transaction, user, address, ip_address); !updated) {
    if (updated.error().is_already_in_use()) return fail(CommonWebError::bad_input("email address is already in use"));
    log_warn("Error updating email: {}", updated.error().display());
    return fail(CommonWebError(updated.error()));
  }
  // Saving the current address again counts as a success, but adds no row, as nothing has changed.
  if (address == locked.email_address) return {};
  return log_failure(Warn, "Failed to insert user_email_changes row",
                     mysql_queries::insert_user_email_change(transaction, {.user_token = user,
                                                                           .old_email = locked.email_address,
                                                                           .new_email = address,
                                                                           .ip_address = ip_address,
                                                                           .maybe_changed_by_user_token = user}));
}

Result<SimpleGenericJsonSuccess, CommonWebError> edit_email(Call& call, EditEmailRequest request) {
  // The format check, the update and the comparison with the old address all work on this cleaned
  // form, not on the raw input.
  auto address = clean_email_address(request.email_address);
  // A value means a fault here, the reverse of the `Result` that `validate_username` returns.
  if (auto fault = validate_email_address_format(address))
    return fail(CommonWebError::bad_input(fmt::format("bad email: {}", *fault)));
  auto user = TRY(require_user_session_extended(call));
  TRY(logged_transaction(call.server.mysql, [&](mysql::Transaction& transaction) {
    return store_email(call, transaction, user.user_token, address);
  }));
  return changed(call);
}

struct EditUsernameRequest {
  std::string display_name;
};

// The format is checked on the name as typed, the word lists on its lower-case form: for "Admin",
// they are searched for "admin". Stops at the first fault, so the user sees one message at a time.
Result<void, CommonWebError> check_new_name(std::string_view display_name, std::string_view username) {
  auto refuse = [](std::string message) { return fail(CommonWebError::bad_input(std::move(message))); };
  if (auto valid = validate_username(display_name); !valid) return refuse("bad username: " + valid.error().message);
  if (contains_slurs(username)) return refuse("username contains slurs");
  if (is_reserved_username(username)) return refuse("username is reserved");
  return {};
}

Result<SimpleGenericJsonSuccess, CommonWebError> edit_username(Call& call, EditUsernameRequest request) {
  auto display_name = trim(request.display_name);
  // An input of " Foo " gives the display name "Foo" and the username "foo". As the username is
  // what must be unique, "FOO" clashes with it too.
  auto username = to_lower(display_name);
  TRY(check_new_name(display_name, username));
  auto user = TRY(require_user_session_extended(call));
  auto updated = mysql_queries::update_username(call.server.mysql, user.user_token, username, display_name,
                                                get_request_ip(call.request));
  if (updated) return changed(call);
  // Uniqueness is left to the database, which also settles the case of two users asking for the
  // same name at once. Only a clash on this key is reported as a taken name. Other errors,
  // including duplicates on other keys, are logged and passed on.
  if (updated.error().duplicate_key() == "username") return fail(CommonWebError::bad_input("username is taken"));
  log_warn("Error updating username: {}", debug(updated.error()));
  return fail(CommonWebError(updated.error()));
}

}  // namespace

http::Response change_password_handler(Call& call) { return answer(call, change_password); }
http::Response edit_email_handler(Call& call) { return answer(call, edit_email); }
http::Response edit_username_handler(Call& call) { return answer(call, edit_username); }
