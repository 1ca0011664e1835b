#pragma once
// API keys of users. Revoked keys keep their rows. Only a digest and the first 20 characters of a key are stored.
#include "schema/database/mysql_queries/errors.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

struct NewApiKey {
  ApiKeyToken token;
  std::string api_key;  // the key's whole text
  std::string name;
  std::optional<std::string> maybe_description;
  UserToken owner_user_token;
  std::string ip_address;
};
Result<void, DatabaseError> insert_api_key(Transactor db, const NewApiKey& key);

// An API key as its owner sees it.
struct ApiKeyRow {
  ApiKeyToken token;
  std::string api_key_prefix;  // the first 20 characters of the key
  std::string name;
  std::optional<std::string> maybe_description;
  UserToken owner_user_token;
  std::string ip_address_creation;
  std::string ip_address_update;
  DateTime created_at;
  DateTime updated_at;
  std::optional<DateTime> maybe_deleted_at;
  static constexpr reflect::Spelling spellings[] = {{"api_key_prefix", "truncated_api_key"}};
};
// Both functions return revoked keys, too. The list begins with the newest key.
Result<std::optional<ApiKeyRow>, DatabaseError> get_api_key_by_token(Transactor db, const UserToken& owner,
                                                                     const ApiKeyToken& token);
Result<std::vector<ApiKeyRow>, DatabaseError> list_api_keys_for_user(Transactor db, const UserToken& owner,
                                                                     uint32_t limit, uint32_t offset);

// Both functions do nothing if the key is revoked.
Result<void, DatabaseError> update_api_key(Transactor db, const ApiKeyToken& token,
                                           const std::optional<std::string>& maybe_description,
                                           std::string_view ip_address);
Result<void, DatabaseError> delete_api_key(Transactor db, const ApiKeyToken& token);

}  // namespace mysql_queries
