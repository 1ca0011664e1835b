/*
 * Passes requests built in memory to answer() and checks the status and body that come back.
 * Several handlers copy their arguments into the reply, so that one string shows how each argument
 * was read. Other tests use long requests and replies, and one calls write_reply() directly to see
 * how texts in a huge reply are shortened. The last test leaves answer() aside and checks the
 * texts of CommonWebError.
 */
#include "service/web/lumora_web/http_server/answer.h"

#include <gtest/gtest.h>

#include "lib/mysql/mysql.h"

#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"
#include "tests/testing/blocking_value.h"

using BoxToken = Token<"BoxToken", "box_", 25>;
enum class Side : uint8_t { Left, Right };
// The words are in the order of the enumerators, so left stands for Side::Left. The 404 for the
// path value up lists them.
constexpr auto words_of(Side) { return words("left", "right"); }

// Every field is optional, so an empty query is valid. A key without a field, such as other=1
// below, is ignored, but a known key that occurs twice is refused.
struct MoveBoxQuery {
  std::optional<uint8_t> steps;
  std::optional<Side> side;
  std::optional<float> speed;
};
// The tags are in the order of the alternatives: a JSON object with the key Token holds a
// BoxToken.
struct Lid : std::variant<BoxToken, std::monostate> {
  using variant::variant;
  static constexpr auto tags = words("Token", "None");
};
// Only name is required. The two optional texts have the same type but not the same limit: 65,537
// bytes are refused in maybe_description and accepted in prompt.
struct MoveBoxRequest {
  std::string name;
  std::optional<std::string> maybe_description, prompt;
  std::optional<std::vector<BoxToken>> others;
  std::optional<Lid> lid;
};
struct MoveBoxResponse {
  bool success = true;
  std::string what;
};

static Result<MoveBoxResponse, CommonWebError> move_box(Call&, PathToken<BoxToken> box, PathValue<Side> from,
                                                        Query<MoveBoxQuery> query, MoveBoxRequest request) {
  if (request.name.empty()) return fail(CommonWebError::bad_input("name is empty"));
  // Converts implicitly to a CommonWebError, which gives a 500. The text gone must not appear in
  // the body.
  if (request.name == "lost") return fail(DatabaseError{.message = "gone"});
  return MoveBoxResponse{.what = fmt::format("{} {} {} {}", *box, *from, query->steps.value_or(0), request.name)};
}

// Sends one request to the handler of the same name. The shared name isn't ambiguous in the call
// of answer(), because only the handler returns a Result and takes a Call.
static http::Response move_box(std::string side, std::string query, std::string body, std::string type) {
  http::Request request;
  request.route = "/v1/generate/box/{box}/{side}";
  request.path_values = {{"box", "box_1"}, {"side", side}};
  request.query = query;
  request.headers = {{"content-type", type}};
  request.given_body = body;
  Call call{request, *static_cast<ServerState*>(nullptr)};
  return answer(call, move_box);
}

// Arguments are read in the order of the handler's parameters, and the first invalid one decides
// the response. So the path value up gives a 404 and steps=300 an error about the query, although
// neither request has a JSON body.
TEST(Answer, TakesTheArgumentsThatTheHandlerNames) {
  // 300 doesn't fit in a uint8_t, and 1e39 is above the largest float, about 3.4e38. The name of
  // 2,097,152 letters exceeds the body limit because the JSON around it adds 11 bytes. In the list
  // of 10,001 empty strings, 21 columns precede the list, its bracket takes one, and 10,000 items
  // with their commas take 30,000, so the first item too many starts at column 30,023.
  struct {
    std::string side, query, body, type;
    int status;
    std::string answer;
  } cases[] = {
      {"left", "steps=3&other=1", R"({"name":"a"})", "application/json; charset=utf-8", 200,
       R"({"success":true,"what":"box_1 left 3 a"})"},
      {"up", "", "", "", 404, "unknown variant `up`, expected `left` or `right`"},
      {"left", "steps=300", "", "", 400, "Query deserialize error: number too large to fit in target type"},
      {"left", "speed=1e39", "", "", 400, "Query deserialize error: invalid float literal"},
      {"left", "speed=nan", "", "", 400, "Query deserialize error: invalid float literal"},
      {"left", "side=left&side=right", "", "", 400, "Query deserialize error: duplicate field `side`"},
      {"left", "", "{}", "text/plain", 400, "Content type error"},
      {"left", "", "{}", "application/json", 400, "Json deserialize error: missing field `name` at line 1 column 2"},
      {"left", "", R"({"name":")" + std::string(2'097'152, 'a') + "\"}", "application/json", 413,
       "JSON payload has exceeded limit (2097152 bytes)."},
      {"left", "", R"({"name":"a","maybe_description":")" + std::string(65536, 'd') + "\"}", "application/json", 200,
       R"({"success":true,"what":"box_1 left 0 a"})"},
      {"left", "", R"({"name":"a","prompt":")" + std::string(65537, 'd') + "\"}", "application/json", 200,
       R"({"success":true,"what":"box_1 left 0 a"})"},
      {"left", "", R"({"name":"a","maybe_description":")" + std::string(65537, 'd') + "\"}", "application/json", 400,
       R"({"success":false,"error_code":400,"error_code_str":"Bad Request","message":"maybe_description is longer than 65536 bytes"})"},
      {"left", "", R"({"name":"a","others":)" + json::write(std::vector<std::string>(10'001)) + "}", "application/json",
       400, "Json deserialize error: too many items at line 1 column 30023"},
      {"left", "", R"({"name":""})", "application/json", 400,
       R"({"success":false,"error_code":400,"error_code_str":"Bad Request","message":"name is empty"})"},
      {"left", "", R"({"name":"lost"})", "application/json", 500,
       R"({"success":false,"error_code":500,"error_code_str":"Internal Server Error"})"},
  };
  for (const auto& a : cases) {
    auto response = move_box(a.side, a.query, a.body, a.type);
    EXPECT_EQ(response.status, a.status) << a.answer;
    EXPECT_EQ(response.body, a.answer);
  }
}

struct LongReply {
  std::vector<std::string> texts;
  std::vector<BlockingValue> values;
};

// The sizes are template parameters and not arguments, so all instances have the same signature
// and the test can loop over them.
template <size_t texts, size_t values>
static Result<LongReply, CommonWebError> give_long_reply(Call&) {
  return LongReply{std::vector(texts, std::string(30'000, 'x')), std::vector<BlockingValue>(values)};
}

TEST(Answer, OtherRequestsAreServedWhileALongReplyIsWritten) {
  // A reply can be long in two ways: 2000 values without any text, or 100 texts with 3,000,000
  // bytes in total before a single value.
  for (auto handler : {give_long_reply<0, 2000>, give_long_reply<100, 1>}) {
    std::string body;
    EXPECT_TRUE(other_tasks_run_during([&] {
      http::Request request;
      Call call{request, *static_cast<ServerState*>(nullptr)};
      body = answer(call, handler).body;
    }));
    EXPECT_TRUE(body.ends_with("0]}"));
  }
}

struct LongRequest {
  std::string text;
  std::vector<BlockingValue> values;
};

static Result<MoveBoxResponse, CommonWebError> take_long_request(Call&, LongRequest) { return {}; }

TEST(Answer, OtherRequestsAreServedWhileALongOneIsRead) {
  int status = 0;
  EXPECT_TRUE(other_tasks_run_during([&] {
    http::Request request;
    request.headers = {{"content-type", "application/json"}};
    // The text precedes the value, so its 65,536 bytes are read before the BlockingValue.
    request.given_body = R"({"text":")" + std::string(65'536, 'x') + R"(","values":[0]})";
    Call call{request, *static_cast<ServerState*>(nullptr)};
    status = answer(call, take_long_request).status;
  }));
  EXPECT_EQ(status, 200);
}

struct Texts {
  std::vector<std::string> texts;
};

TEST(Answer, TruncatesLongTextsInHugeReplies) {
  // JSON writes this control character as six bytes, so each of these texts takes 360,000 bytes in
  // the reply.
  std::string controls(60'000, '\1'), tags = "<p>";
  while (tags.size() < 60'000) tags += R"(<a href="https://example.com/">a</a>)";
  auto reply_with = [&](size_t count) {
    Texts reply{std::vector(count, controls)};
    reply.texts.insert(reply.texts.end(), {tags, "short \1"});
    return json::read<Texts>(write_reply(reflect::type_of<Texts>(), &reply).body).value();
  };
  // About 1.1 MB of JSON is still returned unchanged.
  EXPECT_EQ(reply_with(3).texts, (std::vector{controls, controls, controls, tags, std::string("short \1")}));
  // 200 texts would take 72 MB. Shortening must bring the reply below 8 MiB, but keep more than 2
  // MiB of it.
  auto texts = reply_with(200).texts;
  EXPECT_LT(json::write(texts).size(), 8 << 20);
  EXPECT_GT(json::write(texts).size(), 2 << 20);
  EXPECT_EQ(texts.back(), "short \1");
  // Index 200 is the text with the links, after the 200 control texts. It may end after a whole
  // tag or after the letter inside a link, but not within a tag.
  EXPECT_TRUE(texts[200].ends_with(">") || texts[200].ends_with(">a")) << texts[200].substr(texts[200].size() - 50);
}

TEST(Answer, RemovesTrailingBlanksFromTokensOnly) {
  http::Request request;
  request.path_values = {{"box", "box_1  "}, {"name", "ann "}};
  request.headers = {{"content-type", "application/json"}};
  request.given_body = R"({"name":"a ","others":[" box_2 ","box_3"],"lid":{"Token":"box_4 "}})";
  Call call{request, *static_cast<ServerState*>(nullptr)};
  auto list = [](Call&, PathToken<BoxToken> box, PathValue<std::string> name,
                 MoveBoxRequest request) -> Result<MoveBoxResponse, CommonWebError> {
    return MoveBoxResponse{.what = fmt::format("{},{},{},{},{}", *box, *name, request.name,
                                               fmt::join(*request.others, ","), std::get<BoxToken>(*request.lid))};
  };
  // The plus sign turns the lambda into a function pointer, without which answer() can't deduce
  // its template arguments. In the result, the path's plain string has lost its trailing blank
  // too, while name in the body keeps its own, and the blank before box_2 stays.
  EXPECT_EQ(answer(call, +list).body, R"({"success":true,"what":"box_1,ann,a , box_2,box_3,box_4"})");
}

TEST(CommonWebError, ShowsItsCauseInLogsOnly) {
  // display() shows the message and the outer cause, but not the nested one, broke. The response
  // has the same body as that of any other uncaught server error.
  auto error = CommonWebError::from_error_with_message("while paying", Error("no \"money\"", Error("broke")));
  EXPECT_EQ(error.display(), "Server error: while paying: no \"money\"");
  EXPECT_EQ(error.error_response().body, CommonWebError(Error("x")).error_response().body);
  EXPECT_EQ(CommonWebError(CommonWebError::TooManyRequests).debug(), "TooManyRequests");
  EXPECT_EQ(CommonWebError::bad_input("a\"b").debug(), R"(BadInputWithSimpleMessage("a\"b"))");
}
