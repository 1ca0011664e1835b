#include "schema/zentile_api_defs/omni_gen/models.h"

#include "service/web/lumora_web/testing/two_users_test.h"
#include "tests/testing/support.h"

namespace {

using testing::HasSubstr;
using testing::Not;

class OfferedModels : public TwoUsersTest {
 protected:
  std::string list(std::string kind, const http::Headers& who = {}) {
    return ask("GET", "omni_gen/models/" + kind, who);
  }
  http::Headers with_features(std::string features) {
    return server.signed_in(make_user(server.db, {.columns = {{"maybe_feature_flags", features}}}));
  }
  // Returns the number of entries, and the number of models that the provider lists.
  template <class Details>
  std::pair<int, int> counts(const std::string& list) {
    auto offer = must(json::read<OmniGenModelsResponse<Details>>(list));
    return {offer.models.size(), offer.providers.at(0).models.size()};
  }
};

TEST_F(OfferedModels, AreListedWithoutALogin) {
  EXPECT_EQ(counts<OmniGenVideoModelDetails>(list("video")), std::pair(42, 25));
  EXPECT_EQ(counts<OmniGenImageModelDetails>(list("image")), std::pair(20, 16));
  EXPECT_EQ(counts<OmniGenAudioModelDetails>(list("audio")), std::pair(5, 5));
  EXPECT_EQ(counts<OmniGenMeshModelDetails>(list("mesh")), std::pair(11, 11));
  EXPECT_THAT(list("splat"), testing::EndsWith(one_line(R"(
      {"model":"triposplat","model_creator":"tripo","full_name":"TripoSplat",
      "extra_info":"Reconstructs a 3D Gaussian splat from a single image","extra_info_short":"Image to splat",
      "image_references_supported":true,"image_references_max":1}],
      "providers":[{"provider":"zentile","models":[{"model":"marble_1p0"},{"model":"marble_1p0_draft"},
      {"model":"marble_1p1"},{"model":"marble_1p1_plus"},{"model":"triposplat"}]}]})")));
}

TEST_F(OfferedModels, InheritTheDetailsOfTheirFamilyUnlessTheyOverrideThem) {
  EXPECT_THAT(list("video"), HasSubstr(one_line(R"(
      "extra_info_short":"Seedance 2.5 preview; up to 30s videos","text_prompt_supported":true,
      "text_prompt_max_length":10000,"starting_keyframe_supported":false,"ending_keyframe_supported":false,
      "image_references_supported":true,"image_references_max":30,)")));
}

TEST_F(OfferedModels, ShowSomeVideoModelsAndFormatsOnlyToThoseWithTheFeature) {
  EXPECT_EQ(list("video", as_ann), list("video"));
  EXPECT_THAT(list("video"), testing::AllOf(Not(HasSubstr("minimax_h3_")), Not(HasSubstr("output_format"))));
  EXPECT_THAT(list("video", with_features("use_qt,unknown")),
              testing::AllOf(Not(HasSubstr("minimax_h3_")), HasSubstr(R"("output_format_options":["mp4","mov"])")));
  for (auto feature : {"minimax", "minimax_p"}) {
    auto videos = list("video", with_features(feature));
    EXPECT_EQ(counts<OmniGenVideoModelDetails>(videos), std::pair(44, 27));
    EXPECT_THAT(videos, Not(HasSubstr("output_format")));
  }
  EXPECT_EQ(list("video", {{"Cookie", "session=forged"}}), "401");
}

TEST_F(OfferedModels, AreTheSameForEveryProvider) {
  EXPECT_EQ(list("video?provider=zentile&other=1"), list("video"));
  EXPECT_EQ(list("image?provider=all"), list("image"));
  EXPECT_EQ(list("image?provider=FAL"), "400");
  EXPECT_EQ(list("mesh?provider=FAL"), list("mesh"));
}

}  // namespace
