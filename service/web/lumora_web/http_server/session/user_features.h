#pragma once
#include "service/web/lumora_web/http_server/session/session_checker.h"
#include "service/web/lumora_web/state/static_feature_flags.h"

bool allowed_explore_media_access(const std::optional<SessionUserRecord>& user);
// Everybody, unless operators keep the studio to those who were let in.
bool allowed_studio_access(const StaticFeatureFlags& flags, const std::optional<SessionUserRecord>& user);
// The same for style transfers and other workflows.
bool allowed_video_style_transfer_access(const StaticFeatureFlags& flags,
                                         const std::optional<UserSessionExtended>& user);

// Opens the studio to the user. Cached sessions show it late.
Result<void> enroll_in_studio(mysql::Transaction& transaction, std::string_view ip_address, const UserToken& user);
// Nothing happens to a user who is known to have these features already.
Result<void> enroll_in_studio(const mysql::Pool& mysql, std::string_view ip_address, const UserToken& user,
                              const UserSessionFeatureFlags& known_features = {});
