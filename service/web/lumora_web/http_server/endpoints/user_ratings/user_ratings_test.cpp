/*
 * Rates entities through the HTTP endpoints and checks both the replies and the counts in the
 * database. The fixture sends a rating, builds the expected reply and reads the counts as one
 * short string, so that each step of a test is a simple text comparison. The cases cover every
 * change of rating, simultaneous clicks, single and batch reads, and refused requests.
 */
#include <latch>
#include <thread>

#include "service/web/lumora_web/testing/two_users_test.h"

namespace {

class UserRatingHandlersTest : public TwoUsersTest {
 protected:
  std::string rate(std::string_view type, std::string_view token, std::string_view value, const http::Headers& who) {
    return ask("POST", "user_rating/rate", who,
               fmt::format(R"({{"entity_type":"{}","entity_token":"{}","rating_value":"{}"}})", type, token, value));
  }
  static std::string count(int positive) {
    return fmt::format(R"({{"success":true,"new_positive_rating_count_for_entity":{}}})", positive);
  }
  // The result is "positive negative" for entity_stats and "positive negative total" for
  // tts_models. It is "none" if the table has no row for the token.
  std::string counts(std::string_view table, std::string_view token) {
    const char* sql = table == "tts_models" ? R"(
        SELECT CONCAT_WS(' ', user_ratings_positive_count, user_ratings_negative_count, user_ratings_total_count)
        FROM tts_models WHERE token = ?)"
                                            : R"(
        SELECT CONCAT_WS(' ', ratings_positive_count, ratings_negative_count)
        FROM entity_stats WHERE entity_token = ?)";
    return must(Transactor(server.db).fetch_optional<std::string>(sql, token)).value_or("none");
  }
};

TEST_F(UserRatingHandlersTest, UpdateTheCounts) {
  // Each step starts from the rating the previous one left, and together they pass through all six
  // possible changes plus a repeat. The first neutral creates no stats row, whereas later ones
  // leave a row at "0 0".
  const std::tuple<std::string_view, int, std::string_view> steps[] = {
      {"neutral", 0, "none"}, {"positive", 1, "1 0"}, {"positive", 1, "1 0"}, {"negative", 0, "0 1"},
      {"positive", 1, "1 0"}, {"neutral", 0, "0 0"},  {"negative", 0, "0 1"}, {"neutral", 0, "0 0"},
  };
  for (const auto& [value, positive, expected] : steps) {
    EXPECT_EQ(rate("media_file", "m_1", value, as_ann), count(positive)) << value;
    EXPECT_EQ(counts("entity_stats", "m_1"), expected) << value;
  }
  // Ratings of a TTS model are also summed up in its own row, which must exist first. One negative
  // and one positive vote give "1 1 2".
  server.db.insert("tts_models", {{"token", "TM:1"}, {"title", "A voice"}});
  rate("tts_model", "TM:1", "negative", as_ann);
  EXPECT_EQ(rate("tts_model", "TM:1", "positive", as_ben), count(1));
  EXPECT_EQ(counts("tts_models", "TM:1"), "1 1 2");
  // The reply counts this rating although entity_stats has no row for it, so the number is not
  // taken from there.
  EXPECT_EQ(rate("w2l_template", "WT:1", "positive", as_ann), count(1));
  EXPECT_EQ(counts("entity_stats", "WT:1"), "none");
}

// Eight threads send the same rating for one user, and only one may count.
TEST_F(UserRatingHandlersTest, RepeatedClicksCountOnce) {
  constexpr int clicks = 8;
  {
    // Releases the requests together once all eight threads are waiting. The threads are joined at
    // the end of the block, before the counts are read.
    std::latch start(clicks);
    std::vector<std::jthread> threads;
    for (int i = 0; i < clicks; ++i)
      threads.emplace_back([&] {
        start.arrive_and_wait();
        rate("media_file", "m_1", "positive", as_ann);
      });
  }
  EXPECT_EQ(counts("entity_stats", "m_1"), "1 0");
}

TEST_F(UserRatingHandlersTest, AreReadAloneAndTogether) {
  rate("media_file", "m_1", "negative", as_ann);
  // Rating something neutral without an earlier rating still stores it, which the second case
  // below tells apart from the null of an unrated file.
  rate("model_weight", "weight_1", "neutral", as_ann);
  const std::pair<std::string, std::string> cases[] = {
      {"media_file/m_1", R"({"success":true,"maybe_rating_value":"negative"})"},
      {"model_weight/weight_1", R"({"success":true,"maybe_rating_value":"neutral"})"},
      {"media_file/m_2", R"({"success":true,"maybe_rating_value":null})"},
      {"tts_result/TR:1", "400 type not yet supported"},
      {"comment/m_1", "404"},
  };
  for (const auto& [path, expected] : cases) EXPECT_EQ(ask("GET", "user_rating/view/" + path, as_ann), expected);
  EXPECT_EQ(ask("GET", "user_rating/view/media_file/m_1", as_ben), R"({"success":true,"maybe_rating_value":null})");
  // The same path gives ann 400, so this shows that the login is checked before the type.
  EXPECT_EQ(ask("GET", "user_rating/view/tts_result/TR:1", signed_out), "401");

  auto batch = [](std::string_view rating_of_the_first) {
    return fmt::format(R"({{"success":true,"ratings":[)"
                       R"({{"entity_token":"m_1","entity_type":"media_file","rating_value":"{}"}},)"
                       R"({{"entity_token":"TM:1","entity_type":"tts_model","rating_value":"neutral"}},)"
                       R"({{"entity_token":"","entity_type":"w2l_template","rating_value":"neutral"}}]}})",
                       rating_of_the_first);
  };
  // The repeated m_1 must appear once in the reply.
  const std::string path = "user_rating/batch?tokens=m_1&tokens=TM:1&tokens=m_1&tokens=";
  EXPECT_EQ(ask("GET", path, as_ann), batch("negative"));
  EXPECT_EQ(ask("GET", path, as_ben), batch("neutral"));
  EXPECT_EQ(ask("GET", path, signed_out), batch("neutral"));
  EXPECT_EQ(ask("GET", "user_rating/batch", as_ann), "400");
}

TEST_F(UserRatingHandlersTest, OfSomeEntitiesAreRejected) {
  // Signed out in both of these requests: the token prefix is checked first, and only a matching
  // token gets as far as the 401.
  EXPECT_EQ(rate("media_file", "weight_1", "positive", signed_out), "400 invalid token prefix");
  EXPECT_EQ(rate("media_file", "m_1", "positive", signed_out), "401");
  EXPECT_EQ(rate("tts_result", "TR:1", "positive", as_ann), "400 type not yet supported");
  // "good" is not one of the rating values, so the request body is refused.
  EXPECT_EQ(rate("media_file", "m_1", "good", as_ann), "400");
}

}  // namespace
