#pragma once
#include "schema/public/tokens/tokens.h"
#include "service/web/lumora_web/http_server/common_responses/cover_images.h"

// The public details of a user, which are shown next to what they created.
struct UserDetailsLight {
  UserToken user_token;
  std::string username, display_name, gravatar_hash;
  Placeholder default_avatar;

  static UserDetailsLight from_db_fields(UserToken token, std::string username, std::string display_name,
                                         std::string gravatar_hash) {
    auto avatar = default_avatar_from_username(username);
    return {std::move(token), std::move(username), std::move(display_name), std::move(gravatar_hash), avatar};
  }
  // Returns nullopt if one of the four values is missing: the user was deleted, or the creator was anonymous.
  static std::optional<UserDetailsLight> from_optional_db_fields(std::optional<UserToken> token,
                                                                 std::optional<std::string> username,
                                                                 std::optional<std::string> display_name,
                                                                 std::optional<std::string> gravatar_hash) {
    if (!token || !username || !display_name || !gravatar_hash) return std::nullopt;
    return from_db_fields(*std::move(token), *std::move(username), *std::move(display_name), *std::move(gravatar_hash));
  }
};
