/*
 * Records that one user asks to act as another, with an expiry time.
 */
#include "schema/database/mysql_queries/queries/user_impersonation_requests/user_impersonation_requests.h"
#include "schema/database/mysql_queries/stored_credential.h"

namespace mysql_queries {

// Works in the caller's transaction, so the row lasts only if the caller commits.
Result<void, DatabaseError> insert_user_impersonation_request(mysql::Transaction& transaction,
                                                              const NewUserImpersonationRequest& request) {
  // The secret passes through stored_credential before it is bound. The generated request token
  // isn't returned to the caller.
  TRY(Transactor(transaction)
          .execute(R"(
      INSERT INTO user_impersonation_requests
      SET
        token = ?,
        impersonated_user_token = ?,
        impersonator_user_token = ?,
        user_impersonation_token = ?,
        ip_address_creation = ?,
        expires_at = ?)",
                   UserImpersonationRequestToken::generate(), request.impersonated_user_token,
                   request.impersonator_user_token, stored_credential(request.secret), request.ip_address,
                   request.expires_at));
  return {};
}

}  // namespace mysql_queries
