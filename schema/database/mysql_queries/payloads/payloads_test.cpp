/*
 * Checks the JSON form of stored payloads by reading a text into its type, writing the value back
 * and comparing the outcome with an expected text or error message. One pass covers both
 * directions: which spellings, unknown keys and nulls a reader takes, and which keys, order and
 * number format a writer produces.
 */
#include <gtest/gtest.h>

#include "lib/json/json.h"
#include "schema/database/mysql_queries/payloads/generic_inference_args.h"
#include "schema/database/mysql_queries/payloads/mail_dispatch_job_args.h"
#include "schema/database/mysql_queries/payloads/media_file_extra_info.h"
#include "schema/database/mysql_queries/payloads/prompt_inner_payload.h"

namespace mysql_queries {
namespace {

// Reads the text as a T and returns it as JSON again. On failure, returns the error message without the position.
template <class T>
std::string rewritten(std::string_view text) {
  auto read = json::read<T>(text);
  return read ? json::write(*read) : read.error().message;
}

using Case = std::pair<std::string_view, std::string_view>;
constexpr std::string_view same = "the same";

template <class T>
void expect_rewritten(std::initializer_list<Case> cases) {
  // The input is printed on failure, because all cases of a table fail at this one line.
  for (auto [text, expected] : cases) EXPECT_EQ(rewritten<T>(text), expected == same ? text : expected) << text;
}

// An absent category is written as null, while absent args vanish. Long names are read but short
// ones written, so `lipsync_animation` becomes `la`, and both spellings of a key together count as
// a duplicate. An array fills the fields by position. `ik1` is a float, so 3 becomes 3.0.
TEST(Payloads, InferenceArgsAreStoredUnderShortKeys) {
  expect_rewritten<GenericInferenceArgs>({
      {"{}", R"({"cat":null})"},
      {R"({"x":[{}],"args":{"La":{}},"inference_category":"lipsync_animation"})", R"({"cat":"la","args":{"La":{}}})"},
      {R"(["fc",null])", R"({"cat":"fc"})"},
      {R"({"cat":"la","inference_category":"la"})", "duplicate field `cat`"},
      {R"({"args":"Ft"})", "invalid type: unit variant, expected newtype variant"},
      {R"({"args":{"Ft":{"any":1}}})", R"({"cat":null,"args":{"Ft":{}}})"},
      {R"({"args":{"Ft":{},"Sv":{}}})", "expected value"},
      {R"({"cat":null,"args":{"La":{"a":{"V":"v"},"i":{"U":"mu_1"},"f":"G","p":"EC","s":false,"w":1280}}})", same},
      {R"({"args":{"La":{"i":{"T":"x"}}}})", "unknown variant `T`, expected `F` or `U`"},
      {R"({"cat":"vc","args":{"Vc":{"a":true,"fm":"h","t":-12}}})", same},
      {R"({"cat":"gs","args":{"Gs":{"ti":"T","cv":"public"}}})", same},
      {R"({"cat":"mc","args":{"Mc":{"vs":{"F":"m_1"},"ik1":3,"ik2":3}}})",
       R"({"cat":"mc","args":{"Mc":{"vs":{"F":"m_1"},"ik1":3.0,"ik2":3}}})"},
      {R"({"cat":"vf","args":{"Rr":{"vs":{"F":"m_1"},"sd":"w","se":-2147483648}}})", same},
      {R"({"cat":"bw","args":{"Es":{"c":"any","s":2.0}}})", same},
      {R"({"args":{"Ig":{}}})", "missing field `t`"},
      {R"({"cat":"ig","args":{"Ig":{"se":-1,"bc":null,"t":""}}})", same},
      {R"({"args":{"Sg":{"mf":[]}}})", R"({"cat":null,"args":{"Sg":{"sm":null,"mf":[]}}})"},
      {R"({"cat":null,"args":{"S2":{"i":"m_1","sm":1,"ski":false,"th":18446744073709551615}}})", same},
      {R"({"args":{"S2":{"sm":"m_1"}}})", R"(invalid type: string "m_1", expected u64)"},
      {R"({"cat":"lp","args":{"Lp":{"p":"m_1","d":"m_2","c":{"x":1,"y":2,"h":3,"w":4},"w":"l","wc":false}}})", same},
      {R"({"args":{"Ff":{"a":"m_1","A":1,"c":[10,20,30,40]}}})",
       R"({"cat":null,"args":{"Ff":{"a":"m_1","c":{"x":10,"y":20,"h":30,"w":40}}}})"},
      {R"({"args":{"Ff":{"c":{"x":1,"y":2,"h":3}}}})", "missing field `w`"},
  });
}

// A repeated map key keeps its last value, while a repeated field is an error. Numbers become
// 32-bit floats, so 16777217, which is 2^24 + 1, comes back as 16777216.0.
TEST(Payloads, WorkflowArgsKeepChangesOfAnyKind) {
  expect_rewritten<WorkflowArgs>({
      {R"({"w":"vst","json_modifications":{},"in":"m_1","sn":"pixel_art","tsm":0,"s":0.1,"fs":255,"fp":false})", same},
      {R"({"json_modifications":{"a":5,"a":16777217}})", R"({"json_modifications":{"a":16777216.0}})"},
      {R"({"json_modifications":{"a":true}})", same},
      {R"({"json_modifications":{"a":"b"}})", same},
      {R"({"json_modifications":{"a":[1]}})", "data did not match any variant of untagged enum NewValue"},
      {R"({"json_modifications":{"a":null}})", "data did not match any variant of untagged enum NewValue"},
      {R"({"ti":"a","ti":"b"})", "duplicate field `ti`"},
  });
}

// A variant without fields is the bare string `W`. An empty `Pr` keeps its braces, which tell it
// from absent args.
TEST(Payloads, MailArgs) {
  expect_rewritten<MailDispatchJobArgs>({
      {"{}", same},
      {R"({"a":"W"})", same},
      {R"({"a":{"Pr":{}}})", same},
      {R"({"x":1,"a":{"Pr":{"k":"\"","y":2}}})", R"({"a":{"Pr":{"k":"\""}}})"},
      {R"({"a":"X"})", "unknown variant `X`, expected `W` or `Pr`"},
  });
}

// With width -1 the tagged read fails, but the text contains `prompt`, so the untagged read
// follows. It skips `S` as an unknown key, which leaves all fields empty.
TEST(Payloads, MediaFileInfoOfOlderImagesHasNoTag) {
  expect_rewritten<MediaFileExtraInfo>({
      {R"({"F":{"a":"m_1"}})", same},
      {R"({"L":{"p":"m_1","d":"m_2"}})", same},
      {R"({"S":{"width":512,"seed":-42}})", same},
      {R"({"prompt":"cat","width":512})", R"({"S":{"prompt":"cat","width":512}})"},
      {R"({"S":{"prompt":"cat","width":-1}})", R"({"S":{}})"},
      {R"({"width":512})", "unknown variant `width`, expected one of `F`, `L`, `S`"},
      {R"({"F":{}},)", "trailing characters"},
  });
}

// Output follows the order of declaration, so `up` precedes `st` whatever the input's order. A
// null is read as absent and left out.
TEST(Payloads, PromptSettingsHaveShortAndLongKeys) {
  expect_rewritten<PromptInnerPayload>({
      {R"({"style_name":"any","strength":0.5,"used_upscaler":true,"zz":[1]})", R"({"sn":"any","up":true,"st":0.5})"},
      {R"({"fd":null,"d":1500,"uc":false})", R"({"d":1500,"uc":false})"},
      {R"({"sn":"a","style_name":"b"})", "duplicate field `sn`"},
      {R"({"fs":300})", "invalid value: integer `300`, expected u8"},
  });
  // The lookup is exact in case, and an unknown name gives no value.
  EXPECT_EQ(to_style_name("pixel_art"), StyleTransferName::PixelArt);
  EXPECT_EQ(to_style_name("PIXEL_ART"), std::nullopt);
}

}  // namespace
}  // namespace mysql_queries
