/*
 * Tests posting, listing and deleting comments by sending requests to a test server. The fixture's
 * helpers post a comment and return its token, or delete one and return the reply, so a test can
 * pass a token from one step to the next. Outcomes are checked in the replies and, where a reply
 * does not show them, by SQL on the comments and firehose tables.
 */
#include "service/web/lumora_web/testing/two_users_test.h"
#include "tests/testing/support.h"

namespace {

class CommentHandlersTest : public TwoUsersTest {
 protected:
  struct Created {
    std::string comment_token;
  };
  // Pastes the text into the JSON as it is, without escaping, so a quote or backslash in it would
  // break the request.
  static std::string body(std::string_view type, std::string_view token, std::string_view text) {
    return fmt::format(
        R"({{"uuid_idempotency_token":"uuid","entity_type":"{}","entity_token":"{}","comment_markdown":"{}"}})", type,
        token, text);
  }
  // Puts the comment on the entity user U:1, which is why the tests list user/U:1 to find it.
  std::string comment(std::string_view text, const http::Headers& who) {
    return ask_for<Created>("POST", "comments/new", who, body("user", "U:1", text)).comment_token;
  }
  std::string remove(const std::string& token, const http::Headers& who, std::string body = "{}") {
    return ask("POST", "comments/delete/" + token, who, std::move(body));
  }
  const http::Headers as_mod = server.signed_in(make_user(server.db, {.role = "mod"}));
};

TEST_F(CommentHandlersTest, AreShownAsSafeHtml) {
  auto token = comment(R"( *Hi* <b> [x](javascript:a) )", as_ann);
  // Gives the row fixed times so that the listing can be compared with exact text.
  must(Transactor(server.db).execute(
      "UPDATE comments SET created_at = '2024-05-01 12:00:00', updated_at = '2024-05-01 12:00:00'"));
  auto listed = ask("GET", "comments/list/user/U:1", signed_out);
  EXPECT_THAT(listed, testing::StartsWith(fmt::format(R"({{"success":true,"comments":[{{"token":"{}","user":)"
                                                      R"({{"user_token":"user_ann","username":"ann",)",
                                                      token)));
  // The posted text had a space at each end, which is trimmed before storing. The Markdown keeps
  // the raw <b>, while the rendered HTML has it escaped.
  EXPECT_THAT(listed, testing::HasSubstr(R"_("comment_markdown":"*Hi* <b> [x](javascript:a)",)_"
                                         R"("comment_rendered_html":"<p><em>Hi</em> &lt;b&gt; )"));
  EXPECT_THAT(listed, testing::Not(testing::HasSubstr(R"(href=\"javascript)")));
  EXPECT_THAT(listed, testing::HasSubstr(one_line(R"(
      "created_at":"2024-05-01T12:00:00Z","updated_at":"2024-05-01T12:00:00Z","maybe_edited_at":null,
      "user_token":"user_ann","username":"ann","user_display_name":"Ms ann","user_gravatar_hash":"hash_ann",
      "default_avatar_index":)")));
  // The event's target is the commenter, user_ann, and not the entity U:1 that the comment is on.
  EXPECT_EQ(must(Transactor(server.db).fetch_one<std::string>(
                "SELECT CONCAT_WS(' ', event_type, maybe_target_user_token, maybe_created_entity_token) "
                "FROM firehose_entries")),
            "comment_created user_ann " + token);
  // An entity type that does not parse gives 404, not an empty list.
  EXPECT_EQ(ask("GET", "comments/list/poem/U:1", signed_out), "404");
}

TEST_F(CommentHandlersTest, BannedAndAnonymousCallersCannotComment) {
  auto banned = server.signed_in(make_user(server.db, {.columns = {{"is_banned", true}}}));
  EXPECT_EQ(ask("POST", "comments/new", banned, body("media_file", "m_1", "Hi")), "401 unauthorized");
  EXPECT_EQ(ask("POST", "comments/new", signed_out, body("media_file", "m_1", "Hi")), "401 unauthorized");
  // The token's prefix is checked before the session, so this signed-out caller gets 400 where the
  // line above gets 401.
  EXPECT_EQ(ask("POST", "comments/new", signed_out, body("media_file", "weight_1", "Hi")), "400 invalid token prefix");
  EXPECT_EQ(ask("GET", "comments/list/media_file/m_1", signed_out), R"({"success":true,"comments":[]})");
}

TEST_F(CommentHandlersTest, AreDeletedByAuthorsAndModerators) {
  // The declarators are initialised from left to right, so the rows' ids follow the order 1, 2, 3
  // that the query below sorts by.
  auto first = comment("1", as_ann), second = comment("2", as_ann), third = comment("3", as_ann);
  EXPECT_EQ(remove(third, signed_out), "401 unauthorized");
  EXPECT_EQ(remove(third, as_ben, R"({"as_mod":true})"), "401 unauthorized");
  EXPECT_EQ(remove("comment_none", as_mod), "404 not found");
  // Ann is no moderator, so her as_mod is ignored and she deletes as the author; deleting again
  // also succeeds. With as_mod, a moderator's request skips the lookup of the comment, so even an
  // unknown token succeeds, unlike the 404 above.
  const std::tuple<std::string, const http::Headers&, std::string> deletions[] = {
      {first, as_ann, R"({"as_mod":true})"},
      {first, as_ann, "{}"},
      {second, as_mod, "{}"},
      {"comment_none", as_mod, R"({"as_mod":true})"},
  };
  for (const auto& [token, who, body] : deletions) EXPECT_EQ(remove(token, who, body), R"({"success":true})");
  EXPECT_EQ(must(Transactor(server.db).fetch_all<std::string>(
                "SELECT CONCAT_WS(' ', comment_markdown, IF(user_deleted_at IS NULL, '-', 'user'), "
                "IF(mod_deleted_at IS NULL, '-', 'mod')) FROM comments ORDER BY id")),
            (std::vector<std::string>{"1 user -", "2 - mod", "3 - -"}));
  struct Listed {
    std::vector<json::Raw> comments;
  };
  EXPECT_EQ(ask_for<Listed>("GET", "comments/list/user/U:1", signed_out).comments.size(), 1);
}

}  // namespace
