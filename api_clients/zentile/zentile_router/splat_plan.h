#pragma once
// The older way to calculate the price of a world. It supports only the two Marble 0.1 models, at World Labs' own
// prices. New code uses build2() instead.
#include "api_clients/zentile/zentile_router/router.h"

struct SplatGenerationPlan {
  CommonSplatModel model;
  std::string idempotency_token;
  std::optional<std::string> prompt;
  std::optional<MediaFileToken> image_media_token;

  GenerationCostEstimate estimate_costs() const;
};

struct GenerateSplatRequest {
  CommonSplatModel model;
  RouterProvider provider = RouterProvider::Zentile;
  std::optional<std::string> prompt;
  std::optional<MediaListRef> reference_images;  // only the first one is used
  std::optional<std::string> idempotency_token;

  RouterResult<SplatGenerationPlan> build() const;
};
