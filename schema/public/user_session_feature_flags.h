#pragma once
#include <set>

#include "schema/public/enums/accounts.h"

// A user's optional features, kept in users.maybe_feature_flags as words joined by commas.
struct UserSessionFeatureFlags {
  std::set<UserFeatureFlag> flags;

  // Leaves out what names no flag.
  static UserSessionFeatureFlags from_optional_str(const std::optional<std::string>& stored);
  std::optional<std::string> maybe_serialize_string() const;  // none for an empty set

  bool has_flag(UserFeatureFlag flag) const { return flags.contains(flag); }
  bool can_use_quicktime() const { return has_flag(UserFeatureFlag::UseQt); }
  bool can_use_referrals_program() const { return has_flag(UserFeatureFlag::Referrals); }

  void keep_flags(const UserSessionFeatureFlags& others);
  void remove_flags(const UserSessionFeatureFlags& others);
};
