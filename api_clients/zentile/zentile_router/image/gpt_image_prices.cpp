#include "api_clients/zentile/zentile_router/image/gpt_image_prices.h"

namespace zentile_router {
namespace {

using enum CommonAspectRatio;

enum Shape : uint8_t { AnyShape, EvenSquare, LargeSquare, FourByThree, SixteenByNine };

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
Shape shape_of(const ImagePlan& plan) { return shape_of(plan.wanted.aspect_ratio.value_or(Auto)); }

struct QualityCents {
  uint64_t high, medium, low;

  uint64_t of(const ImagePlan& plan) const {
    auto quality = plan.wanted.quality;
    return plan.images * (quality == CommonQuality::Low ? low : quality == CommonQuality::Medium ? medium : high);
  }
};

// Prices in hundredths of a cent, from the best quality to the lowest. Each is named after the size of the output in
// pixels.
using Hundredths = std::array<uint16_t, 5>;
constexpr Hundredths p1024x768{1597, 710, 400, 105, 46}, p1024x1024{2327, 1034, 582, 152, 65},
    p1088x608{1139, 506, 285, 75, 32}, p1920x1080{1743, 775, 436, 114, 49}, p2048x1152{1865, 830, 467, 121, 53},
    p2048x1536{2605, 1159, 652, 170, 73}, p2048x2048{3672, 1633, 919, 239, 103}, p2880x2880{5426, 2412, 1357, 352, 151},
    p3072x1728{3127, 1390, 783, 204, 87}, p3072x2304{4287, 1906, 1073, 279, 120},
    p3312x2480{4773, 2122, 1194, 311, 134}, p3840x2160{4404, 1957, 1102, 286, 124};

}  // namespace

uint64_t gpt_image_1_price(const ImagePlan& plan) {
  QualityCents square{17, 5, 2}, oblong{25, 7, 2};
  return (shape_of(plan) < FourByThree ? square : oblong).of(plan) + 2 * plan.inputs();
}

uint64_t gpt_image_1p5_price(const ImagePlan& plan) {
  QualityCents square{14, 4, 1}, wide{20, 5, 2}, tall{20, 6, 2};
  if (shape_of(plan) < FourByThree) return square.of(plan);
  return (to_str(*plan.wanted.aspect_ratio).starts_with("tall") ? tall : wide).of(plan);
}

uint64_t gpt_image_2_price(const ImagePlan& plan) {
  static constexpr QualityCents by_shape[] = {{23, 6, 1}, {22, 6, 1}, {23, 6, 1}, {15, 4, 1}, {16, 4, 1}};
  return by_shape[shape_of(plan)].of(plan);
}

uint64_t gpt_image_2p5_price(const ImagePlan& plan) {
  // Indexed by shape, and then by level: no resolution, and 1K to 4K.
  static constexpr const Hundredths* sizes[][5] = {
      {&p3840x2160, &p3840x2160, &p3840x2160, &p3840x2160, &p3840x2160},
      {&p1024x1024, &p1024x1024, &p2048x2048, &p2880x2880, &p2880x2880},
      {&p2048x2048, &p1024x1024, &p2048x2048, &p2880x2880, &p2880x2880},
      {&p1024x768, &p1024x768, &p2048x1536, &p3072x2304, &p3312x2480},
      {&p1920x1080, &p1088x608, &p2048x1152, &p3072x1728, &p3840x2160},
  };
  static constexpr uint8_t levels[] = {1, 2, 3, 4, 1, 1, 1, 2};  // by CommonResolution
  static_assert(std::size(levels) == all_variants<CommonResolution>().size());
  constexpr uint64_t hundredths_per_input = 88;

  const auto& wanted = plan.wanted;
  auto shape = shape_of(wanted.aspect_ratio.value_or(plan.inputs() ? Auto : WideFourByThree));
  auto level = wanted.resolution ? levels[static_cast<size_t>(*wanted.resolution)] : 0;
  auto quality = wanted.quality.value_or(CommonQuality::Auto);
  if (quality == CommonQuality::Auto) quality = CommonQuality::High;
  auto hundredths = (*sizes[shape][level])[static_cast<size_t>(quality) - static_cast<size_t>(CommonQuality::Max)];
  return plan.images * ((hundredths + hundredths_per_input * plan.inputs() + 99) / 100);
}

}  // namespace zentile_router
