/*
 * Settles a video plan's options against what its model offers, and turns providers' words back
 * into our own values. Each pick function has the signature of a check, so a model's row can list
 * it; it reads the wish from plan.wanted and writes the choice into the plan. Since they go
 * through plan.offer(), the same functions serve extensions of a reference video.
 */
#include "api_clients/zentile/zentile_router/video/video_model.h"

namespace zentile_router {

RouterResult<void> pick::aspect_ratio(VideoPlan& plan) {
  const auto& offer = plan.offer();
  const auto* ratios = plan.wanted.start_frame && offer.ratios_from_frame ? offer.ratios_from_frame : offer.ratios;
  plan.aspect_ratio = TRY(ratios->pick(plan.wanted.aspect_ratio, plan.strategy(), "aspect_ratio"));
  return {};
}

RouterResult<void> pick::resolution(VideoPlan& plan) {
  // Resolutions may be null in an offer, so only list this check for models whose offers have
  // them, the extension included.
  plan.resolution = TRY(plan.offer().resolutions->pick(plan.wanted.resolution, plan.strategy(), "resolution"));
  return {};
}

RouterResult<void> pick::seconds(VideoPlan& plan) {
  // Picks a length first, so that a strict builder is refused only if its exact wish can't be met.
  TRY(seconds_leniently(plan));
  auto asked = plan.wanted.duration_seconds;
  if (asked && plan.seconds != asked && is_strict(plan.wanted))
    return unsupported("duration_seconds", fmt::to_string(*asked));
  return {};
}

RouterResult<void> pick::seconds_leniently(VideoPlan& plan) {
  const Seconds offered = plan.seconds_from_media().value_or(plan.offer().seconds);
  plan.seconds = offered.made_for(plan.wanted.duration_seconds, plan.strategy());
  return {};
}

RouterResult<void> pick::videos(VideoPlan& plan) {
  plan.videos =
      TRY(pick_count(plan.wanted.video_batch_count, plan.offer().most_videos, plan.strategy(), "video_batch_count"));
  return {};
}

std::optional<CommonAspectRatio> aspect_ratio_named(Word word) {
  using enum CommonAspectRatio;
  // Searches backwards: the first of the six ratios that would be sent as this word is the answer.
  for (auto ratio :
       {Square, WideFourByThree, TallThreeByFour, WideSixteenByNine, TallNineBySixteen, WideTwentyOneByNine})
    if (word == nearest_of_six.word_for(ratio, {})) return ratio;
  return std::nullopt;
}

std::optional<CommonResolution> resolution_named(Word word) {
  using enum CommonResolution;
  // Sizes between ours share a value: 540p is reported as 480p, 768P as 720p and 2K as 1080p.
  if (word == "480p" || word == "540p") return FourEightyP;
  if (word == "720p" || word == "768P") return SevenTwentyP;
  if (word == "1080p" || word == "2K") return TenEightyP;
  if (word == "4k") return FourK;
  return std::nullopt;
}

}  // namespace zentile_router
