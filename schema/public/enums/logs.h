/*
 * Names what a log entry or feed event is about and what happened. The user and staff audit logs
 * each have a pair of enumerations, one for the action and one for the kind of entity, while the
 * debug log pairs a type with a level. As the values are tied to their words by position, both
 * lists have to change together.
 */
#pragma once
// Audit logs of users and staff, the debug log and the public event feed.
#include "lib/reflect/words.h"

// The words of each enumeration are in the same order, and on the same lines, as its values.
// clang-format off
enum class AuditLogEntityType : uint8_t { Comment, MediaFile, ModelWeight, User };
// "model_weight" is singular, whereas IdCategory in jobs.h has "model_weights", so the two don't
// match by word.
constexpr auto words_of(AuditLogEntityType) { return words("comment", "media_file", "model_weight", "user"); }

enum class AuditLogEntityAction : uint8_t {
  // Featured items have their own actions, so a search for Create or Delete doesn't find them.
  Create, Edit, EditFeatures, Delete, FeaturedItemCreate, FeaturedItemDelete,
};
constexpr auto words_of(AuditLogEntityAction) {
  return words(
      "create", "edit", "edit_features", "delete", "featured_item_create", "featured_item_delete");
}

enum class StaffAuditAction : uint8_t {
  ImpersonateUserRequest, ImpersonateUserRedeem, BanUser, UnbanUser, AddWalletBankedBalance,
  SendAlert, EditUserFeatureFlags, ChangeUserEmail,
};
constexpr auto words_of(StaffAuditAction) {
  return words(
      "impersonate_user_request", "impersonate_user_redeem", "ban_user", "unban_user", "add_wallet_banked_balance",
      "send_alert", "edit_user_feature_flags", "change_user_email");
}

enum class StaffAuditEntityType : uint8_t { User, Wallet };
constexpr auto words_of(StaffAuditEntityType) { return words("user", "wallet"); }

enum class DebugLogType : uint8_t {
  HttpRequest, BackendFailure, FalRequest, VezeroRequest, GrokApiRequest, FalWebhook,
  BeebleWebhook,
};
constexpr auto words_of(DebugLogType) {
  return words(
      "http_request", "backend_failure", "fal_request", "vezero_request", "grok_api_request", "fal_webhook",
      "beeble_webhook");
}

// The order isn't by severity: Debug is 3 and Error is 2, so a threshold can't be tested by
// comparing the numbers.
enum class DebugLogLevel : uint8_t { Info, Warn, Error, Debug, Trace };
constexpr auto words_of(DebugLogLevel) { return words("info", "warn", "error", "debug", "trace"); }
// The message doesn't say which enumeration rejected the text.
inline std::string from_str_error(DebugLogLevel, std::string_view text) {
  return fmt::format("Could not convert from string: {}", text);
}

// Where work has a Started event, its Completed event comes right after it. There is no event for
// work that failed.
enum class FirehoseEventType : uint8_t {
  UserSignUp, UserBadgeGranted, TtsModelUploadStarted, TtsModelUploadCompleted,
  TtsInferenceStarted, TtsInferenceCompleted, W2lTemplateUploadStarted, W2lTemplateUploadCompleted,
  W2lInferenceStarted, W2lInferenceCompleted, VcInferenceStarted, VcInferenceCompleted,
  LipsyncAnimationStarted, LipsyncAnimationCompleted, GenericDownloadStarted, GenericDownloadCompleted,
  MediaUploaded, DeviceMediaRecorded, CommentCreated, TwitterMention,
  TwitterRetweet, DiscordJoin, DiscordMessage, TwitchSubscribe, TwitchFollow,
};
constexpr auto words_of(FirehoseEventType) {
  return words(
      "user_sign_up", "user_badge_granted", "tts_model_upload_started", "tts_model_upload_completed",
      "tts_inference_started", "tts_inference_completed", "w2l_template_upload_started", "w2l_template_upload_completed",
      "w2l_inference_started", "w2l_inference_completed", "vc_inference_started", "vc_inference_completed",
      "lipsync_animation_started", "lipsync_animation_completed", "generic_download_started", "generic_download_completed",
      "media_uploaded", "device_media_recorded", "comment_created", "twitter_mention",
      "twitter_retweet", "discord_join", "discord_message", "twitch_subscribe", "twitch_follow");
}
