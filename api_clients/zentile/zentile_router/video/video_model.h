#pragma once
// A video model is a row in the file of the provider that serves it: what it offers, what is checked and in which
// order, how it is asked for, and what we charge.
#include "api_clients/zentile/zentile_router/input_media.h"
#include "api_clients/zentile/zentile_router/options.h"
#include "api_clients/zentile/zentile_router/router.h"
#include "api_clients/zentile/zentile_router/video/seconds.h"
#include "api_clients/zentile/zentile_router/video/video_price.h"

struct FalModel;
enum class VezeroModelType : uint8_t;

namespace zentile_router {

struct VideoPlan;
// Refuses a plan, or settles a part of it.
using VideoCheck = RouterResult<void> (*)(VideoPlan&);
using VideoChecks = std::initializer_list<VideoCheck>;

// What a provider makes.
struct VideoOffer {
  const Ratios* ratios;
  const Resolutions* resolutions;  // null: it isn't asked for one
  Seconds seconds;
  uint16_t most_videos = 1;
  const Ratios* ratios_from_frame = nullptr;  // where a start frame changes them
  const VideoOffer* extension = nullptr;      // where a reference video is continued
};

// The ways to ask fal, by the media that are given.
struct FalVideoModes {
  const FalModel *text, *start_frame, *both_frames = start_frame;
  const FalModel *one_image = nullptr, *images = one_image, *videos = nullptr;
  bool is_older = false;  // such a model is refused without a webhook address; new rows leave it out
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

// Any other ratio becomes the nearest of the five.
inline constexpr auto nearest_of_five =
    five_ratios.offer(left_out, auto_but_3k)
        .replace_by("4:3", {CommonAspectRatio::WideThreeByTwo, CommonAspectRatio::WideFiveByFour})
        .replace_by("3:4", {CommonAspectRatio::TallTwoByThree, CommonAspectRatio::TallFourByFive})
        .replace_by("16:9", {CommonAspectRatio::WideTwentyOneByNine})
        .replace_by("9:16", {CommonAspectRatio::TallNineByTwentyOne})
        .replace_by("1:1", {CommonAspectRatio::Auto3k});
inline constexpr auto nearest_of_six = nearest_of_five.offer("21:9", {CommonAspectRatio::WideTwentyOneByNine});

inline constexpr auto in_house_from_720p = up_to_1080p.replace_by("1080p", "720p", {CommonResolution::FourEightyP});

// What our own API is asked for.
struct InHouseOffer {
  const Ratios* ratios = &nearest_of_five;
  const Resolutions* resolutions = &up_to_1080p;
  bool takes_audio_flag = false, takes_output_format = false;
  uint16_t most_videos = 4;
  // Where the provider's downgrade is to a shorter video, but a mere quote names the next longer of these.
  std::optional<Seconds> quoted_seconds = {};
  VideoCheck before_sending = nullptr;
};

struct VideoModel {
  CommonVideoModel model;
  std::string_view name;                         // in messages
  std::optional<CommonVideoModel> made_as = {};  // where the provider knows it only as another
  VideoOffer offer;
  VideoChecks rules = {};   // first, and in-house as well
  VideoChecks checks = {};  // at the provider; the first refusal is the answer
  FalVideoModes fal = {};
  std::optional<VezeroModelType> vezero = {};  // none for Wan, which has a task of its own
  InHouseOffer in_house = {};
  VideoPrice price;
};

struct VideoProvider {
  RouterProvider provider;
  std::span<const VideoModel> models;
  GenerationRequest (*order)(const VideoPlan&);  // of a plan that has passed its checks
};
extern const VideoProvider fal_videos, grok_videos, vezero_videos;

// A builder on its way to a request.
struct VideoPlan {
  const VideoModel& model;
  GenerateVideoRequestBuilder wanted;
  Word aspect_ratio = {}, resolution = {};
  std::optional<uint16_t> seconds = {};
  uint16_t videos = 1;

  Strategy strategy() const { return wanted.request_mismatch_mitigation_strategy; }
  bool is_extension() const { return model.offer.extension && count_of(wanted.reference_videos) > 0; }
  const VideoOffer& offer() const { return is_extension() ? *model.offer.extension : model.offer; }
  // With a sentence that begins with the model's name.
  Refusal refuse(std::string_view field, std::string_view sentence) const {
    return unsupported(field, fmt::format("{} {}", model.name, sentence));
  }
};

// The checks that settle an option by the model's offer.
namespace pick {
RouterResult<void> aspect_ratio(VideoPlan& plan);
RouterResult<void> resolution(VideoPlan& plan);
RouterResult<void> seconds(VideoPlan& plan);
RouterResult<void> seconds_leniently(VideoPlan& plan);  // even for a strict builder
RouterResult<void> videos(VideoPlan& plan);
}  // namespace pick

// What our own API calls a provider's word.
std::optional<CommonAspectRatio> aspect_ratio_named(Word word);
std::optional<CommonResolution> resolution_named(Word word);

}  // namespace zentile_router
