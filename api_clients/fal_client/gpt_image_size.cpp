/*
 * Works out image sizes in pixels and the price that depends on them. compute_custom_image_size
 * takes the aspect ratio from the name of a size and the long edge from the resolution, then fits
 * both sides to the limits below. The complete functions write that size into the input, and
 * gpt_image_2p5_price uses the same calculation, so that the price matches the size that is sent.
 */
#include "api_clients/fal_client/gpt_image_size.h"

#include <cmath>

static constexpr uint32_t step = 16, longest_side = 3840;
// The largest area is exactly 3840 x 2160, so a 16:9 image with the longest side passes without
// being scaled.
static constexpr double smallest_area = 655'360, largest_area = 8'294'400;

// Cuts to a multiple of step, so 1080 becomes 1072. rounded_up leaves exact multiples alone: 1024
// stays 1024, but 1025 becomes 1040.
static uint32_t rounded_down(double side) { return static_cast<uint32_t>(side) / step * step; }
static uint32_t rounded_up(double side) { return rounded_down(std::ceil(side) + step - 1); }

static uint32_t long_edge(std::string_view resolution) {
  if (resolution == "1K") return 1024;
  if (resolution == "2K") return 2048;
  if (resolution == "3K") return 3072;
  // Covers "4K" and also any word not listed above.
  return longest_side;
}

// For example, "landscape_16_9" at "1K" starts as 1024 x 576, which is below the smallest area.
// Scaling by about 1.054 and rounding up gives 1088 x 608. "square" at "4K" starts as 3840 x 3840,
// is scaled by 0.75 and ends as 2880 x 2880. A name without a ratio gives a square.
CustomImageSize compute_custom_image_size(std::string_view size, std::string_view resolution) {
  uint32_t longer = long_edge(resolution), shorter = longer;
  if (size.ends_with("_4_3")) shorter = longer * 3 / 4;
  if (size.ends_with("_16_9")) shorter = longer * 9 / 16;
  longer = rounded_down(longer), shorter = rounded_down(shorter);

  auto area = [&] { return double(longer) * shorter; };
  // Rounds up after growing, because rounding down could fall below the smallest area again. The
  // shrinking step below rounds down for the opposite reason.
  if (area() < smallest_area) {
    double factor = std::sqrt(smallest_area / area());
    longer = rounded_up(longer * factor), shorter = rounded_up(shorter * factor);
  }
  if (area() > largest_area) {
    double factor = std::sqrt(largest_area / area());
    longer = rounded_down(longer * factor), shorter = rounded_down(shorter * factor);
  }
  longer = std::min(longer, longest_side), shorter = std::min(shorter, longest_side);
  if (size.starts_with("landscape")) return {longer, shorter};
  return {shorter, longer};
}

static CustomImageSize estimated_output_dimensions(std::string_view size, std::optional<std::string> resolution) {
  // Comes before the check of the resolution, so "auto" is priced at this size whatever resolution
  // was chosen.
  if (size == "auto") return {3840, 2160};
  if (resolution) return compute_custom_image_size(size, *resolution);
  struct Named {
    std::string_view name;
    CustomImageSize size;
  };
  // Used only without a resolution. The size must then be one of these names, as the lookup has no
  // fallback.
  static constexpr Named sizes[] = {
      {"square_hd", {2048, 2048}},     {"square", {1024, 1024}},       {"portrait_4_3", {768, 1024}},
      {"portrait_16_9", {1080, 1920}}, {"landscape_4_3", {1024, 768}}, {"landscape_16_9", {1920, 1080}},
  };
  return std::ranges::find(sizes, size, &Named::name)->size;
}

namespace fal_models {

static void send_size_in_pixels(FalInput& input, std::string_view size) {
  auto resolution = input.get("resolution");
  if (resolution && size != "auto") input.set("image_size", compute_custom_image_size(size, *resolution));
}

// The default matters only if a resolution is set. Without one, image_size is left as it was.
void complete_gpt_image_2(FalInput& input) { send_size_in_pixels(input, input.get("image_size").value_or("square")); }

// Returns the size that was set, or else the size that the price is for.
static std::string gpt_image_2p5_size(const FalInput& input) {
  return input.get("image_size").value_or(input.get("image_urls") ? "auto" : "landscape_4_3");
}

void complete_gpt_image_2p5(FalInput& input) {
  send_size_in_pixels(input, gpt_image_2p5_size(input));
  if (input.get("output_format") == "png") input.clear("output_compression");
}

// Returns the price of one output image in hundredths of a cent. The factors and their order are the provider's own;
// another order would round differently.
static uint64_t output_units(CustomImageSize size, const std::optional<std::string>& quality) {
  // The inner maximum with 1 avoids dividing by zero. The ratio ignores orientation: 1024 x 768
  // and 768 x 1024 both give 1.33 and so a base of 106.
  double ratio = double(std::max(size.width, size.height)) / std::max(std::min(size.width, size.height), 1u);
  double base = ratio < 1.25 ? 158 : ratio < 1.42 ? 106 : ratio < 1.6 ? 101 : 72;
  // A missing quality, or a word not listed here, gets the factor 9.
  double factor = quality == "low"      ? 1
                  : quality == "medium" ? 7.0 / 3
                  : quality == "xhigh"  ? 16
                  : quality == "max"    ? 36
                                        : 9;
  double megapixels = double(size.width) * size.height / 1'000'000;
  // For 1024 x 768 without a quality, (0.786432 * 36 + 106) * 9 * 0.3 is about 362.6, so 363
  // units. The small subtraction keeps floating-point noise from lifting a whole number to the
  // next one.
  return std::ceil((megapixels * 36 + base) * factor * 0.00003 * 10000 - 0.000001);
}

// Needs image_size as a name, not as the pixels that complete_gpt_image_2p5 may put in its place.
// num_images must be set.
uint64_t gpt_image_2p5_price(const FalInput& input) {
  auto image_urls = input.get("image_urls");
  auto size = estimated_output_dimensions(gpt_image_2p5_size(input), input.get("resolution"));
  auto units = output_units(size, input.get("quality"));
  constexpr uint64_t units_per_input_image = 80;
  if (image_urls) units += units_per_input_image * json::read<std::vector<std::string>>(*image_urls)->size();
  // Rounds up to whole cents for each output image before multiplying. With 363 units and two
  // input images, 523 units become 6 cents, so three output images cost 18. The input images are
  // thus charged once per output image.
  return (units + 99) / 100 * *input.get_number("num_images");
}

}  // namespace fal_models
