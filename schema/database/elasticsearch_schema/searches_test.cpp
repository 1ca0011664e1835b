/*
 * Runs both searches against a local HTTP server with canned answers, and compares the requests
 * that it recorded with the expected JSON. The bodies are compared as text, so the order of the
 * clauses and keys matters here, although Elasticsearch doesn't care about it.
 */
#include <gmock/gmock.h>

#include "schema/database/elasticsearch_schema/search_media_files.h"
#include "schema/database/elasticsearch_schema/search_tts_models.h"
#include "tests/testing/stand_in.h"

namespace elasticsearch_schema {
namespace {

// The term must be a complete JSON literal with its quotes and escapes, because it is pasted in
// unchanged. It serves for all three clauses, so it fits only terms that are too short to be
// truncated.
std::string title_clauses(std::string_view field, std::string_view term) {
  return fmt::format(R"("should":[{{"fuzzy":{{"{0}":{{"value":{1},"fuzziness":2}}}}}},)"
                     R"({{"match":{{"{0}":{{"query":{1},"boost":1}}}}}},)"
                     R"({{"multi_match":{{"query":{1},"type":"bool_prefix","fields":["{0}","{0}._2gram","{0}._3gram"],)"
                     R"("boost":50}}}}])",
                     field, term);
}

TEST(SearchMediaFiles, SendsTheTitleAndTheFilters) {
  StandIn server;
  // The answer leaves out the optional fields, such as maybe_title, so this also checks that a
  // document is decoded without them.
  server.answer(
      "POST", "/media_files_v1/_search",
      {.body =
           R"({"hits":{"hits":[{"_source":{"token":"m_1","media_class":"video","media_type":"mp4",)"
           R"("public_bucket_directory_hash":"h","creator_set_visibility":"public","created_at":"2024-05-01T14:00:00+02:00",)"
           R"("updated_at":"2024-05-01T12:00:00Z","is_featured":true,"database_read_time":"2024-05-01T12:00:00Z",)"
           R"("is_deleted":false}}]}})"});
  elasticsearch::Client client{server.url()};
  auto found = search_media_files(client, {.search_term = R"(a "cat)"});
  ASSERT_TRUE(found) << found.error().display();
  ASSERT_EQ(found->size(), 1);
  EXPECT_EQ(found->at(0).media_type, MediaFileType::Mp4);
  // 14:00 at an offset of +02:00 is 12:00 in UTC, so both fields hold the same moment.
  EXPECT_EQ(found->at(0).created_at, found->at(0).updated_at);
  ASSERT_TRUE(search_media_files(client, {.search_term = "",
                                          .maybe_creator_user_token = UserToken("user_ann"),
                                          .maybe_is_featured = false,
                                          .media_classes = {MediaFileClass::Video, MediaFileClass::Image},
                                          .media_types = {MediaFileType::Mp4},
                                          .engine_categories = {MediaFileEngineCategory::Scene}}));

  auto requests = server.requests();
  EXPECT_EQ(requests[0].query, "size=30");
  EXPECT_EQ(requests[0].body, R"({"query":{"bool":{"must":[{"bool":{"must":[{"term":{"is_deleted":false}}],)" +
                                  title_clauses("maybe_title", R"("a \"cat")") + "}}]}}}");
  // The clauses follow the order of the std::set, so "image" precedes "video" although the call
  // names them the other way round.
  EXPECT_EQ(
      requests[1].body,
      R"({"query":{"bool":{"must":[{"bool":{"must":[{"term":{"is_deleted":false}},{"term":{"is_featured":false}},)"
      R"({"term":{"maybe_creator_user_token":"user_ann"}},)"
      R"({"bool":{"should":[{"term":{"media_class":"image"}},{"term":{"media_class":"video"}}]}},)"
      R"({"bool":{"should":[{"term":{"media_type":"mp4"}}]}},)"
      R"({"bool":{"should":[{"term":{"maybe_engine_category":"scene"}}]}}],)" +
          title_clauses("maybe_title", R"("")") + "}}]}}}");
}

// The limits count characters, not bytes. This letter takes three bytes in UTF-8, so 200 of them
// are 600 bytes, and a cut by bytes would show.
TEST(SearchTtsModels, ShortensLongTexts) {
  StandIn server;
  server.answer("POST", "/tts_model_v1/_search", {.body = R"({"hits":{"hits":[]}})"});
  auto letters = [](size_t count) {
    std::string text;
    while (count-- > 0) text += "\u732b";
    return text;
  };
  ASSERT_TRUE(search_tts_models({server.url()}, letters(201), std::nullopt));
  auto body = server.requests().at(0).body;
  // The quotes on both sides make the length exact: 23 or 25 letters wouldn't match.
  EXPECT_THAT(body, testing::HasSubstr(fmt::format(R"("value":"{}")", letters(24))));
  // The pattern is a variable of the loop, which fmt can't check at compile time, hence
  // fmt::runtime.
  for (auto clause : {R"("match":{{"title":{{"query":"{}")", R"("multi_match":{{"query":"{}")"})
    EXPECT_THAT(body, testing::HasSubstr(fmt::format(fmt::runtime(clause), letters(200))));
}

TEST(SearchTtsModels, MayRequireALanguage) {
  StandIn server;
  server.answer("POST", "/tts_model_v1/_search", {.body = R"({"hits":{"hits":[]}})"});
  elasticsearch::Client client{server.url()};
  ASSERT_TRUE(search_tts_models(client, "cat", std::nullopt));
  ASSERT_TRUE(search_tts_models(client, "cat", "en"));
  auto title = R"({"bool":{)" + title_clauses("title", R"("cat")") + "}}";
  auto requests = server.requests();
  // No size is sent here, unlike in the search for media files.
  EXPECT_EQ(requests[0].query, "");
  EXPECT_EQ(requests[0].body, R"({"query":{"bool":{"must":[)" + title + "]}}}");
  EXPECT_EQ(requests[1].body,
            R"({"query":{"bool":{"must":[{"match":{"ietf_primary_language_subtag":"en"}},)" + title + "]}}}");
}

}  // namespace
}  // namespace elasticsearch_schema
