#pragma once
// What the system charges for videos. These are its own prices, and not to be worked out from a provider's.
#include "api_clients/zentile/zentile_router/builders.h"

namespace zentile_router {

// To eight decimals.
struct Cents {
  static constexpr uint64_t unit = 100'000'000;
  uint64_t units;
  constexpr Cents(double cents = 0) : units(static_cast<uint64_t>(cents * unit + 0.5)) {}
};

// For a second at 480p, 720p, 1080p and 4K. Those that aren't given cost as much as the last that is.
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
  bool rounds_to_nearest = false;                  // unless there are reference videos; else up
  std::array<uint64_t, 2> five_seconds_720p = {};  // whole cents in place of all that; then the silent price
  uint64_t percent = 100;                          // of the whole cents
};

// Of a builder whose resolution, length and count are those that will be made.
uint64_t cost_in_cents(const VideoPrice& price, const GenerateVideoRequestBuilder& made);

}  // namespace zentile_router
