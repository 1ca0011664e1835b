/*
 * Estimates the price of images made from a prompt alone. The model's row in the price table names
 * a function that gets the options and the number of images and returns whole cents for all of
 * them. estimate_image_cost checks and caps that number before the call, and the pricing functions
 * rely on this. Most of them are templates filled in by the row; the GPT Image ones look up a
 * shape and a quality.
 */
#include "api_clients/zentile_router/generation_costs.h"
#include "api_clients/zentile_router/refusals.h"

namespace {

using enum CommonAspectRatio;
using enum CommonResolution;

// For models whose price depends on nothing but the number of images.
template <uint64_t Cents>
uint64_t each(const ImageOptions&, uint64_t images) {
  return Cents * images;
}

// Without a resolution, 1K is assumed. 3K costs the same as 2K, and resolutions without a case of
// their own cost the usual price.
template <uint64_t Usual, uint64_t HalfKCents, uint64_t TwoKCents, uint64_t FourKCents>
uint64_t by_resolution(const ImageOptions& options, uint64_t images) {
  switch (options.resolution.value_or(OneK)) {
    case HalfK: return HalfKCents * images;
    case TwoK:
    case ThreeK: return TwoKCents * images;
    case FourK: return FourKCents * images;
    default: return Usual * images;
  }
}

// The table holds totals for a whole batch, so three images cost 19 cents together. The index
// needs 1 to 4 images: wanted_count refuses zero, and the rows that use this function keep the
// default cap of 4.
uint64_t midjourney(const ImageOptions&, uint64_t images) {
  static constexpr uint64_t cents[] = {6, 12, 19, 25};
  return cents[images - 1];
}

// ---- GPT Image: by shape and quality ----

enum Shape : uint8_t { AnyShape, EvenSquare, LargeSquare, FourByThree, SixteenByNine };

// The numeric order of Shape matters: the values are row numbers in the tables below, and
// everything before FourByThree is priced as a square by the two older functions. Ratios that
// aren't listed, such as 3:2 or 21:9, count as SixteenByNine.
Shape shape_of(CommonAspectRatio ratio) {
  switch (ratio) {
    case Auto:
    case Auto2k:
    case Auto3k:
    case Auto4k: return AnyShape;
    case Square: return EvenSquare;
    case SquareHd: return LargeSquare;
    case WideFourByThree:
    case WideFiveByFour:
    case TallThreeByFour:
    case TallFourByFive: return FourByThree;
    default: return SixteenByNine;
  }
}
Shape shape_of(const ImageOptions& options) { return shape_of(options.aspect_ratio.value_or(Auto)); }

struct QualityCents {
  uint64_t high, medium, low;

  // A missing quality, and any other than medium or low, costs as much as high.
  uint64_t of(const ImageOptions& options) const {
    auto quality = options.quality.value_or(CommonQuality::High);
    return quality == CommonQuality::Low ? low : quality == CommonQuality::Medium ? medium : high;
  }
};

uint64_t gpt_image_1(const ImageOptions& options, uint64_t images) {
  QualityCents square{17, 5, 2}, oblong{25, 7, 2};
  // Two medium squares cost 2 * 5 = 10 cents, two medium oblongs 14. An automatic or missing ratio
  // pays the square price.
  return images * (shape_of(options) < FourByThree ? square : oblong).of(options);
}

uint64_t gpt_image_1p5(const ImageOptions& options, uint64_t images) {
  QualityCents square{14, 4, 1}, wide{20, 5, 2}, tall{20, 6, 2};
  if (shape_of(options) < FourByThree) return images * square.of(options);
  // A missing ratio counts as AnyShape and has returned above, so there is a value to read here.
  // Tall and wide differ only at medium quality.
  return images * (to_str(*options.aspect_ratio).starts_with("tall") ? tall : wide).of(options);
}

uint64_t gpt_image_2(const ImageOptions& options, uint64_t images) {
  // One entry for each Shape, in the order of the enum.
  static constexpr QualityCents by_shape[] = {{23, 6, 1}, {22, 6, 1}, {23, 6, 1}, {15, 4, 1}, {16, 4, 1}};
  return images * by_shape[shape_of(options)].of(options);
}

// In hundredths of a cent, from the best quality to the lowest; named by the pixels that the model makes.
using Hundredths = std::array<uint16_t, 5>;
constexpr Hundredths p1024x768{1597, 710, 400, 105, 46}, p1024x1024{2327, 1034, 582, 152, 65},
    p1088x608{1139, 506, 285, 75, 32}, p1920x1080{1743, 775, 436, 114, 49}, p2048x1152{1865, 830, 467, 121, 53},
    p2048x1536{2605, 1159, 652, 170, 73}, p2048x2048{3672, 1633, 919, 239, 103}, p2880x2880{5426, 2412, 1357, 352, 151},
    p3072x1728{3127, 1390, 783, 204, 87}, p3072x2304{4287, 1906, 1073, 279, 120},
    p3312x2480{4773, 2122, 1194, 311, 134}, p3840x2160{4404, 1957, 1102, 286, 124};

uint64_t gpt_image_2p5(const ImageOptions& options, uint64_t images) {
  // By shape, then without a resolution and from 1K to 4K.
  static constexpr const Hundredths* sizes[][5] = {
      {&p3840x2160, &p3840x2160, &p3840x2160, &p3840x2160, &p3840x2160},
      {&p1024x1024, &p1024x1024, &p2048x2048, &p2880x2880, &p2880x2880},
      {&p2048x2048, &p1024x1024, &p2048x2048, &p2880x2880, &p2880x2880},
      {&p1024x768, &p1024x768, &p2048x1536, &p3072x2304, &p3312x2480},
      {&p1920x1080, &p1088x608, &p2048x1152, &p3072x1728, &p3840x2160},
  };
  // Half K, 480p and 720p are priced as 1K, and 1080p as 2K. Level 0 is kept for requests without
  // a resolution.
  static constexpr uint8_t levels[] = {1, 2, 3, 4, 1, 1, 1, 2};  // of each CommonResolution

  // A missing ratio is priced as 4:3 here, whereas an explicit Auto uses the first row, which is
  // the same at every level.
  auto shape = shape_of(options.aspect_ratio.value_or(WideFourByThree));
  auto level = options.resolution ? levels[static_cast<size_t>(*options.resolution)] : 0;
  auto quality = options.quality.value_or(CommonQuality::Auto);
  if (quality == CommonQuality::Auto) quality = CommonQuality::High;
  // Subtracting Max puts the best quality at index 0, so the enum's values must follow the order
  // of Hundredths.
  auto hundredths = (*sizes[shape][level])[static_cast<size_t>(quality) - static_cast<size_t>(CommonQuality::Max)];
  // Each image is rounded up before multiplying: at 1597 hundredths, one image costs 16 cents and
  // two cost 32.
  return images * ((hundredths + 99) / 100);
}

// ---- the models ----

struct ImagePrice {
  CommonImageModel model;
  uint64_t (*cents)(const ImageOptions& options, uint64_t images);  // null: free
  // Larger batches are priced as this many images.
  uint16_t most_images = 4;
};

using enum CommonImageModel;
constexpr ImagePrice prices[] = {
    {Flux1Dev, each<2>},
    {Flux1Schnell, nullptr},
    {FluxPro11, each<4>},
    {FluxPro11Ultra, each<6>},
    {GptImage1, gpt_image_1},
    {GptImage1p5, gpt_image_1p5},
    {GptImage2, gpt_image_2},
    {GptImage2p5Flare, gpt_image_2p5},
    {GptImage2p5Sunburst, gpt_image_2p5},
    {Midjourney7, midjourney},
    {Midjourney7Niji, midjourney},
    {Midjourney8, midjourney},
    {NanoBanana, each<4>},
    {NanoBanana2, by_resolution<8, 6, 12, 16>},
    {NanoBananaPro, by_resolution<15, 15, 15, 30>},
    {Seedream4, each<3>},
    {Seedream4p5, each<4>},
    {Seedream5Lite, each<4>},
    {Seedream5p0Pro, by_resolution<7, 7, 12, 12>, 8},
    {Seedream5p0ProUltra, by_resolution<18, 18, 30, 30>, 8},
};

}  // namespace

Result<GenerationCostEstimate> estimate_image_cost(CommonImageModel model, const ImageOptions& options) {
  if (model == QwenEdit2511Angles || model == Flux2LoraAngles)  // they turn a picture that they are given
    return refuse_option("Angle models require exactly one input image", "image_inputs");
  auto price = std::ranges::find(prices, model, &ImagePrice::model);
  if (price == std::end(prices)) return refuse_model("Image", model);

  // Comes before the check for free models, so a count of zero is an error for them too. A request
  // for 10 images from a model that makes 4 is priced as 4.
  auto images = std::min(TRY(wanted_count(options.image_batch_count)), price->most_images);
  if (!price->cents) return GenerationCostEstimate{.is_free = true, .is_unlimited = true};
  return GenerationCostEstimate::of_cents(price->cents(options, images));
}
