#include "lib/passwords/bcrypt.h"

#include <crypt.h>
#include <openssl/crypto.h>

#include "lib/random/random.h"
#include "lib/runtime/client.h"

static constexpr unsigned long cost = 12;

// A hash consists of "$2b$12$" or similar, 22 characters of salt, and 31 characters of the hash itself.
static bool is_bcrypt(std::string_view hash) {
  return hash.size() == 60 && hash.starts_with("$2") && std::string_view("abxy").contains(hash[2]) && hash[3] == '$' &&
         hash[6] == '$';
}

static Result<std::string> crypt(const std::string& password, const std::string& setting) {
  constexpr size_t most_bytes = 72;  // the algorithm ignores the rest, and crypt_r rejects texts that are much longer
  return runtime::offload_unless_disconnected(runtime::Effort::Password, [&]() -> Result<std::string> {
    auto room = std::make_unique<crypt_data>();  // 32 KB: too much for a task's stack
    const char* hash = crypt_r(password.substr(0, most_bytes).c_str(), setting.c_str(), room.get());
    std::string text = hash && is_bcrypt(hash) ? hash : "";
    OPENSSL_cleanse(room.get(), sizeof(crypt_data));
    if (text.empty()) return fail("the password could not be hashed");
    return text;
  });
}

// bcrypt stops at the first NUL, so all passwords with the same beginning would be accepted.
static bool holds_nul(const std::string& password) { return password.contains('\0'); }

Result<std::string, PasswordHashError> bcrypt_hash_password(const std::string& password) {
  if (holds_nul(password)) return fail(PasswordHashError{"the password contains a NUL character"});
  std::array<unsigned char, 16> salt;
  fill_random(salt);
  char setting[CRYPT_GENSALT_OUTPUT_SIZE];
  if (!crypt_gensalt_rn("$2b$", cost, reinterpret_cast<char*>(salt.data()), salt.size(), setting, sizeof setting))
    return fail(PasswordHashError{"no salt could be generated"});
  auto hash = crypt(password, setting);
  if (!hash) return fail(PasswordHashError{hash.error().message()});
  return *std::move(hash);
}

Result<bool, PasswordConfirmError> bcrypt_confirm_password(const std::string& password, const std::string& hash) {
  if (hash.empty())
    return fail(PasswordConfirmError{PasswordConfirmError::HashNotProvided, "no password hash is stored"});
  if (hash.substr(0, hash.find_last_not_of('\0') + 1) == "*")
    return fail(PasswordConfirmError{PasswordConfirmError::HashIsSentinelValue, "the account has no password"});
  auto again = is_bcrypt(hash) ? crypt(password, hash) : fail("the stored text is not a bcrypt hash");
  if (!again) return fail(PasswordConfirmError{PasswordConfirmError::BcryptVerifyError, again.error().message()});
  return !holds_nul(password) && CRYPTO_memcmp(again->data(), hash.data(), hash.size()) == 0;
}
