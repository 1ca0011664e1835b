/*
 * Checks helpers that clean up or classify what requests contain, from titles and tokens to the
 * parts of uploaded forms. The tests call the functions directly, without a server or a database.
 * Where a table is used, each row pairs an input with its outcome.
 */
#include <gtest/gtest.h>

#include "service/web/lumora_web/http_server/web_utils/auto_product_category.h"
#include "service/web/lumora_web/http_server/web_utils/multipart_fields.h"
#include "service/web/lumora_web/http_server/web_utils/texts.h"

static std::string repeated(std::string_view text, int times) {
  std::string all;
  while (times--) all += text;
  return all;
}

TEST(TitleToUrlSlug, KeepsTheReadablePart) {
  // In the first row, the bracketed parts and "v2.1" are removed, "!!" turns into spaces that are
  // trimmed, and the gap between the two words becomes a dash. In "a [b (c [d] e", everything from
  // "(" to "]" goes, while the unclosed "[b" only loses its bracket. 50 times "語" is 150 bytes and
  // stays whole, but 150 letters are cut to 100: the limit counts characters.
  const std::pair<std::string, std::optional<std::string>> cases[] = {
      {"  Hatsune Miku (old remark) v2.1 [TT2] !! ", "hatsune-miku"},
      {"a - b", "a-b"},
      {"Snake_Case $5", "snake_case-$5"},
      {"ÉMILE\u00a0\u2003Übel", "émile-übel"},
      {"Version 2 x", "x"},
      {"Versión ٣ x", "x"},
      {"a\x01"
       "b\u0085",
       "ab"},
      {"a (b\\c) d", "a-b\\c-d"},
      {"a [b (c [d] e", "a-b-e"},
      {"a [b [c", "a-b-c"},
      {"a $*  * b *$ *", "a-$*-*-b"},
      {"end _-*$", "end-_"},
      {"!?", std::nullopt},
      {"v2", std::nullopt},
      {"", std::nullopt},
      {std::string(150, 'a'), std::string(100, 'a')},
      {repeated("語", 50), repeated("語", 50)},
  };
  for (const auto& [title, slug] : cases) EXPECT_EQ(title_to_url_slug(title), slug) << title;
}

TEST(TextContainsCjk, KnowsTheScriptsButNotTheirPunctuation) {
  for (auto text : {"abc 한", "ひ", "カ", "漢字", "ﾊ", "𠀀"}) EXPECT_TRUE(text_contains_cjk(text)) << text;
  // This punctuation lies just below the range that starts at 0x3040. For invalid bytes, U8_NEXT
  // yields a negative value, which is in no range.
  for (auto text : {"", "abc é", "。「」、", "\xff\xff", "😀"}) EXPECT_FALSE(text_contains_cjk(text)) << text;
}

TEST(FilterModelName, ShowsPublicNames) {
  EXPECT_EQ(maybe_filter_model_name("x_sad_talker_sadtalker"), "x_face_animator_faceanimator");
  EXPECT_EQ(maybe_filter_model_name("vall-e-x vallex"), "voice_designer voice_designer");
  // The search is case-sensitive, so other spellings are left alone.
  EXPECT_EQ(maybe_filter_model_name("SadTalker"), "SadTalker");
  EXPECT_EQ(maybe_filter_model_name(std::nullopt), std::nullopt);
}

TEST(AutoProductCategory, ExpandsToStoredCategories) {
  using enum MediaFileOriginProductCategory;
  using Categories = std::set<MediaFileOriginProductCategory>;
  EXPECT_EQ(expand_to_db_product_categories(AutoProductCategory::Voice), (Categories{Tts, ZsVoice, VoiceConversion}));
  EXPECT_EQ(expand_to_db_product_categories(AutoProductCategory::LivePortrait), Categories{FaceMirror});
  for (auto category : all_variants<AutoProductCategory>())
    EXPECT_FALSE(expand_to_db_product_categories(category).contains(Unknown)) << to_str(category);
  EXPECT_EQ(from_str<AutoProductCategory>("Voice").error().message, "Invalid AutoProductCategory: Voice");
}

TEST(EmptyMediaFileToken, BecomesNullopt) {
  EXPECT_EQ(empty_media_file_token_to_null(MediaFileToken("   ")), std::nullopt);
  // Trimming only serves to detect a blank token. The spaces around a real one are kept.
  EXPECT_EQ(empty_media_file_token_to_null(MediaFileToken(" m_1 ")), MediaFileToken(" m_1 "));
  EXPECT_EQ(empty_media_file_token_to_null(std::nullopt), std::nullopt);
}

TEST(MultipartFields, FilesHaveASensibleSize) {
  // Sizes from 10 bytes to 10 GiB are taken, both ends included. Size 0 is not an error, but means
  // that no file was sent.
  const std::pair<uint64_t, std::string_view> cases[] = {
      {0, "none"},   {1, "Too few bytes"},      {9, "Too few bytes"},
      {10, "taken"}, {10'737'418'240, "taken"}, {10'737'418'241, "Too many bytes"}};
  for (auto [size, outcome] : cases) {
    http::FormPart part;
    part.size = size;
    auto file = checked_multipart_file(part);
    EXPECT_EQ(!file ? file.error().message() : *file ? "taken" : "none", outcome) << size;
  }
}

TEST(MultipartFields, TreatsPlaceholderTextsAsMissing) {
  auto read = [](std::string bytes) {
    http::FormPart part;
    part.bytes = std::move(bytes);
    return read_multipart_field_as_text(part);
  };
  for (auto nothing : {"", "undefined", "none"}) EXPECT_EQ(read(nothing).value(), std::nullopt);
  // A placeholder must match exactly. Another case or a leading space makes it ordinary text,
  // which is returned unchanged.
  for (auto text : {"None", " none", "é"}) EXPECT_EQ(read(text).value(), text);
  // The byte 0xFF never occurs in UTF-8, so this is an error and not a missing value.
  EXPECT_FALSE(read("\xFF"));
}
