#pragma once
#include "service/web/lumora_web/http_server/session/session_checker.h"
#include "service/web/lumora_web/state/static_feature_flags.h"

bool allowed_explore_media_access(const std::optional<SessionUserRecord>& user);
// Returns true for everyone, unless operators restrict the studio to users who were enrolled in it.
bool allowed_studio_access(const StaticFeatureFlags& flags, const std::optional<SessionUserRecord>& user);
// Like allowed_studio_access(), for style transfers and other workflows.
bool allowed_video_style_transfer_access(const StaticFeatureFlags& flags,
                                         const std::optional<UserSessionExtended>& user);

// Gives the user access to the studio. Cached sessions don't have it until they expire.
Result<void> enroll_in_studio(mysql::Transaction& transaction, std::string_view ip_address, const UserToken& user);
// Does nothing if `known_features` contains these features already.
Result<void> enroll_in_studio(const mysql::Pool& mysql, std::string_view ip_address, const UserToken& user,
                              const UserSessionFeatureFlags& known_features = {});
