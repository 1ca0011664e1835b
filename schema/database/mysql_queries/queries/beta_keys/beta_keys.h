/*
 * Keys are created in batches, looked up by value, redeemed, listed and edited. Redeeming goes by
 * key_value, while edits go by the BetaKeyToken that the lookup and the list return. Names and
 * gravatar hashes come from joined users rows, so those of a referrer or redeemer can be missing
 * although the user token is set.
 */
#pragma once
// Invitation codes for the studio. Each can be redeemed by one user.
#include "schema/database/mysql_queries/errors.h"
#include "schema/public/enums/accounts.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

struct NewBetaKeys {
  UserToken creator_user_token;
  std::optional<UserToken> maybe_referrer_user_token;
  std::optional<std::string> maybe_notes;
  // Each value becomes one key. A value that is already stored makes the whole batch fail.
  std::vector<std::string> key_values;
};
// Inserts either all of the keys or none.
Result<void, DatabaseError> insert_batch_of_beta_keys(Transactor db, const NewBetaKeys& keys);

struct BetaKey {
  BetaKeyToken token;
  BetaKeyProduct product;
  std::string key_value;
  std::optional<UserToken> maybe_referrer_user_token;
  std::optional<std::string> maybe_referrer_username;
  std::optional<std::string> maybe_referrer_display_name;
  std::optional<std::string> maybe_referrer_gravatar_hash;
  // Empty until redeem_beta_key sets it together with maybe_redeemed_at.
  std::optional<UserToken> maybe_redeemer_user_token;
  std::optional<std::string> maybe_redeemer_username;
  std::optional<std::string> maybe_redeemer_display_name;
  std::optional<std::string> maybe_redeemer_gravatar_hash;
  DateTime created_at;
  std::optional<DateTime> maybe_redeemed_at;
};
// Finds redeemed keys too. An unknown value gives an empty optional, not an error.
Result<std::optional<BetaKey>, DatabaseError> get_beta_key_by_value(Transactor db, std::string_view key_value);

// Returns false if the key has already been redeemed or doesn't exist.
Result<bool, DatabaseError> redeem_beta_key(mysql::Transaction& transaction, std::string_view key_value,
                                            const UserToken& redeemer);

// An empty optional clears the notes. An unknown token is no error, here or in
// set_beta_key_is_distributed.
Result<void, DatabaseError> set_beta_key_notes(Transactor db, const BetaKeyToken& key,
                                               const std::optional<std::string>& maybe_notes);
Result<void, DatabaseError> set_beta_key_is_distributed(Transactor db, const BetaKeyToken& key, bool is_distributed);

struct BetaKeyListItem {
  UserToken creator_user_token;
  std::optional<UserToken> maybe_referrer_user_token;
  std::optional<UserToken> maybe_redeemer_user_token;
  BetaKeyToken token;
  BetaKeyProduct product;
  std::string key_value;
  // The creator's fields aren't optional, because the list leaves out keys whose creator has no
  // users row.
  std::string creator_username;
  std::string creator_display_name;
  std::string creator_gravatar_hash;
  std::optional<std::string> maybe_referrer_username;
  std::optional<std::string> maybe_referrer_display_name;
  std::optional<std::string> maybe_referrer_gravatar_hash;
  std::optional<std::string> maybe_redeemer_username;
  std::optional<std::string> maybe_redeemer_display_name;
  std::optional<std::string> maybe_redeemer_gravatar_hash;
  bool is_distributed;
  std::optional<std::string> maybe_notes;
  DateTime created_at;
  std::optional<DateTime> maybe_redeemed_at;
};
enum class BetaKeyListFilter : uint8_t { All, Redeemed, Unredeemed };
constexpr auto words_of(BetaKeyListFilter) { return words("all", "redeemed", "unredeemed"); }
struct BetaKeyListOptions {
  std::optional<UserToken> maybe_referrer_user_token;
  BetaKeyListFilter filter = BetaKeyListFilter::All;
  bool sort_ascending = false;
  uint64_t page_size;  // at least 1
  // Counts from 0. An index past the last key gives an empty page.
  uint64_t page_index = 0;
};
struct BetaKeyPage {
  std::vector<BetaKeyListItem> beta_keys;
  // A partial last page isn't counted: five keys at page size 2 give 2, although page_index 2
  // still holds the fifth key.
  int64_t total_page_count;  // the number of full pages
};
Result<BetaKeyPage> list_beta_keys(Transactor db, const BetaKeyListOptions& options);

}  // namespace mysql_queries
