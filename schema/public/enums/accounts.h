/*
 * Defines enumerations for accounts, sessions and clients, each with a words_of() overload that
 * lists the texts of its values. The overload is chosen by the type of its argument, whose value
 * is ignored. Values and words are matched by position alone, so a new value and its word must be
 * inserted at the same place in both lists.
 */
#pragma once
// Accounts, sessions and kinds of clients.
#include "lib/reflect/words.h"

// The words of each enumeration are in the same order, and on the same lines, as its values.
// clang-format off
enum class Visibility : uint8_t { Public, Hidden, Private };
constexpr auto words_of(Visibility) { return words("public", "hidden", "private"); }
// Gives columns of this type a message of their own: the text x is reported as invalid value "x"
// for enum Visibility, while from_str() reports invalid value: "x".
inline std::string column_error(Visibility value, std::string_view text) { return invalid_value_for(value, text); }

// Stored in users.maybe_feature_flags, separated by commas and sorted in this order.
enum class UserFeatureFlag : uint8_t {
  // The place of a new flag here also decides its place in the stored text: a user with Studio and
  // ExploreMedia has "explore_media,studio".
  ExploreMedia, Studio, Upload3d, VideoStyleTransfer, SdWl, Hh, HhRl, Referrals, ApiKey,
  Minimax, MinimaxP, UseQt,
};
constexpr auto words_of(UserFeatureFlag) {
  return words(
      "explore_media", "studio", "upload_3d", "video_style_transfer", "sd_wl", "hh", "hh_rl", "referrals", "api_key",
      "minimax", "minimax_p", "use_qt");
}

enum class UserSignupSource : uint8_t {
  Zentile, ZentileApp, ZentileAiWeb, ZentileAiS, ZentileGetWeb, ZentileGetS, Murmela,
  Lumora,
};
// Matching by position means that ZentileAiS, the fourth value, gets the fourth word,
// "zentile_ai_s".
constexpr auto words_of(UserSignupSource) {
  return words(
      "zentile", "zentile_app", "zentile_ai_web", "zentile_ai_s", "zentile_get_web", "zentile_get_s", "murmela",
      "lumora");
}

enum class UserSignupMethod : uint8_t { EmailPassword, GoogleSignIn, StripeCheckout };
constexpr auto words_of(UserSignupMethod) { return words("email_password", "google_sign_in", "stripe_checkout"); }

enum class UserWebSessionCreationType : uint8_t { DirectLogin, DeviceApproval, Impersonation };
constexpr auto words_of(UserWebSessionCreationType) {
  return words("direct_login", "device_approval", "impersonation");
}

enum class UserLoginChallengeStatus : uint8_t { Pending, Approved, Redeemed, Failed };
constexpr auto words_of(UserLoginChallengeStatus) { return words("pending", "approved", "redeemed", "failed"); }

enum class UserLoginChallengeFailureType : uint8_t { UserDeclined, Expired };
constexpr auto words_of(UserLoginChallengeFailureType) { return words("user_declined", "expired"); }

// The kind of client that sent a request.
enum class PlatformType : uint8_t { Web, DesktopApp, ApiKey, Mcp, Curl, PythonRequests, Postman };
constexpr auto words_of(PlatformType) {
  return words("web", "desktop_app", "api_key", "mcp", "curl", "python_requests", "postman");
}

enum class BetaKeyProduct : uint8_t { Studio };
constexpr auto words_of(BetaKeyProduct) { return words("studio"); }

enum class EmailCategory : uint8_t { Welcome, PasswordReset };
constexpr auto words_of(EmailCategory) { return words("welcome", "password_reset"); }
