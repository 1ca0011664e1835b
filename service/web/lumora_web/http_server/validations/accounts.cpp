/*
 * Checks the names and passwords that users choose for their accounts. Problems of form come back
 * as a message for the user, while the test for reserved names just answers yes or no. Neither
 * name check calls the other, so a caller that accepts a new name needs both.
 */
#include "service/web/lumora_web/http_server/validations/accounts.h"

#include <re2/re2.h>

#include "lib/files/list_file.h"
#include "lib/text/text.h"

// Names that are reserved as a whole.
static constexpr std::string_view reserved_usernames =
#include "service/web/lumora_web/http_server/validations/reserved_usernames.inc"
    ;

// Texts that no name may contain, not even with hyphens or underscores in between.
static constexpr std::string_view reserved_substrings[] = {"admin",   "employee", "moderator", "zentile",
                                                           "murmela", "lumora",   "sonbrix"};

// Tokens begin with these prefixes, and a name must not look like a token.
static constexpr std::string_view token_prefixes[] = {"user_",    "wallet_",  "cus_",  "m_",   "media_", "folder_",
                                                      "session_", "comment_", "jinf_", "job_", "audit_", "character_"};

Result<void, InvalidInput> validate_username(std::string_view username) {
  static const RE2 username_regex("[A-Za-z0-9_\\-]{3,16}");
  if (username.size() <= 2) return fail(InvalidInput{"username is too short"});
  if (username.size() > 16) return fail(InvalidInput{"username is too long"});
  // The sizes were checked first to give a more precise message, so what fails here is a wrong
  // character. The whole name must match, which also rules out a line break at the end.
  if (!RE2::FullMatch({username.data(), username.size()}, username_regex))
    return fail(InvalidInput{"invalid username characters"});
  // The prefixes are in lower case, so "M_ary" is caught as "m_ary". "mx_ary" passes, because it
  // doesn't begin with "m_".
  auto lower_case = to_ascii_lower(username);
  for (auto prefix : token_prefixes)
    if (lower_case.starts_with(prefix))
      return fail(InvalidInput{fmt::format("Username can't start with '{}'.", prefix)});
  return {};
}

bool is_reserved_username(std::string_view username) {
  // Built once, on the first call. The set holds views, so the entries must point into the static
  // text above and not into `names`, which is gone when the lambda returns.
  static const auto reserved = [] {
    auto names = list_entries(reserved_usernames);
    return std::set<std::string_view>(names.begin(), names.end());
  }();
  auto name = to_lower(username);
  if (reserved.contains(name)) return true;
  // Whole names are compared with their separators, so "min-nan" is reserved and "minnan" isn't.
  // For the substrings they are dropped: "xx_a-d_min_xx" becomes "xxadminxx", which contains
  // "admin".
  auto stripped = name;
  std::erase_if(stripped, [](char c) { return c == '_' || c == '-'; });
  return std::ranges::any_of(reserved_substrings,
                             [&](auto text) { return name.contains(text) || stripped.contains(text); });
}

Result<void, InvalidInput> validate_passwords(std::string_view password, std::string_view confirmation) {
  // Six bytes are enough. Two short passwords that differ are reported as too short.
  if (password.size() <= 5) return fail(InvalidInput{"password is too short"});
  if (password != confirmation) return fail(InvalidInput{"passwords do not match"});
  return {};
}
