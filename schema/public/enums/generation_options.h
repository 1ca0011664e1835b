/*
 * Gives the choices of a generation request, such as aspect ratio, resolution or musical key,
 * small numbered enumerations with parallel lists of lowercase words. A words_of() overload is
 * selected by the type of its argument and never reads the value, so any value of the enumeration
 * will do. Value and word are tied by position alone: WideSixteenByNine is 5, and the word at
 * index 5 is "wide_sixteen_by_nine". Adding or moving a value in one list alone would give the
 * later values wrong words.
 */
#pragma once
// The options that a caller can choose for a generation. Error messages show the names of the values, not their
// words.
#include "lib/reflect/words.h"

// The words of each enumeration are in the same order, and on the same lines, as its values.
// clang-format off
enum class CommonAspectRatio : uint8_t {
  Auto, Square, WideThreeByTwo, WideFourByThree, WideFiveByFour, WideSixteenByNine,
  WideTwentyOneByNine, TallTwoByThree, TallThreeByFour, TallFourByFive,
  TallNineBySixteen, TallNineByTwentyOne, Wide, Tall, Auto2k, Auto3k, Auto4k,
  SquareHd,
};
constexpr auto words_of(CommonAspectRatio) {
  return words(
      "auto", "square", "wide_three_by_two", "wide_four_by_three", "wide_five_by_four", "wide_sixteen_by_nine",
      "wide_twenty_one_by_nine", "tall_two_by_three", "tall_three_by_four", "tall_four_by_five",
      "tall_nine_by_sixteen", "tall_nine_by_twenty_one", "wide", "tall", "auto_2k", "auto_3k", "auto_4k",
      "square_hd");
}

// The order isn't by size: HalfK is 4 and follows FourK, which is 3, so < doesn't compare
// resolutions.
enum class CommonResolution : uint8_t { OneK, TwoK, ThreeK, FourK, HalfK, FourEightyP, SevenTwentyP, TenEightyP };
constexpr auto words_of(CommonResolution) {
  return words("one_k", "two_k", "three_k", "four_k", "half_k", "four_eighty_p", "seven_twenty_p", "ten_eighty_p");
}

// From Max to Low the numbers rise as the quality falls. Auto is 0 and isn't a level to compare.
enum class CommonQuality : uint8_t { Auto, Max, XHigh, High, Medium, Low };
constexpr auto words_of(CommonQuality) { return words("auto", "max", "xhigh", "high", "medium", "low"); }

enum class CommonBitrate : uint8_t { Normal, High };
constexpr auto words_of(CommonBitrate) { return words("normal", "high"); }

enum class CommonVideoOutputFormat : uint8_t { Mp4, Mov };
constexpr auto words_of(CommonVideoOutputFormat) { return words("mp4", "mov"); }

enum class CommonGenerationMode : uint8_t { Keyframe, Reference, Edit, Inpaint, Outpaint, Text };
constexpr auto words_of(CommonGenerationMode) {
  return words("keyframe", "reference", "edit", "inpaint", "outpaint", "text");
}

// After Auto, major keys have odd numbers and their minors the next even ones: DMajor is 3 and
// DMinor is 4.
enum class CommonMusicalKey : uint8_t {
  Auto, CMajor, CMinor, DMajor, DMinor, FMajor, FMinor, GMajor, GMinor, AMajor,
  AMinor, BMajor, BMinor,
};
constexpr auto words_of(CommonMusicalKey) {
  return words(
      "auto", "c_major", "c_minor", "d_major", "d_minor", "f_major", "f_minor", "g_major", "g_minor", "a_major",
      "a_minor", "b_major", "b_minor");
}

enum class CommonMeshOutputType : uint8_t { Normal, LowPoly, Geometry };
constexpr auto words_of(CommonMeshOutputType) { return words("normal", "low_poly", "geometry"); }

enum class CommonPolygonType : uint8_t { Triangle, Quad };
constexpr auto words_of(CommonPolygonType) { return words("triangle", "quad"); }

enum class CommonMeshQuality : uint8_t { Standard, Detailed };
constexpr auto words_of(CommonMeshQuality) { return words("standard", "detailed"); }
