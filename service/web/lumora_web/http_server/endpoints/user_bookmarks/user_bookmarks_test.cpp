/*
 * Sends requests to the bookmark endpoints as ann, ben, an admin or a signed-out caller and
 * compares the replies, mostly as exact JSON text. The fixture wraps creating and deleting, and
 * reads the stored count straight from entity_stats, so that replies and table can be checked
 * against each other. The cases cover counting, simultaneous requests, the batch lookup, the
 * description of listed entities, who sees private ones, and paging.
 */
#include <latch>
#include <thread>

#include "service/web/lumora_web/testing/two_users_test.h"
#include "tests/testing/support.h"

namespace {

class UserBookmarkHandlersTest : public TwoUsersTest {
 protected:
  // The parts of the create reply that the tests use; ask_for() parses the reply into them.
  struct Created {
    std::string user_bookmark_token;
    uint64_t new_bookmark_count_for_entity;
  };
  // Doubled braces are how fmt writes literal ones, so the result is a plain JSON object with the
  // two values filled in.
  static std::string entity(std::string_view type, std::string_view token) {
    return fmt::format(R"({{"entity_type":"{}","entity_token":"{}"}})", type, token);
  }
  Created bookmark(std::string_view type, std::string_view token, const http::Headers& who) {
    return ask_for<Created>("POST", "user_bookmarks/create", who, entity(type, token));
  }
  // Sends as_mod for every caller, including ordinary users. The first test shows that the flag
  // alone does not let ben remove ann's bookmark.
  std::string remove(const std::string& token, const http::Headers& who) {
    return ask("POST", "user_bookmarks/delete/" + token, who, R"({"as_mod":true})");
  }
  // A result of -1 means that entity_stats has no row for the token, which is different from a row
  // with a count of 0.
  int counted(std::string_view token) {
    return must(Transactor(server.db).fetch_optional<int>(
                    "SELECT bookmark_count FROM entity_stats WHERE entity_token = ?", token))
        .value_or(-1);
  }
};

TEST_F(UserBookmarkHandlersTest, AreCountedUntilTheyAreRemoved) {
  auto first = bookmark("media_file", "m_1", as_ann);
  EXPECT_EQ(first.new_bookmark_count_for_entity, 1);
  EXPECT_EQ(bookmark("media_file", "m_1", as_ben).new_bookmark_count_for_entity, 2);
  // A second request by the same user returns the existing bookmark's token and leaves the count
  // at 2.
  EXPECT_EQ(bookmark("media_file", "m_1", as_ann).user_bookmark_token, first.user_bookmark_token);
  EXPECT_EQ(counted("m_1"), 2);

  // Each step tries to remove ann's bookmark. Ben is told it succeeded but the count stays at 2,
  // ann's first attempt lowers it to 1, and her second changes nothing, so a repeated delete is
  // not subtracted twice.
  for (const auto& [who, count] : {std::pair(as_ben, 2), {as_ann, 1}, {as_ann, 1}}) {
    EXPECT_EQ(remove(first.user_bookmark_token, who), R"({"success":true})");
    EXPECT_EQ(counted("m_1"), count);
  }
  // Bookmarking again after a delete brings back the same token instead of making a new one, and
  // it counts again.
  EXPECT_EQ(bookmark("media_file", "m_1", as_ann).user_bookmark_token, first.user_bookmark_token);
  EXPECT_EQ(counted("m_1"), 2);
  // Bookmarks of users have no entity_stats row. The reply still reports 1, so its number cannot
  // come from that table.
  EXPECT_EQ(bookmark("user", "U:1", as_ann).new_bookmark_count_for_entity, 1);
  EXPECT_EQ(counted("U:1"), -1);

  EXPECT_EQ(remove("ub_none", as_ann), "404 not found");
  EXPECT_EQ(remove(first.user_bookmark_token, signed_out), "401 unauthorized");
  // Both requests are signed out. The mismatched token gets 400 and the matching one 401, which
  // pins down that the token is checked before the session.
  EXPECT_EQ(ask("POST", "user_bookmarks/create", signed_out, entity("media_file", "weight_1")),
            "400 invalid token prefix");
  EXPECT_EQ(ask("POST", "user_bookmarks/create", signed_out, entity("media_file", "m_1")), "401 unauthorized");
}

// Six users send the same request twice each, so 12 threads compete and the count must end at 6.
TEST_F(UserBookmarkHandlersTest, SimultaneousOnesAreCountedOncePerUser) {
  constexpr int users = 6;
  {
    // The latch holds every thread until all 12 have started, to make the requests overlap as far
    // as possible. It is declared before the threads, so it outlives them.
    std::latch start(2 * users);
    // A jthread joins when it is destroyed. The enclosing block therefore ends only after all
    // requests are done, and the count is read after that.
    std::vector<std::jthread> threads;
    for (int i = 0; i < users; ++i) {
      // The lambda below copies this value, because it goes out of scope at the end of the
      // iteration while its threads may still be running.
      auto user = server.signed_in(make_user(server.db));
      for (int click = 0; click < 2; ++click)
        threads.emplace_back([&, user] {
          start.arrive_and_wait();
          bookmark("media_file", "m_1", user);
        });
    }
  }
  EXPECT_EQ(counted("m_1"), users);
}

TEST_F(UserBookmarkHandlersTest, BatchShowsWhatTheCallerBookmarked) {
  // The second bookmark is deleted right away, to check that a deleted one is reported as not
  // bookmarked.
  auto live = bookmark("media_file", "m_1", as_ann), gone = bookmark("user", "user_1", as_ann);
  remove(gone.user_bookmark_token, as_ann);
  // The last argument is raw JSON, either null or a token that already has its quotes, and
  // is_bookmarked follows from it.
  auto row = [](std::string_view token, std::string_view type, std::string_view bookmark) {
    return fmt::format(R"({{"entity_token":"{}","entity_type":"{}","is_bookmarked":{},"maybe_bookmark_token":{}}})",
                       token, type, bookmark != "null", bookmark);
  };
  auto reply = [](const std::string& first, const std::string& second) {
    return fmt::format(R"({{"success":true,"bookmarks":[{},{}]}})", first, second);
  };
  // The token m_1 is asked for twice but expected once, at its first position.
  const std::string path = "user_bookmarks/batch?tokens=m_1&tokens=user_1&tokens=m_1";
  EXPECT_EQ(ask("GET", path, as_ann),
            reply(row("m_1", "media_file", "\"" + live.user_bookmark_token + "\""), row("user_1", "user", "null")));
  // Ann's deleted bookmark still tells the batch that user_1 is a user. These callers have no such
  // row, and the type reported for the same token is w2l_template.
  for (const auto* who : {&as_ben, &signed_out})
    EXPECT_EQ(ask("GET", path, *who), reply(row("m_1", "media_file", "null"), row("user_1", "w2l_template", "null")));
  EXPECT_EQ(ask("GET", "user_bookmarks/batch", as_ann), "400");

  // Renaming the table makes the query fail for real. The name is restored before the reply is
  // examined.
  must(Transactor(server.db).execute("RENAME TABLE user_bookmarks TO mislaid"));
  auto failed = server.ask("GET", "/v1/" + path, as_ann);
  must(Transactor(server.db).execute("RENAME TABLE mislaid TO user_bookmarks"));
  EXPECT_EQ(failed.status, 500);
  EXPECT_EQ(failed.body, R"("ServerError")");
}

TEST_F(UserBookmarkHandlersTest, ListOfAUserDescribesTheEntities) {
  make_media_file(server.db,
                  {{"media_type", "png"},
                   {"public_bucket_directory_hash", "ab"},
                   {"maybe_public_bucket_extension", ".png"},
                   {"maybe_creator_user_token", ben}},
                  MediaFileToken("m_1"));
  // Deleted entities can still be bookmarked and listed. This file was removed by a moderator, and
  // the weight below by its user.
  make_media_file(server.db, {{"mod_deleted_at", "2024-05-01 12:00:00"}}, MediaFileToken("m_gone"));
  server.db.insert("model_weights", {{"token", "weight_1"},
                                     {"title", "A weight"},
                                     {"weights_type", "loRA"},
                                     {"weights_category", "image_generation"},
                                     {"creator_user_token", ben}});
  server.db.insert("model_weights", {{"token", "weight_gone"},
                                     {"title", "Removed"},
                                     {"weights_type", "loRA"},
                                     {"weights_category", "image_generation"},
                                     {"creator_user_token", ben},
                                     {"user_deleted_at", "2024-05-01 12:00:00"}});
  // Returns the "details" object of a single bookmark. The text search takes the first match in
  // the list, so there must be only one bookmark of that type at a time.
  auto details = [&](std::string_view type, std::string_view token) {
    bookmark(type, token, as_ann);
    auto reply = ask("GET", "user_bookmarks/list/user/ann?maybe_scoped_entity_type=" + std::string(type), signed_out);
    // The second bookmark() call is there to learn the token, as it returns the existing bookmark.
    // Removing it leaves an empty list for the next entity of the same type.
    remove(bookmark(type, token, as_ann).user_bookmark_token, as_ann);
    // The cut runs from the "details" key up to the created_at that follows the object, which
    // leaves out the timestamps that differ from run to run.
    auto start = reply.find(R"("details":)");
    return reply.substr(start, reply.find(R"(,"created_at")", start) - start);
  };
  const std::string ben_shown = R"("maybe_creator":{"user_token":"user_ben","username":"ben")";
  auto file = details("media_file", "m_1");
  EXPECT_THAT(file, testing::StartsWith(one_line(R"(
      "details":{"entity_type":"media_file","entity_token":"m_1","maybe_summary_text":"image media file",
      "maybe_thumbnail_url":null,"maybe_media_file_data":{"media_type":"png",
      "public_bucket_path":"/media/a/ab/ab.png","media_links":{"cdn_url":"https://cdn/media/a/ab/ab.png",)")));
  EXPECT_THAT(file, testing::HasSubstr(ben_shown));
  EXPECT_THAT(file,
              testing::EndsWith(R"("maybe_weight_data":null,"stats":{"positive_rating_count":0,"bookmark_count":1}})"));
  auto weight = details("model_weight", "weight_1");
  EXPECT_THAT(weight, testing::HasSubstr(one_line(R"(
      "maybe_summary_text":"A weight","maybe_thumbnail_url":null,"maybe_media_file_data":null,
      "maybe_weight_data":{"title":"A weight","weight_type":"loRA","weight_category":"image_generation",
      "maybe_cover_image_public_bucket_path":null,"cover":{"maybe_cover_image_public_bucket_path":null,)")));
  EXPECT_THAT(weight, testing::HasSubstr(ben_shown));

  // The two deleted entities are shown differently: the file loses its whole block, while the
  // weight keeps one made of fallback values.
  EXPECT_THAT(details("media_file", "m_gone"), testing::HasSubstr(one_line(R"(
      "maybe_summary_text":null,"maybe_thumbnail_url":null,"maybe_media_file_data":null,"maybe_weight_data":null,)")));
  EXPECT_THAT(details("model_weight", "weight_gone"), testing::HasSubstr(one_line(R"(
      "maybe_summary_text":null,"maybe_thumbnail_url":null,"maybe_media_file_data":null,
      "maybe_weight_data":{"title":"weight","weight_type":"tt2","weight_category":"text_to_speech",)")));
}

TEST_F(UserBookmarkHandlersTest, PrivateEntitiesAreOnlyListedForTheirCreatorAndStaff) {
  make_media_file(server.db, {{"maybe_creator_user_token", ben}}, MediaFileToken("m_public"));
  // This private file has no creator, so being its creator cannot make it visible, and only the
  // admin is expected to see it.
  make_media_file(server.db, {{"creator_set_visibility", "private"}}, MediaFileToken("m_nobodys"));
  // Each entry holds entity type, token, table and the name of the creator column, which is not
  // the same in all four tables.
  const std::tuple<std::string, std::string, std::string, std::string> private_things[] = {
      {"media_file", "m_1", "media_files", "maybe_creator_user_token"},
      {"model_weight", "weight_1", "model_weights", "creator_user_token"},
      {"tts_model", "TM:1", "tts_models", "creator_user_token"},
      {"tts_result", "TR:1", "tts_results", "maybe_creator_user_token"},
  };
  for (const auto& [type, token, table, creator] : private_things) {
    server.db.insert(table, {{"token", token}, {creator, ben}, {"creator_set_visibility", "private"}});
    bookmark(type, token, as_ann);
  }
  bookmark("media_file", "m_public", as_ann);
  bookmark("media_file", "m_nobodys", as_ann);

  auto as_admin = server.signed_in(make_user(server.db, {.role = "admin"}));
  // With one bookmark per page, the page count equals the number of visible bookmarks. Everyone
  // sees m_public, ben also his four private things, which makes 5, and the admin also m_nobodys,
  // which makes 6. Ann gets 1 although all the bookmarks are hers, and a broken cookie counts as
  // signed out.
  const std::pair<http::Headers, std::string> viewers[] = {
      {signed_out, "1"}, {{{"Cookie", "session=x"}}, "1"}, {as_ann, "1"}, {as_ben, "5"}, {as_admin, "6"}};
  for (const auto& [who, count] : viewers) {
    auto page = ask("GET", "user_bookmarks/list/user/ann?page_size=1", who);
    // The first page must hold an entry for every viewer, which would fail if hidden rows were
    // dropped after the page was cut.
    EXPECT_THAT(page, testing::HasSubstr(R"("entity_token":)"));
    EXPECT_THAT(page, testing::EndsWith(fmt::format(R"("pagination":{{"current":0,"total_page_count":{}}}}})", count)));
  }
}

TEST_F(UserBookmarkHandlersTest, ListsHavePages) {
  for (int i = 0; i < 30; ++i) bookmark("media_file", fmt::format("m_{}", i), as_ann);
  // Raw keeps the JSON text, so entries can be counted and the pagination compared without
  // describing their fields.
  struct Listed {
    std::vector<json::Raw> results;
    json::Raw pagination;
  };
  // The 30 bookmarks fill a default page of 25 and leave 5 for index 1. The file type filter
  // matches none, because this test creates bookmarks but no media files. An unknown user also
  // gets an empty page.
  const std::tuple<std::string, size_t, std::string> cases[] = {
      {"ann", 25, R"({"current":0,"total_page_count":1})"},
      {"ann?page_index=1", 5, R"({"current":1,"total_page_count":1})"},
      {"ann?page_size=10&sort_ascending=true", 10, R"({"current":0,"total_page_count":3})"},
      {"ann?maybe_scoped_media_file_type=png", 0, R"({"current":0,"total_page_count":0})"},
      {"nobody", 0, R"({"current":0,"total_page_count":0})"},
  };
  for (const auto& [path, size, pagination] : cases) {
    auto page = ask_for<Listed>("GET", "user_bookmarks/list/user/" + path, signed_out);
    EXPECT_EQ(page.results.size(), size) << path;
    EXPECT_EQ(page.pagination.text, pagination) << path;
  }
  EXPECT_EQ(ask("GET", "user_bookmarks/list/user/ann?page_size=0", signed_out),
            "400 page_size must be between 1 and 100");

  // Ann bookmarked m_1 in the loop above, so this also checks that ben's later bookmark comes
  // first.
  auto bens = bookmark("media_file", "m_1", as_ben);
  EXPECT_THAT(ask("GET", "user_bookmarks/list/entity/media_file/m_1", signed_out),
              testing::StartsWith(fmt::format(R"({{"success":true,"user_bookmarks":[{{"token":"{}",)"
                                              R"("user":{{"user_token":"user_ben","username":"ben",)",
                                              bens.user_bookmark_token)));
  EXPECT_EQ(ask("GET", "user_bookmarks/list/entity/poem/m_1", signed_out), "404");
}

}  // namespace
