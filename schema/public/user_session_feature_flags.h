#pragma once
#include <set>

#include "schema/public/enums/accounts.h"

// The optional features of a user. They are stored in users.maybe_feature_flags, as words separated by commas.
struct UserSessionFeatureFlags {
  std::set<UserFeatureFlag> flags;

  // Ignores unknown words.
  static UserSessionFeatureFlags from_optional_str(const std::optional<std::string>& stored);
  std::optional<std::string> maybe_serialize_string() const;  // nullopt for an empty set

  bool has_flag(UserFeatureFlag flag) const { return flags.contains(flag); }
  bool can_use_quicktime() const { return has_flag(UserFeatureFlag::UseQt); }
  bool can_use_referrals_program() const { return has_flag(UserFeatureFlag::Referrals); }

  void keep_flags(const UserSessionFeatureFlags& others);
  void remove_flags(const UserSessionFeatureFlags& others);
};
