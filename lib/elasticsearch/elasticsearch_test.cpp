#include "lib/elasticsearch/elasticsearch.h"

#include <gtest/gtest.h>

#include "tests/testing/stand_in.h"

// One required and one optional field, so that the tests can tell a gap that makes reading fail
// from one that doesn't: {"token":"b"} can be read, {"maybe_title":"x"} can't.
struct Document {
  std::string token;
  std::optional<std::string> maybe_title;
};

TEST(Elasticsearch, ReturnsDocumentsInOrderOrTheError) {
  StandIn server;
  elasticsearch::Client client{server.url()};
  // The hit with `_id` 3 has no `_source` and is left out, so three hits yield two documents. The
  // unknown field `x` does no harm.
  server.answer("POST", "/things_v1/_search",
                {.body = R"({"took":1,"hits":{"total":{"value":2},"hits":[{"_id":"2","_source":{"token":"b","x":[1]}},)"
                         R"({"_id":"3"},{"_id":"1","_source":{"maybe_title":"é","token":"a"}}]}})"});
  server.answer("POST", "/things_v1/_search", {.body = R"({"hits":{"hits":[]}})"});
  server.answer("POST", "/things_v1/_search", {.body = R"({"hits":{"hits":[{"_source":{"maybe_title":"x"}}]}})"});
  server.answer("POST", "/things_v1/_search", {.status = 400, .body = R"({"error":"no such index"})"});
  auto search = [&] { return elasticsearch::search<Document>(client, "things_v1", R"({"query":{}})", 30); };

  auto found = search();
  ASSERT_TRUE(found) << found.error().display();
  ASSERT_EQ(found->size(), 2);
  EXPECT_EQ((*found)[0].token, "b");
  EXPECT_EQ((*found)[1].maybe_title, "é");
  EXPECT_EQ(server.requests()[0].query, "size=30");
  EXPECT_EQ(server.requests()[0].body, R"({"query":{}})");

  EXPECT_TRUE(search()->empty());
  EXPECT_NE(search().error().display().find("missing field `token`"), std::string::npos);
  EXPECT_EQ(search().error().display(), R"(Elasticsearch returned HTTP 400: {"error":"no such index"})");
}

TEST(Elasticsearch, SkipsWhatIsNoHitButFailsOnABrokenDocument) {
  // The number is how many documents must be found, and nullopt means that the search must fail.
  // An entry that isn't an object with a `_source` is passed over, but a `_source` of null counts
  // as a document that can't be read.
  std::pair<std::string, std::optional<size_t>> cases[] = {
      {"{}", 0},
      {"null", 0},
      {R"([[[[{"token":"a"}]]]])", 0},
      {R"({"hits":null})", 0},
      {R"({"hits":{"total":1}})", 0},
      {R"({"hits":{"hits":{"_source":{"token":"a"}}}})", 0},
      {R"({"hits":{"hits":[7,null,[{"token":"a"}],{"_source":{"token":"b"}}]}})", 1},
      {R"({"hits":{"hits":[{"_source":{"token":"a"}},{"_source":null}]}})", std::nullopt},
      {R"({"hits":{"hits":[]})", std::nullopt},
      {R"({"hits":{"hits":[]}} and more)", std::nullopt},
      {"", std::nullopt},
  };
  StandIn server;
  for (const auto& [body, count] : cases) server.answer("POST", "/things_v1/_search", {.body = body});
  for (const auto& [body, count] : cases) {
    auto found = elasticsearch::search<Document>({server.url()}, "things_v1", "{}");
    EXPECT_EQ(found ? std::optional(found->size()) : std::nullopt, count) << body;
  }
}
