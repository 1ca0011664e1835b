#pragma once
// An image model is a row in the file of the provider that serves it: what it offers, what is checked and in which
// order, how it is asked for, and what we charge.
#include "api_clients/zentile/zentile_router/input_media.h"
#include "api_clients/zentile/zentile_router/options.h"
#include "api_clients/zentile/zentile_router/router.h"

struct FalModel;

namespace zentile_router {

using Qualities = OptionTable<CommonQuality>;

inline constexpr auto ten_ratios = seven_ratios.offer("5:4", {CommonAspectRatio::WideFiveByFour})
                                       .offer("4:5", {CommonAspectRatio::TallFourByFive})
                                       .offer("21:9", {CommonAspectRatio::WideTwentyOneByNine});

struct ImagePlan;
// Refuses a plan, or settles a part of it.
using ImageCheck = RouterResult<void> (*)(ImagePlan&);
using ImageChecks = std::initializer_list<ImageCheck>;
// In cents, for all images of a plan.
using ImagePrice = uint64_t (*)(const ImagePlan&);

struct FalImageModes {
  const FalModel *text, *edit = nullptr;
  bool is_older = false;       // such a model is refused without a webhook address; new rows leave it out
  ImagePrice price = nullptr;  // what fal takes, where their rows don't tell it
};

struct ImageModel {
  CommonImageModel model;
  std::string_view name;                            // in messages
  const Ratios *ratios, *ratios_of_edits = ratios;  // some models take a size's name instead of a ratio
  const Resolutions* resolutions = nullptr;         // null: it isn't asked for one
  const Qualities* qualities = nullptr;
  uint16_t most_images = 4;
  ImageChecks checks;  // at the provider; the first refusal is the answer
  FalImageModes fal = {};
  GenerationRequest (*vezero)(const ImagePlan&) = nullptr;
  bool turns_an_image = false;  // and so needs one
  ImagePrice price;             // what we charge; null: nothing
};

struct ImageProvider {
  RouterProvider provider;
  std::span<const ImageModel> models;
  GenerationRequest (*order)(const ImagePlan&);  // of a plan that has passed its checks
};
extern const ImageProvider fal_images, vezero_images;

// A builder on its way to a request.
struct ImagePlan {
  const ImageModel& model;
  GenerateImageRequestBuilder wanted;
  Word aspect_ratio = {}, resolution = {}, quality = {};
  uint16_t images = 1;

  size_t inputs() const { return count_of(wanted.image_inputs); }
};

// The checks that settle options by the model's offer.
RouterResult<void> pick_image_options(ImagePlan& plan);  // ratio, resolution and quality, in this order
RouterResult<void> pick_image_count(ImagePlan& plan);

template <uint64_t Cents>
uint64_t each(const ImagePlan& plan) {
  return Cents * plan.images;
}

template <uint64_t Usual, uint64_t HalfK, uint64_t TwoK, uint64_t FourK>
uint64_t by_resolution(const ImagePlan& plan) {
  switch (plan.wanted.resolution.value_or(CommonResolution::OneK)) {
    case CommonResolution::HalfK: return HalfK * plan.images;
    case CommonResolution::TwoK:
    case CommonResolution::ThreeK: return TwoK * plan.images;
    case CommonResolution::FourK: return FourK * plan.images;
    default: return Usual * plan.images;
  }
}

}  // namespace zentile_router
