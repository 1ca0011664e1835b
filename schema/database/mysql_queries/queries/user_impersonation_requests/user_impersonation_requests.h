#pragma once
// One-time tickets with which staff sign in as a user. Pass each secret as plain text. The functions hash it, because
// the database stores only its digest.
#include "schema/database/mysql_queries/errors.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

struct NewUserImpersonationRequest {
  UserToken impersonated_user_token;
  UserToken impersonator_user_token;
  std::string secret;
  std::string ip_address;
  DateTime expires_at;
};
Result<void, DatabaseError> insert_user_impersonation_request(mysql::Transaction& transaction,
                                                              const NewUserImpersonationRequest& request);

struct UserImpersonationRequestRecord {
  UserImpersonationRequestToken token;
  UserToken impersonated_user_token;
  UserToken impersonator_user_token;
  std::string user_impersonation_token;  // the digest
  bool is_redeemed;
  DateTime expires_at;
};
// Returns nullopt if there is no such request. Also finds redeemed and expired requests, and those of former staff,
// which the caller has to reject.
Result<std::optional<UserImpersonationRequestRecord>, DatabaseError> lookup_user_impersonation_request(
    Transactor db, std::string_view presented_secret);
// Marks the request as redeemed. Returns false if it was redeemed before.
Result<bool, DatabaseError> redeem_user_impersonation_request(mysql::Transaction& transaction,
                                                              std::string_view presented_secret,
                                                              std::string_view ip_address);

struct UserImpersonationRequestResponse {
  UserToken impersonator_user_token;
  std::string impersonator_username;
  std::string impersonator_display_name;
  UserToken impersonated_user_token;
  std::string impersonated_username;
  std::string impersonated_display_name;
  bool is_redeemed;
  bool is_expired;
  DateTime expires_at;
  DateTime created_at;
  DateTime updated_at;
};
struct UserImpersonationRequestListItem {
  uint64_t id;
  UserImpersonationRequestResponse details;
};
// Lists the newest requests first. With a cursor, lists only requests whose id is smaller.
Result<std::vector<UserImpersonationRequestListItem>, DatabaseError> list_user_impersonation_requests(
    Transactor db, std::optional<uint64_t> maybe_cursor, int64_t page_size);
Result<std::vector<UserImpersonationRequestListItem>, DatabaseError> list_user_impersonation_requests_for_user(
    Transactor db, const UserToken& impersonated_user, std::optional<uint64_t> maybe_cursor, int64_t page_size);

}  // namespace mysql_queries
