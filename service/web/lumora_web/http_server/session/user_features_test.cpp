/*
 * Enrols a user in a test database and compares the stored flags and studio column, then tries
 * explore access on hand-made records.
 */
#include "service/web/lumora_web/http_server/session/user_features.h"

#include <gtest/gtest.h>

#include "tests/testing/rows.h"

TEST(UserFeatures, EnrolmentKeepsOtherFeatures) {
  TestDatabase db;
  auto ann = make_user(db, {.columns = {{"maybe_feature_flags", "hh"}}});
  auto row = [&] {
    return must(Transactor(db).fetch_one<std::string>(
        "SELECT CONCAT_WS(' ', IFNULL(maybe_feature_flags, '-'), can_access_studio) FROM users"));
  };
  // The caller claims features that the row lacks, so an unchanged row proves that nothing was
  // written.
  must(enroll_in_studio(db.pool(), "10.0.0.1", ann,
                        UserSessionFeatureFlags::from_optional_str("studio,video_style_transfer")));
  EXPECT_EQ(row(), "hh 0");
  must(enroll_in_studio(db.pool(), "10.0.0.1", ann, UserSessionFeatureFlags::from_optional_str("studio")));
  EXPECT_EQ(row(), "studio,video_style_transfer,hh 1");

  EXPECT_FALSE(allowed_explore_media_access({}));
  // Flags count as whole entries, so a mere beginning of explore_media isn't enough.
  EXPECT_FALSE(allowed_explore_media_access(SessionUserRecord{.maybe_feature_flags = "explore"}));
  EXPECT_TRUE(allowed_explore_media_access(SessionUserRecord{.maybe_feature_flags = "hh, explore_media"}));
}
