/*
 * Tests the older price plan from request to price, and the wording of its three refusals.
 */
#include "api_clients/zentile/zentile_router/splat_plan.h"

#include <gtest/gtest.h>

using enum CommonSplatModel;

TEST(SplatPlan, UsesTheFirstImageAndSupportsOnlyTheOlderModels) {
  std::vector images{MediaFileToken("a"), MediaFileToken("b")};
  auto plan = GenerateSplatRequest{.model = Marble0p1Mini, .prompt = "p", .reference_images = images}.build().value();
  // The request has no idempotency token, so the 36 characters are those of a generated one. The
  // second image must leave no trace in the plan.
  EXPECT_EQ(std::tuple(plan.prompt, plan.image_media_token, plan.idempotency_token.size()),
            std::tuple("p", images[0], 36));
  EXPECT_EQ(plan.estimate_costs().cost_in_credits, 18);

  std::pair<GenerateSplatRequest, std::string_view> refusals[] = {
      {{Marble1p0},
       "Unsupported model: Splat generation for model `Marble1p0` is not supported by the legacy plan API; use "
       "GenerateSplatRequestBuilder::build2()"},
      {{Marble0p1Mini, RouterProvider::Fal},
       "Unsupported model: Splat generation for model `Marble0p1Mini` is not supported for provider Fal"},
      {{.model = Marble0p1Plus, .reference_images = std::vector<std::string>{"url"}},
       "Client error: ZenTile only supports media tokens"},
  };
  // The text is cut to the expected length first, so a message that goes on after it passes as
  // well.
  for (const auto& [request, refusal] : refusals)
    EXPECT_EQ(request.build().error().display().substr(0, refusal.size()), refusal);
}
