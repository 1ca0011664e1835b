#include "schema/public/user_session_feature_flags.h"

#include "lib/text/text.h"

UserSessionFeatureFlags UserSessionFeatureFlags::from_optional_str(const std::optional<std::string>& stored) {
  UserSessionFeatureFlags result;
  std::string_view rest = stored ? *stored : std::string_view();
  while (!rest.empty()) {
    auto comma = std::min(rest.find(','), rest.size());
    if (auto flag = find_str<UserFeatureFlag>(trim(rest.substr(0, comma)))) result.flags.insert(*flag);
    rest.remove_prefix(std::min(comma + 1, rest.size()));
  }
  return result;
}

std::optional<std::string> UserSessionFeatureFlags::maybe_serialize_string() const {
  if (flags.empty()) return std::nullopt;
  return fmt::format("{}", fmt::join(flags, ","));
}

void UserSessionFeatureFlags::keep_flags(const UserSessionFeatureFlags& others) {
  std::erase_if(flags, [&](auto flag) { return !others.has_flag(flag); });
}

void UserSessionFeatureFlags::remove_flags(const UserSessionFeatureFlags& others) {
  std::erase_if(flags, [&](auto flag) { return others.has_flag(flag); });
}
