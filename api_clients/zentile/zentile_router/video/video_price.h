#pragma once
// Our prices for videos. They are set independently, so don't derive them from a provider's prices.
#include "api_clients/zentile/zentile_router/builders.h"

namespace zentile_router {

// An amount with eight decimals.
struct Cents {
  static constexpr uint64_t unit = 100'000'000;
  uint64_t units;
  constexpr Cents(double cents = 0) : units(static_cast<uint64_t>(cents * unit + 0.5)) {}
};

// Prices per second at 480p, 720p, 1080p and 4K. A missing price is the same as the one before it.
struct Rates {
  Cents p480, p720 = p480, p1080 = p720, p4k = p1080;
};

struct VideoPrice {
  Rates rates;
  std::optional<Rates> silent = {}, with_reference_videos = {};
  uint16_t usual_seconds = 5;
  CommonResolution usual_resolution = CommonResolution::SevenTwentyP, usual_resolution_from_frame = usual_resolution;
  bool bills_reference_seconds = false;
  Cents start_frame = {}, reference_image = {};
  size_t free_reference_images = 0;
  // Rounds to the nearest cent instead of up. With reference videos, the price is always rounded up.
  bool rounds_to_nearest = false;
  // Fixed prices in cents for five seconds at 720p, with sound and silent. They replace the calculated price. 0 if
  // there is none.
  std::array<uint64_t, 2> five_seconds_720p = {};
  uint64_t percent = 100;  // applied to the price in whole cents
};

// Returns the price of a request. Its resolution, length and number of videos must be those that will be generated.
uint64_t cost_in_cents(const VideoPrice& price, const GenerateVideoRequestBuilder& made);

}  // namespace zentile_router
