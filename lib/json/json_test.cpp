/*
 * Checks the JSON reader and writer on small structs whose enums, tokens, wrappers and second
 * spellings bring out the rules of the format. Accepted texts are compared by value, rejected ones
 * by their exact message and position, so a change in the order of the reader's checks can break a
 * test even if the same texts still fail. The tests share types but no state.
 */
#include "lib/json/json.h"

#include <gtest/gtest.h>

enum class Duration : uint8_t { FiveSeconds, TenSeconds };
// The words stand in the order of the enumerators, so TenSeconds, with the value 1, is
// "ten_seconds".
constexpr auto words_of(Duration) { return words("five_seconds", "ten_seconds"); }
enum class Format : uint8_t { Mp4, Mov, Webm };
constexpr auto words_of(Format) { return words("mp4", "mov", "webm"); }
using FileToken = Token<"FileToken", "f_", 30>;

namespace {

struct Frame {
  std::string text;
  bool operator==(const Frame&) const = default;
};

// The order of the fields is part of the format, because a record may also come as an array. A new
// field changes the array form and the "8 elements" in an expected message.
struct MakeVideoRequest {
  std::string uuid_idempotency_token;
  std::optional<FileToken> image_media_token;
  std::optional<Duration> duration;
  std::optional<std::vector<FileToken>> references;
  std::optional<uint8_t> count;
  std::optional<Frame> frame;
  std::optional<Format> format;
  reflect::Defaulted<double> strength = 0.5;
  // Both spellings lead to one field, so a text that has "strength" and "power" is rejected as a
  // duplicate.
  static constexpr reflect::Spelling spellings[] = {{"strength", "strength", "power"}};
  bool operator==(const MakeVideoRequest&) const = default;
};

}  // namespace

TEST(Json, ReadsARecordInEachOfItsForms) {
  MakeVideoRequest expected{"u", FileToken("f_1"), Duration::TenSeconds, {{FileToken("a"), FileToken("b")}},
                            3,   Frame{"é\n"},     std::nullopt,         2.0};
  // 5000 nested lists under an unknown key show that skipping a value has no small limit on depth.
  std::string deep(5000, '[');
  deep += std::string(5000, ']');
  // The first text is the usual form. The second has another order, the second spelling, unknown
  // keys, a word written as an object with null, and no "format", which then stays empty. The
  // third is an array, with the frame inside it as an array too.
  for (const std::string& text : std::vector<std::string>{
           R"({"uuid_idempotency_token":"u","image_media_token":"f_1","duration":"ten_seconds","references":["a","b"],)"
           R"("count":3,"frame":{"text":"\u00e9\n"},"format":null,"strength":2})",
           R"( { "power" : 2.0 , "Prompt":"x", "frame":{"text":"é\n","more":[{}, {"a":[1,-2.5e3,true]}]}, "count":3,
               "references":["a","b"], "duration":{"ten_seconds":null}, "image_media_token":"f_1",
               "uuid_idempotency_token":"u", "deep":)" +
               deep + "} ",
           R"(["u","f_1","ten_seconds",["a","b"],3,["é\n"],null,2.0])",
       }) {
    auto read = json::read<MakeVideoRequest>(text);
    ASSERT_TRUE(read) << read.error().display() << "\n" << text.substr(0, 300);
    EXPECT_EQ(*read, expected) << debug(*read);
  }
}

TEST(Json, SaysWhatIsWrongAndWhere) {
  // The column tells when an error is noticed. A second "count" is reported at the end of its key,
  // column 50, before its value is read, and counts as a duplicate although the first was null.
  // The byte \xff is at column 28 but reported at 29, once the closing quote is reached. An array
  // of two fails although later fields are optional, because the array form needs all eight.
  const std::pair<std::string_view, std::string_view> cases[] = {
      {"", "EOF while parsing a value at line 1 column 0"},
      {"{}", "missing field `uuid_idempotency_token` at line 1 column 2"},
      {"7", "invalid type: integer `7`, expected struct MakeVideoRequest at line 1 column 1"},
      {"null", "invalid type: null, expected struct MakeVideoRequest at line 1 column 4"},
      {R"({"uuid_idempotency_token":null})", "invalid type: null, expected a string at line 1 column 30"},
      {R"({"uuid_idempotency_token":"a","count":null,"count":2})", "duplicate field `count` at line 1 column 50"},
      {R"({"strength":1,"power":2})", "duplicate field `strength` at line 1 column 21"},
      {R"({"count":256})", "invalid value: integer `256`, expected u8 at line 1 column 12"},
      {R"({"count":-1})", "invalid value: integer `-1`, expected u8 at line 1 column 11"},
      {R"({"count":1.5})", "invalid type: floating point `1.5`, expected u8 at line 1 column 12"},
      {R"({"strength":1e400})", "number out of range at line 1 column 17"},
      {R"({"count":-1e400})", "number out of range at line 1 column 15"},
      {R"({"references":"a"})", R"(invalid type: string "a", expected a sequence at line 1 column 17)"},
      {R"({"duration":"x"})", "unknown variant `x`, expected `five_seconds` or `ten_seconds` at line 1 column 15"},
      {R"({"format":"x"})", "unknown variant `x`, expected one of `mp4`, `mov`, `webm` at line 1 column 13"},
      {R"({"duration":5})", "expected value at line 1 column 13"},
      {R"({"duration":{"ten_seconds":1}})", "invalid type: integer `1`, expected unit at line 1 column 28"},
      {R"({"duration":{"ten_seconds":null,"a":1}})", "expected value at line 1 column 31"},
      {R"(["u","f"])", "invalid length 2, expected struct MakeVideoRequest with 8 elements at line 1 column 9"},
      {R"(["u",null,null,null,null,null,null,1,2])", "trailing characters at line 1 column 38"},
      {R"(["u",null,null,null,null,null,null,1,])", "trailing comma at line 1 column 38"},
      {"{\"uuid_idempotency_token\":\"a\"\n  x", "expected `,` or `}` at line 2 column 3"},
      {R"({"uuid_idempotency_token":"a"} x)", "trailing characters at line 1 column 32"},
      {R"({"uuid_idempotency_token":"a",})", "trailing comma at line 1 column 31"},
      {R"({"uuid_idempotency_token")", "EOF while parsing an object at line 1 column 25"},
      {R"({"uuid_idempotency_token":"\q"})", "invalid escape at line 1 column 29"},
      {"{\"uuid_idempotency_token\":\"\xff\"}", "invalid unicode code point at line 1 column 29"},
      {R"({"skipped":[1,2)", "EOF while parsing a list at line 1 column 15"},
  };
  for (auto [text, message] : cases) {
    auto read = json::read<MakeVideoRequest>(text);
    ASSERT_FALSE(read) << text;
    EXPECT_EQ(read.error().display(), message) << text;
  }
}

TEST(Json, RepeatsOnlyTheBeginningOfALongText) {
  const std::string controls = [] {
    std::string text;
    // Six characters in the JSON text but one byte once read, so the whole string has 600,000
    // characters and stands for 100,000 bytes.
    for (int i = 0; i < 100'000; ++i) text += "\\u0001";
    return text;
  }();
  // A string is wrong for each of these fields in another way: for a list, a number, a known word
  // and a record. All four messages must cut it off with an ellipsis.
  for (auto field : {"references", "count", "duration", "frame"}) {
    auto read = json::read<MakeVideoRequest>(fmt::format(R"({{"{}":"{}"}})", field, controls));
    ASSERT_FALSE(read);
    EXPECT_LT(read.error().message.size(), 13'000u) << field;
    EXPECT_TRUE(read.error().message.contains("\u2026")) << field;
  }
}

TEST(Json, CountsTheItemsOfAllListsAndMaps) {
  using Lists = std::map<std::string, std::vector<int>>;
  // Three map entries and three list elements make six items; the empty list adds only its own
  // entry. With a limit of 5, the reader stops at the 3 in column 24, which is the sixth.
  constexpr auto text = R"({"a":[1,2],"b":[],"c":[3]})";
  Lists lists;
  EXPECT_TRUE(json::read_into(text, reflect::type_of<Lists>(), &lists, 6));
  auto read = json::read_into(text, reflect::type_of<Lists>(), &lists, 5);
  ASSERT_FALSE(read);
  EXPECT_EQ(read.error().display(), "too many items at line 1 column 24");
}

TEST(Json, ReadsTinyNumbersAsZeroAndRejectsHugeOnes) {
  // The fallback is 1, so a failed read can't pass for the expected 0.
  EXPECT_EQ(json::read<double>("1e-400").value_or(1), 0);
  EXPECT_EQ(json::read<double>("1e308").value_or(1), 1e308);
  EXPECT_EQ(json::read<float>("3.4028235e38").value_or(1), std::numeric_limits<float>::max());
  EXPECT_FALSE(json::read<double>(std::string(400, '9')));
  // This fits a double but not a float, whose limit is about 3.4e38, so the range must be checked
  // for the target type.
  EXPECT_FALSE(json::read<float>("-1e39"));
}

// The two empty texts differ when written: maybe_name becomes null, while maybe_notice is left out
// with its key.
struct Reply {
  bool success = true;
  std::optional<std::string> maybe_name;
  reflect::OmitEmpty<std::string> maybe_notice;
  std::vector<double> numbers;
  std::map<std::string, int64_t> counts;
  DateTime created_at;
  json::Raw extra;
};

TEST(Json, WritesCompactly) {
  // The numbers cover both notations: 1 and 123456789012345 get a ".0" to remain real numbers,
  // while 1e16 and 1.5e-7 keep an exponent. The raw value keeps its inner space, which shows that
  // it is copied and not formatted again.
  Reply reply{.numbers = {1, 0.1, 1e16, 1.5e-7, -2.25, 123456789012345},
              .counts = {{"a\"\x01", -5}},
              .created_at = DateTime(std::chrono::seconds(1714564800)),
              .extra = {"[1, 2]"}};
  EXPECT_EQ(json::write(reply),
            R"({"success":true,"maybe_name":null,"numbers":[1.0,0.1,1e16,1.5e-7,-2.25,123456789012345.0],)"
            R"("counts":{"a\"\u0001":-5},"created_at":"2024-05-01T12:00:00Z","extra":[1, 2]})");
}

struct ImageSource : std::variant<FileToken, Frame, std::monostate> {
  using variant::variant;
  // Tags belong to the alternatives by position, so their order must match the variant's. The
  // alternative without content is written as the bare tag "W".
  static constexpr auto tags = words("F", "Fr", "W");
};

TEST(Json, ChoiceIsTaggedWithItsAlternative) {
  const std::pair<ImageSource, std::string_view> cases[] = {
      {FileToken("f_1"), R"({"F":"f_1"})"}, {Frame{"x"}, R"({"Fr":{"text":"x"}})"}, {std::monostate(), R"("W")"}};
  for (const auto& [source, text] : cases) {
    EXPECT_EQ(json::write(source), text);
    auto read = json::read<ImageSource>(text);
    ASSERT_TRUE(read) << read.error().display();
    EXPECT_EQ(read->index(), source.index());
    EXPECT_EQ(json::write(*read), text);
  }
  // A choice needs exactly one tag, in the right case, with content that fits: "F" alone lacks its
  // token, and "W" accepts no content but null.
  const std::pair<std::string_view, std::string_view> wrong[] = {
      {R"("F")", "invalid type: unit variant, expected newtype variant at line 1 column 3"},
      {R"({"f":"f_1"})", "unknown variant `f`, expected one of `F`, `Fr`, `W` at line 1 column 4"},
      {R"({"F":null})", "invalid type: null, expected a string at line 1 column 9"},
      {R"({"F":"a","Fr":{}})", "expected value at line 1 column 8"},
      {R"({"W":1})", "invalid type: integer `1`, expected unit at line 1 column 6"},
      {"{}", "expected value at line 1 column 2"},
  };
  for (auto [text, message] : wrong) {
    auto read = json::read<ImageSource>(text);
    ASSERT_FALSE(read) << text;
    EXPECT_EQ(read.error().display(), message) << text;
  }
}

struct Rights {
  bool can_read, can_write;
};
struct Member {
  std::string name;
  // Its fields appear in the JSON as if they were declared in Member, between name and age.
  reflect::Flattened<Rights> rights;
  int age;
};

TEST(Json, WritesAFlattenedGroupIntoItsRecord) {
  constexpr auto text = R"({"name":"ann","can_read":false,"can_write":true,"age":7})";
  auto member = json::read<Member>(text);
  ASSERT_TRUE(member);
  EXPECT_FALSE(member->rights.can_read);
  EXPECT_TRUE(member->rights.can_write);
  EXPECT_EQ(json::write(*member), text);
  // In the array form the group takes two places of the outer array, not an array of its own, so
  // Member has four elements.
  EXPECT_EQ(json::write(json::read<Member>(R"(["ann", false, true, 7])").value()), text);
}
