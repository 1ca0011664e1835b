/*
 * Checks how the comma-separated filters are read, with tables that pair a list with the set it
 * should give. The first test covers words taken as they are, the second products that expand to
 * stored categories. Both expect unknown words to be skipped without an error.
 */
#include "service/web/lumora_web/http_server/endpoints/media_files/scoped_filters.h"

#include <gtest/gtest.h>

TEST(ScopedFilters, AcceptOnlyExactWords) {
  using enum MediaFileClass;
  // Case and spaces count: Image and a leading blank match nothing, while empty words between or
  // after commas are passed over.
  const std::pair<std::optional<std::string>, std::set<MediaFileClass>> cases[] = {
      {std::nullopt, {}},
      {"", {}},
      {"image,video", {Image, Video}},
      {"video,video", {Video}},
      {"Image", {}},
      {" image", {}},
      {"image,bogus", {Image}},
      {"image,,video,", {Image, Video}},
      {"unknown,unknown", {}},
      {"unknown,video", {Unknown, Video}},
  };
  // Prints a missing list as a dash, so that a failure tells it from the empty string.
  for (const auto& [list, classes] : cases) EXPECT_EQ(get_scoped_media_classes(list), classes) << list.value_or("-");
  EXPECT_EQ(get_scoped_media_types("glb,GLB,png"), (std::set{MediaFileType::Glb, MediaFileType::Png}));
}

TEST(ScopedFilters, ProductsStandForStoredCategories) {
  using enum MediaFileOriginProductCategory;
  // The number of words says little about the number of categories: lipsync,face_animator gives
  // just one, and face_fusion none.
  const std::pair<std::string, std::set<MediaFileOriginProductCategory>> cases[] = {
      {"voice,tts", {Tts, ZsVoice, VoiceConversion}},
      {"lipsync,face_animator", {FaceAnimator}},
      {"live_portrait,vst", {FaceMirror, Vst}},
      {"face_fusion", {}},
      {"VOICE", {}},
  };
  for (const auto& [list, categories] : cases) EXPECT_EQ(get_scoped_product_categories(list), categories) << list;
}
