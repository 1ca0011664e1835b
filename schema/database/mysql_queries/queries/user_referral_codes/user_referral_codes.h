#pragma once
// Codes with which users invite new ones. A code is taken while any row, even a deleted one, contains its lower-case
// form.
#include "schema/database/mysql_queries/errors.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

struct ReferralCodeLookupResult {
  UserReferralCodeToken token;
  UserToken owner_user_token;
  std::string code;
  std::string code_lowercase;
};
Result<std::optional<ReferralCodeLookupResult>, DatabaseError> lookup_referral_code_by_code(
    Transactor db, std::string_view code_lowercase);

struct ReferralCodeRow {
  UserReferralCodeToken token;
  std::string code;
  std::string code_lowercase;
  DateTime created_at;
  DateTime updated_at;
};
// Lists the codes that are not deleted, oldest first.
Result<std::vector<ReferralCodeRow>, DatabaseError> list_referral_codes_for_user(Transactor db, const UserToken& owner);

struct NewReferralCode {
  UserReferralCodeToken token;
  std::string code;
  std::string code_lowercase;
  UserToken owner_user_token;
};
// Returns a duplicate-key error if the code is taken.
Result<void, DatabaseInsertError> insert_referral_code(Transactor db, const NewReferralCode& code);

// Deletes the code and overwrites its lower-case form with the replacement, so that the code can be taken again.
// Returns the number of deleted codes.
Result<uint64_t, DatabaseError> delete_referral_code(Transactor db, const UserReferralCodeToken& code,
                                                     const UserToken& owner,
                                                     std::string_view replacement_code_lowercase);

}  // namespace mysql_queries
