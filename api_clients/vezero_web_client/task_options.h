#pragma once
// Options that several kinds of Vezero's tasks have. The comments on each task's record say which values its models
// accept.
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

// Public URLs of files that are stored at Vezero. See upload_file().
using VezeroUrls = std::vector<std::string>;

// These two return nullopt for an empty list and for a count of one, which Vezero expects to be left out.
reflect::OmitEmpty<VezeroUrls> unless_empty(VezeroUrls urls);
reflect::OmitEmpty<uint8_t> unless_single(uint8_t batch_count);
VezeroUrls frames_of(const std::optional<std::string>& start, const std::optional<std::string>& end);

// Vezero sells its credits at two prices.
enum class VezeroPricing : uint8_t { Standard, Alternate };

struct VezeroCostAmount {
  double vezero_credits;
  uint64_t usd_cents_ceil, usd_cents_floor;
  double usd_cents_exact;

  static VezeroCostAmount of_hundredths(uint64_t hundredths_of_credits, VezeroPricing pricing);
  // Used for models that are billed at 243 credits per dollar.
  static VezeroCostAmount of_whole_credits(uint64_t credits);
};
