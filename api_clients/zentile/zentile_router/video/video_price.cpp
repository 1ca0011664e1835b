/*
 * Calculates what we charge for a video request. The rate per second is chosen by reference
 * videos, sound and resolution, then multiplied by length and number of videos, and image fees are
 * added. Sums stay in units of 1/100,000,000 cent until they are rounded to whole cents, and the
 * percentage comes last.
 */
#include "api_clients/zentile/zentile_router/video/video_price.h"

namespace zentile_router {

static Cents rate_at(const Rates& rates, CommonResolution resolution) {
  switch (resolution) {
    case CommonResolution::FourEightyP: return rates.p480;
    case CommonResolution::TenEightyP: return rates.p1080;
    case CommonResolution::FourK: return rates.p4k;
    // Every other resolution is billed like 720p.
    default: return rates.p720;
  }
}

// Videos of unknown length are billed as the longest.
static uint64_t billed_reference_seconds(std::optional<uint16_t> measured) {
  // A measured 2 seconds is billed as 4, and 45 as 30; a missing or zero measurement counts as 30.
  constexpr uint16_t least = 4, most = 30;
  return measured > 0 ? std::clamp(*measured, least, most) : most;
}

static uint64_t units_for_images(const VideoPrice& price, const GenerateVideoRequestBuilder& made) {
  size_t images = count_of(made.reference_images);
  // The min keeps the unsigned subtraction from wrapping: 3 images with 5 free ones leave 0 to
  // pay.
  size_t paid_images = images - std::min(images, price.free_reference_images);
  return paid_images * price.reference_image.units + (made.start_frame ? price.start_frame.units : 0);
}

uint64_t cost_in_cents(const VideoPrice& price, const GenerateVideoRequestBuilder& made) {
  bool is_silent = price.silent && made.generate_audio == false;
  bool has_references = price.with_reference_videos && count_of(made.reference_videos) > 0;
  // Rates for reference videos win over silent ones.
  const Rates& rates = has_references ? *price.with_reference_videos : is_silent ? *price.silent : price.rates;
  auto resolution =
      made.resolution.value_or(made.start_frame ? price.usual_resolution_from_frame : price.usual_resolution);
  uint64_t seconds = made.duration_seconds.value_or(price.usual_seconds);
  if (has_references && price.bills_reference_seconds)
    seconds += billed_reference_seconds(made.total_reference_video_input_seconds);

  uint64_t units =
      made.video_batch_count.value_or(1) * seconds * rate_at(rates, resolution).units + units_for_images(price, made);
  uint64_t cents =
      (units + (price.rounds_to_nearest && !has_references ? Cents::unit / 2 : Cents::unit - 1)) / Cents::unit;
  if (price.five_seconds_720p[is_silent] && seconds == 5 && resolution == CommonResolution::SevenTwentyP)
    cents = price.five_seconds_720p[is_silent];
  // Rounds up a second time: 101 cents at 115 percent become 117.
  return (cents * price.percent + 99) / 100;
}

}  // namespace zentile_router
