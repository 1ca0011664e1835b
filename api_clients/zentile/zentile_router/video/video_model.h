#pragma once
// A video model is a row in the file of the provider where it runs. The row contains what the model offers, the checks
// in their order, how the model is ordered, and what we charge.
#include "api_clients/zentile/zentile_router/input_media.h"
#include "api_clients/zentile/zentile_router/options.h"
#include "api_clients/zentile/zentile_router/router.h"
#include "api_clients/zentile/zentile_router/video/seconds.h"
#include "api_clients/zentile/zentile_router/video/video_price.h"

struct FalModel;
enum class VezeroModelType : uint8_t;

namespace zentile_router {

struct VideoPlan;
// Rejects a request, or determines some of its options.
using VideoCheck = RouterResult<void> (*)(VideoPlan&);
using VideoChecks = std::initializer_list<VideoCheck>;

// The options that a provider offers for a model.
struct VideoOffer {
  const Ratios* ratios;
  const Resolutions* resolutions;  // null if the model has no such option
  Seconds seconds;
  uint16_t most_videos = 1;
  const Ratios* ratios_from_frame = nullptr;  // if a start frame changes the available ratios
  const VideoOffer* extension = nullptr;      // if the model can extend a reference video
  // Set if the model offers other lengths for videos from these media.
  std::optional<Seconds> seconds_from_images = {}, seconds_from_both_frames = {};
};

// The rows in fal_models that are used for each combination of input media.
struct FalVideoModes {
  const FalModel *text, *start_frame, *both_frames = start_frame;
  const FalModel *one_image = nullptr, *images = one_image, *videos = nullptr;
  bool is_older = false;  // fails without a webhook address; don't set this for new models
};

inline constexpr auto from_720p = Resolutions()
                                      .offer("720p", {CommonResolution::SevenTwentyP})
                                      .offer("1080p", {CommonResolution::TenEightyP})
                                      .otherwise("1080p", "720p");
inline constexpr auto up_to_720p = Resolutions()
                                       .offer("480p", {CommonResolution::FourEightyP})
                                       .offer("720p", {CommonResolution::SevenTwentyP})
                                       .replace_by("480p", {CommonResolution::HalfK})
                                       .otherwise("720p");
inline constexpr auto up_to_1080p = up_to_720p.offer("1080p", {CommonResolution::TenEightyP}).otherwise("1080p");
inline constexpr auto up_to_4k = up_to_1080p.offer("4k", {CommonResolution::FourK});

// Any other ratio is replaced by the nearest of the five.
inline constexpr auto nearest_of_five =
    five_ratios.offer(left_out, auto_but_3k)
        .replace_by("4:3", {CommonAspectRatio::WideThreeByTwo, CommonAspectRatio::WideFiveByFour})
        .replace_by("3:4", {CommonAspectRatio::TallTwoByThree, CommonAspectRatio::TallFourByFive})
        .replace_by("16:9", {CommonAspectRatio::WideTwentyOneByNine})
        .replace_by("9:16", {CommonAspectRatio::TallNineByTwentyOne})
        .replace_by("1:1", {CommonAspectRatio::Auto3k});
inline constexpr auto nearest_of_six = nearest_of_five.offer("21:9", {CommonAspectRatio::WideTwentyOneByNine});

inline constexpr auto in_house_from_720p = up_to_1080p.replace_by("1080p", "720p", {CommonResolution::FourEightyP});

// The options that our own API offers for a model.
struct InHouseOffer {
  const Ratios* ratios = &nearest_of_five;
  const Resolutions* resolutions = &up_to_1080p;
  bool takes_audio_flag = false, takes_output_format = false;
  uint16_t most_videos = 4;
  // Set if the provider would downgrade to a shorter video. A price without an order is then based on the next longer
  // one of these lengths.
  std::optional<Seconds> quoted_seconds = {};
  VideoCheck before_sending = nullptr;
};

struct VideoModel {
  CommonVideoModel model;
  std::string_view name;                         // in messages
  std::optional<CommonVideoModel> made_as = {};  // the model that the provider runs, if it is another one
  VideoOffer offer;
  VideoChecks rules = {};   // run first, and also for the provider Zentile
  VideoChecks checks = {};  // not run for the provider Zentile; the first error is returned
  FalVideoModes fal = {};
  std::optional<VezeroModelType> vezero = {};  // absent for Wan, which has its own kind of task
  InHouseOffer in_house = {};
  VideoPrice price;
};

struct VideoProvider {
  RouterProvider provider;
  std::span<const VideoModel> models;
  GenerationRequest (*order)(const VideoPlan&);  // only call this after all checks have passed
};
extern const VideoProvider fal_videos, grok_videos, vezero_videos;

// A request that is being built: the caller's wishes, and the options that were chosen so far.
struct VideoPlan {
  const VideoModel& model;
  GenerateVideoRequestBuilder wanted;
  Word aspect_ratio = {}, resolution = {};
  std::optional<uint16_t> seconds = {};
  uint16_t videos = 1;

  Strategy strategy() const { return wanted.request_mismatch_mitigation_strategy; }
  bool is_extension() const { return model.offer.extension && count_of(wanted.reference_videos) > 0; }
  const VideoOffer& offer() const { return is_extension() ? *model.offer.extension : model.offer; }
  // Returns the lengths that the model offers only for the given media, or nullopt if the usual ones apply.
  std::optional<Seconds> seconds_from_media() const {
    if (wanted.start_frame) return wanted.end_frame ? offer().seconds_from_both_frames : std::nullopt;
    return count_of(wanted.reference_images) ? offer().seconds_from_images : std::nullopt;
  }
  // Returns an error that consists of the model's name and the sentence.
  Refusal refuse(std::string_view field, std::string_view sentence) const {
    return unsupported(field, fmt::format("{} {}", model.name, sentence));
  }
};

// Checks that choose an option from those that the model offers.
namespace pick {
RouterResult<void> aspect_ratio(VideoPlan& plan);
RouterResult<void> resolution(VideoPlan& plan);
RouterResult<void> seconds(VideoPlan& plan);
RouterResult<void> seconds_leniently(VideoPlan& plan);  // even for a strict builder
RouterResult<void> videos(VideoPlan& plan);
}  // namespace pick

// These two return the value in our own API that corresponds to a provider's word.
std::optional<CommonAspectRatio> aspect_ratio_named(Word word);
std::optional<CommonResolution> resolution_named(Word word);

}  // namespace zentile_router
