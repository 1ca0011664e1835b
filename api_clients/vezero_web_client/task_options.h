#pragma once
// What the partner's tasks have in common. Which values a model takes is told beside its record.
#include "lib/reflect/type.h"

enum class VezeroAspectRatio : uint8_t {
  Landscape16x9,
  UltraWide21x9,
  Portrait9x16,
  Square1x1,
  Landscape4x3,
  Portrait3x4,
  // Only for images.
  UltraTall9x21,
  Wide5x4,
  Tall4x5,
  Wide3x2,
  Tall2x3,
  Auto
};
constexpr auto words_of(VezeroAspectRatio) {
  return words("16:9", "21:9", "9:16", "1:1", "4:3", "3:4", "9:21", "5:4", "4:5", "3:2", "2:3", "auto");
}

enum class VezeroOutputResolution : uint8_t { FourEightyP, SevenTwentyP, TenEightyP, FourK };
constexpr auto words_of(VezeroOutputResolution) { return words("480p", "720p", "1080p", "4k"); }

// Public addresses of files at the partner's, see upload_file.
using VezeroUrls = std::vector<std::string>;

// The partner wants neither an empty list nor a count of one.
reflect::OmitEmpty<VezeroUrls> unless_empty(VezeroUrls urls);
reflect::OmitEmpty<uint8_t> unless_single(uint8_t batch_count);
VezeroUrls frames_of(const std::optional<std::string>& start, const std::optional<std::string>& end);

// What the partner takes for a credit.
enum class VezeroPricing : uint8_t { Standard, Alternate };

struct VezeroCostAmount {
  double vezero_credits;
  uint64_t usd_cents_ceil, usd_cents_floor;
  double usd_cents_exact;

  static VezeroCostAmount of_hundredths(uint64_t hundredths_of_credits, VezeroPricing pricing);
  static VezeroCostAmount of_whole_credits(uint64_t credits);  // at 243 to the dollar, as some models are reckoned
};
