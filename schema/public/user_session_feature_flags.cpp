/*
 * Converts feature flags between comma-separated text and a set, and narrows one set by another.
 * Reading drops unknown words, so text that is read and written back loses them.
 */
#include "schema/public/user_session_feature_flags.h"

#include "lib/text/text.h"

UserSessionFeatureFlags UserSessionFeatureFlags::from_optional_str(const std::optional<std::string>& stored) {
  UserSessionFeatureFlags result;
  if (!stored) return result;
  for (auto word : comma_separated(*stored))
    if (auto flag = find_str<UserFeatureFlag>(word)) result.flags.insert(*flag);
  return result;
}

std::optional<std::string> UserSessionFeatureFlags::maybe_serialize_string() const {
  if (flags.empty()) return std::nullopt;
  // The set iterates in the order of the enumeration's values, so equal sets give equal text.
  return fmt::format("{}", fmt::join(flags, ","));
}

// Leaves the intersection, so a flag found only in others isn't added.
void UserSessionFeatureFlags::keep_flags(const UserSessionFeatureFlags& others) {
  std::erase_if(flags, [&](auto flag) { return !others.has_flag(flag); });
}

void UserSessionFeatureFlags::remove_flags(const UserSessionFeatureFlags& others) {
  std::erase_if(flags, [&](auto flag) { return others.has_flag(flag); });
}
