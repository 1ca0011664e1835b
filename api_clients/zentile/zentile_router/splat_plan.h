#pragma once
// The older way to price a world: the two Marble 0.1 models, at what World Labs takes. New code asks build2.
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
  std::optional<MediaListRef> reference_images;  // only the first counts
  std::optional<std::string> idempotency_token;

  RouterResult<SplatGenerationPlan> build() const;
};
