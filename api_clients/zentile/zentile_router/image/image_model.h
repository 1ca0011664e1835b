#pragma once
// An image model is a row in the file of the provider where it runs. The row contains what the model offers, the checks
// in their order, how the model is ordered, and what we charge.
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
// Rejects a request, or determines some of its options.
using ImageCheck = RouterResult<void> (*)(ImagePlan&);
using ImageChecks = std::initializer_list<ImageCheck>;
// Returns the price in cents for all images of a request.
using ImagePrice = uint64_t (*)(const ImagePlan&);

struct FalImageModes {
  const FalModel *text, *edit = nullptr;
  bool is_older = false;       // fails without a webhook address; don't set this for new models
  ImagePrice price = nullptr;  // fal's own price, if it isn't the one in the rows of fal_models
};

struct ImageModel {
  CommonImageModel model;
  std::string_view name;                            // in messages
  const Ratios *ratios, *ratios_of_edits = ratios;  // some models expect the name of a size instead
  const Resolutions* resolutions = nullptr;         // null if the model has no such option
  const Qualities* qualities = nullptr;
  uint16_t most_images = 4;
  ImageChecks checks;  // not run for the provider Zentile; the first error is returned
  FalImageModes fal = {};
  GenerationRequest (*vezero)(const ImagePlan&) = nullptr;
  bool turns_an_image = false;  // changes the camera angle, and therefore requires an image
  ImagePrice price;             // what we charge; null if the model is free
};

struct ImageProvider {
  RouterProvider provider;
  std::span<const ImageModel> models;
  GenerationRequest (*order)(const ImagePlan&);  // only call this after all checks have passed
};
extern const ImageProvider fal_images, vezero_images;

// A request that is being built: the caller's wishes, and the options that were chosen so far.
struct ImagePlan {
  const ImageModel& model;
  GenerateImageRequestBuilder wanted;
  Word aspect_ratio = {}, resolution = {}, quality = {};
  uint16_t images = 1;

  size_t inputs() const { return count_of(wanted.image_inputs); }
};

// Checks that choose options from those that the model offers.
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
