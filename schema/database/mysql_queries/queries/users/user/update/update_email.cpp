#include "lib/hashing/hashing.h"
#include "lib/input_checks/input_checks.h"
#include "lib/text/text.h"
#include "schema/database/mysql_queries/queries/users/user/update/update_user.h"
#include "schema/database/mysql_queries/queries/users/user/users.h"

namespace mysql_queries {

UpdateEmailError::UpdateEmailError(DatabaseError error) : reason(std::move(error)) {
  if (std::get<DatabaseError>(reason).duplicate_key() == "email_address") reason = EmailAlreadyInUse{};
}

std::string UpdateEmailError::display() const {
  return is_already_in_use() ? "email address is already in use" : std::get<DatabaseError>(reason).display();
}

// If the new address is the same as the old one, it stays confirmed. This is checked before the address is set, because
// MySQL evaluates assignments from left to right. The new password version invalidates reset codes that were sent to
// the old address. Otherwise, redeeming one would confirm the new address.
static constexpr std::string_view new_address = R"(
        email_confirmed = email_confirmed AND email_address = ?,
        email_confirmed_by_google = email_confirmed_by_google AND email_address = ?,
        email_address = ?,
        email_gravatar_hash = ?,
        email_is_synthetic = FALSE,
        password_version = password_version + 1)";

Result<void, UpdateEmailError> update_email(Transactor db, const UserToken& user, std::string_view email_address,
                                            std::string_view ip_address) {
  TRY(update_user(db, user, fmt::format("{}, ip_address_last_update = ?", new_address), email_address, email_address,
                  email_address, email_to_gravatar_hash(email_address), ip_address));
  return {};
}

// Placeholder addresses never contain these. They catch a real address that is marked as a placeholder by mistake.
static constexpr std::string_view public_providers[] = {
    "gmail", "apple", "comcast", "earthlink", "hotmail", "icloud",   "outlook", "proton", "rocketmail", "sbcglobal",
    "yahoo", "ymail", "zoho",    "aol.com",   "att.net", "live.com", "mac.com", "me.com", "mail.ru"};

namespace {

struct StoredAddress {
  std::string email_address;
  bool email_is_synthetic;
};

}  // namespace

static bool is_placeholder(const StoredAddress& stored) {
  auto address = to_lower(stored.email_address);
  return stored.email_is_synthetic &&
         std::ranges::none_of(public_providers, [&](auto provider) { return address.contains(provider); });
}

Result<void> maybe_update_email_from_synthetic_value(const mysql::Pool& pool, const UserToken& user,
                                                     std::string_view email_address) {
  return pool.transaction([&](mysql::Transaction& transaction) -> Result<void> {
    auto stored = TRY(Transactor(transaction)
                          .fetch_optional<StoredAddress>(
                              "SELECT email_address, email_is_synthetic FROM users WHERE token = ? FOR UPDATE", user));
    if (!stored) return fail(fmt::format("User not found for token: {}", user));
    if (!is_placeholder(*stored)) return {};
    auto address = clean_email_address(email_address);
    if (contains_control_characters(address)) return fail("the address contains control characters");
    TRY(update_user(transaction, user, new_address, address, address, address, email_to_gravatar_hash(address)));
    return {};
  });
}

}  // namespace mysql_queries
