/*
 * Sends requests to a test server as ann, ben, a moderator or nobody, then compares statuses, JSON
 * and database rows. Weights are inserted straight into the table, so no test depends on an
 * endpoint for creating them. Replies come back as text: the body on success, otherwise the status
 * and sometimes a message. Most weights have one-letter titles, which lets a short string stand
 * for a whole list, and lists normally put the weight inserted last first.
 */
#include "service/web/lumora_web/http_server/common_responses/pagination.h"
#include "service/web/lumora_web/http_server/common_responses/user_details.h"
#include "service/web/lumora_web/testing/two_users_test.h"

using testing::HasSubstr;

namespace {

constexpr std::string_view success = R"({"success":true})";

// Holds just the titles, so the same type can read list responses whose items otherwise differ in
// their fields.
struct Page {
  struct Item {
    std::string title;
  };
  std::vector<Item> results;
  // Joins the titles in the order received: "cb" means c came before b.
  std::string titles() const {
    std::string all;
    for (const auto& item : results) all += item.title;
    return all;
  }
};

class Weights : public TwoUsersTest {
 protected:
  // Inserts the weight "weight_NAME", a public voice of ann's unless the columns say otherwise.
  void weight(std::string_view name, Columns columns = {}) {
    // Columns given by the test win over these defaults. The name serves as the title too, so "a"
    // becomes weight_a with the title "a".
    server.db.insert("model_weights", with_defaults(std::move(columns), {{"token", fmt::format("weight_{}", name)},
                                                                         {"title", name},
                                                                         {"weights_type", "rvc_v2"},
                                                                         {"weights_category", "voice_conversion"},
                                                                         {"creator_user_token", ann},
                                                                         {"creator_set_visibility", "public"}}));
  }
  // JSON_ARRAY packs the chosen columns into one string, in which a null column shows up as null
  // and can be told from an empty text.
  std::string stored(std::string_view name, std::string_view columns) {
    return must(Transactor(server.db).fetch_one<std::string>(
        fmt::format("SELECT JSON_ARRAY({}) FROM model_weights WHERE token = 'weight_{}'", columns, name)));
  }
  std::string titles(const std::string& list, const http::Headers& who = {}) {
    return ask_for<Page>("GET", "weights/" + list, who).titles();
  }
  // Stores the text unchanged, which lets a test pin untidy lists.
  void pin(std::string_view tokens) { must(server.state->redis.command("SET", "pinned_weights_list", tokens)); }

  // Must stay above as_moderator, because members are initialized in the order of their
  // declaration and signing in needs this token.
  const UserToken moderator = make_user(server.db, {.role = "mod"});
  const http::Headers as_moderator = server.signed_in(moderator);
};

TEST_F(Weights, EachResponseHasItsOwnOrderOfFields) {
  auto image = make_media_file(
      server.db, {{"public_bucket_directory_hash", "abcdefg"}, {"maybe_public_bucket_extension", ".png"}});
  // Two numbers here are too big for 32 bits. The file size must come back whole, whereas the
  // usage count is one above the maximum and must come back as 4294967295.
  weight("a", {{"title", "My Voice"},
               {"maybe_ietf_language_tag", "en-GB"},
               {"maybe_ietf_primary_language_subtag", "en"},
               {"maybe_cover_image_media_file_token", image},
               {"file_size_bytes", 5'000'000'000},
               {"file_checksum_sha2", "sum"},
               {"cached_usage_count", 4'294'967'296},
               {"created_at", "2024-05-01 12:00:00"},
               {"updated_at", "2024-05-02 12:00:00"}});
  server.db.insert("entity_stats", {{"entity_type", "model_weight"},
                                    {"entity_token", "weight_a"},
                                    {"ratings_positive_count", 3},
                                    {"bookmark_count", 2}});
  pin("weight_a");
  auto path = cover_path("abcdefg", std::nullopt, ".png");
  // Built with the same helpers as the real response, so the test is about where the cover appears
  // and not about how it is made up.
  auto cover_image = LegacyCoverImageDetails::from_maybe_media_path(server.state->media_host, path,
                                                                    default_cover(ModelWeightToken("weight_a")));
  // Fills named pieces of JSON into a form, so that each expectation below spells out little more
  // than the order of the fields. In a form, doubled braces stand for literal ones: "{{{token}" is
  // an opening brace followed by the token piece.
  auto reply = [&](std::string_view form) {
    using fmt::arg;
    // fmt::runtime is needed because the form is a parameter, which fmt can't check at compile
    // time.
    return fmt::format(
        fmt::runtime(form), arg("token", R"("weight_token":"weight_a")"), arg("title", R"("title":"My Voice")"),
        arg("kind", R"("weight_type":"rvc_v2","weight_category":"voice_conversion")"),
        arg("language", R"("maybe_ietf_language_tag":"en-GB","maybe_ietf_primary_language_subtag":"en")"),
        arg("creator",
            R"("creator":)" + json::write(UserDetailsLight::from_db_fields(ann, "ann", "Ms ann", "hash_ann"))),
        arg("visibility", R"("creator_set_visibility":"public")"), arg("slug", R"("maybe_url_slug":"my-voice")"),
        arg("file", R"("file_size_bytes":5000000000,"file_checksum_sha2":"sum")"),
        arg("cover", R"("cover_image":)" + json::write(cover_image)),
        arg("path", R"("maybe_cover_image_public_bucket_path":)" + json::write(path->full_object_path())),
        arg("use", R"("stats":{"positive_rating_count":3,"bookmark_count":2},"usage_count":4294967295)"),
        arg("times", R"("created_at":"2024-05-01T12:00:00Z","updated_at":"2024-05-02T12:00:00Z")"));
  };
  EXPECT_EQ(ask("GET", "weights/weight/weight_a", signed_out),
            reply(R"({{"success":true,{token},{title},{kind},"description_markdown":"","description_rendered_html":"",)"
                  R"({language},{creator},{visibility},{file},{slug},{cover},{path},"is_featured":false,{use},)"
                  R"("version":0,{times}}})"));
  // Pinned weights come without visibility and file details.
  EXPECT_EQ(ask("GET", "weights/list_pinned", signed_out),
            reply(R"({{"success":true,"results":[{{{token},{kind},{title},{language},{slug},{creator},{cover},{path},)"
                  R"({use},{times}}}]}})"));
  EXPECT_EQ(ask("GET", "weights/by_user/ann?page_size=1", signed_out),
            reply(R"({{"success":true,"results":[{{{token},{kind},{title},{language},{creator},{visibility},{slug},)"
                  R"({file},{cover},{path},{use},{times}}}],"pagination":{{"current":0,"total_page_count":1}}}})"));
  // Only the array of results is compared, not what surrounds it. This list gives the creator's
  // names twice, once as an object and once as flat fields.
  EXPECT_THAT(ask("GET", "weights/list", signed_out),
              HasSubstr(reply(R"([{{{token},{kind},{title},{language},{slug},{path},{cover},{creator},{visibility},)"
                              R"({file},"creator_username":"ann","creator_display_name":"Ms ann",)"
                              R"("creator_email_gravatar_hash":"hash_ann",{use},{times}}}])")));
}

TEST_F(Weights, PrivateAndDeletedOnesAreHidden) {
  weight("a");
  weight("h", {{"creator_set_visibility", "hidden"}});
  weight("p", {{"creator_set_visibility", "private"}});
  weight("d", {{"user_deleted_at", "2024-05-01 12:00:00"}});
  // Sums up what one visitor sees: the statuses for the hidden, private and deleted weight, then
  // the titles listed for ann from oldest to newest, then those in the general list.
  auto seen = [&](const http::Headers& who) {
    std::string statuses;
    for (std::string name : {"h", "p", "d"})
      statuses += fmt::format("{} ", server.ask("GET", "/v1/weights/weight/weight_" + name, who).status);
    return statuses + titles("by_user/ann?sort_ascending=true", who) + " " + titles("list?username=ben", who);
  };
  // The hidden weight opens by its token but is missing from both lists. The private one is
  // refused.
  EXPECT_EQ(seen(signed_out), "200 401 404 a a");
  EXPECT_EQ(seen(as_ben), "200 401 404 a a");
  // The creator finds her own hidden and private weights under her name, yet the general list
  // still shows her only the public one.
  EXPECT_EQ(seen(as_ann), "200 200 404 ahp a");
  // A moderator can open the deleted weight by token, but neither list includes it.
  EXPECT_EQ(seen(as_moderator), "200 200 200 ahp pha");

  // Nothing has been pinned yet, and a missing list counts as an empty one.
  EXPECT_EQ(titles("list_pinned"), "");
  weight("b");
  // Spaces around tokens are ignored, and blank, unknown, hidden and deleted entries are skipped.
  // The second weight_b adds nothing, which leaves b and a once each.
  pin(" weight_b,,weight_h, weight_d ,nothing,weight_a,weight_b,");
  EXPECT_EQ(titles("list_pinned"), "ba");
}

TEST_F(Weights, ListsComeInPages) {
  for (auto name : {"a", "b", "c"}) weight(name);
  for (auto name : {"d", "e"}) weight(name, {{"weights_type", "sd_1.5"}, {"weights_category", "image_generation"}});
  struct Paged {
    PaginationCursors pagination;
  };
  auto cursors = [&](const std::string& list) { return ask_for<Paged>("GET", "weights/" + list, {}).pagination; };
  // With five weights and two to a page, the pages are "ed", "cb" and "a". The first page's cursor
  // leads to the second.
  auto second = "list?page_size=2&cursor=" + *cursors("list?page_size=2").maybe_next;
  EXPECT_EQ(titles(second), "cb");
  // Going back returns the first page in its usual order, "ed" and not "de".
  auto back = "list?page_size=2&cursor_is_reversed=true&cursor=" + *cursors(second).maybe_previous;
  EXPECT_EQ(titles(back), "ed");
  EXPECT_TRUE(cursors(back).cursor_is_reversed);
  EXPECT_EQ(titles("list?weight_type=sd_1.5"), "ed");
  // No weight has this category, so there is no next page to point to.
  EXPECT_FALSE(cursors("list?weight_category=vocoder").maybe_next);
  for (std::string query : {"cursor=nonsense", "page_size=0"}) {
    auto refusal = server.ask("GET", "/v1/weights/list?" + query);
    EXPECT_EQ(fmt::format("{} {}", refusal.status, refusal.body), "400 BadInput");
  }

  // page_index counts from 0, so index 2 is the third page, with the one weight left over.
  EXPECT_EQ(titles("by_user/ann?page_size=2&page_index=2"), "a");
  EXPECT_EQ(titles("by_user/ann?maybe_scoped_weight_category=voice_conversion"), "cba");
  EXPECT_EQ(titles("by_user/ben"), "");
  EXPECT_EQ(server.ask("GET", "/v1/weights/by_user/ann?page_size=0").status, 400);
}

TEST_F(Weights, NothingIsFeaturedOrFound) {
  weight("a");
  // Lists name their array "results", while both forms of search name it "weights".
  EXPECT_EQ(ask("GET", "weights/list_featured?page_size=3", {}), R"({"success":true,"results":[]})");
  EXPECT_EQ(ask("GET", "weights/search?search_term=a&sort_field=usage_count", {}), R"({"success":true,"weights":[]})");
  EXPECT_EQ(ask("POST", "weights/search", {}, R"({"search_term":"a"})"), R"({"success":true,"weights":[]})");
  // The search term is required.
  EXPECT_EQ(ask("GET", "weights/search", {}), "400");
  // The same body without sort_direction is accepted above, so "asc" is what gets this one
  // refused.
  EXPECT_EQ(ask("POST", "weights/search", {}, R"({"search_term":"a","sort_direction":"asc"})"), "400");
}

TEST_F(Weights, AnEditChangesOnlyTheFieldsInTheRequest) {
  // One weight of a type that takes a language, and below it one that does not.
  weight("a");
  weight("x", {{"weights_type", "sdxl"}});
  make_media_file(server.db, {}, MediaFileToken("m_image"));
  make_media_file(server.db, {{"media_type", "mp4"}}, MediaFileToken("m_video"));
  auto edit = [&](const http::Headers& who, std::string body) {
    return ask("POST", "weights/weight/weight_a", who, std::move(body));
  };
  // Including version shows whether a refused edit wrote anything.
  constexpr auto columns =
      "title, maybe_description_markdown, creator_set_visibility, maybe_cover_image_media_file_token, "
      "maybe_ietf_language_tag, maybe_ietf_primary_language_subtag, version";
  // The spaces around the values check that they are trimmed, and the odd case of the tag checks
  // that it is made canonical.
  EXPECT_EQ(edit(as_ann, R"j({"title":" New ","description_markdown":" [x](javascript:alert) ","visibility":"hidden",
                              "cover_image_media_file_token":"m_image","language_tag":" PT-br "})j"),
            success);
  EXPECT_EQ(stored("a", columns), R"j(["New", "[x](javascript:alert)", "hidden", "m_image", "pt-BR", "pt", 1])j");
  // The Markdown keeps the link as typed, while the rendered HTML must not contain its script
  // address.
  EXPECT_THAT(stored("a", "maybe_description_rendered_html"), AllOf(HasSubstr("<p>"), Not(HasSubstr("javascript"))));
  // The blank token removes the cover. The tag is ignored, and the edit still succeeds because the
  // cover changed.
  EXPECT_EQ(edit(as_moderator, R"({"cover_image_media_file_token":" ","language_tag":"tlh"})"), success);

  // The first body has two errors, and the title's is reported because it is checked first. In the
  // fourth the title is fine but must not be saved. The last two leave no column to change, and
  // the reply is 500.
  std::pair<const char*, const char*> refusals[] = {
      {R"({"title":"wetback","cover_image_media_file_token":"m_gone"})", "400 Title contains slurs"},
      {R"({"cover_image_media_file_token":"m_gone"})", "400 Media file does not exist"},
      {R"({"cover_image_media_file_token":"m_video"})", "400 Media file is the wrong type"},
      {R"({"title":"t","description_markdown":"wetback"})", "400 Description contains slurs"},
      {R"({"language_tag":"tlh"})", "500"},
      {"{}", "500"}};
  for (auto [body, refusal] : refusals) EXPECT_EQ(edit(as_ann, body), refusal);
  for (const auto& who : {as_ben, signed_out}) EXPECT_EQ(edit(who, R"({"title":"t"})"), "401");
  EXPECT_EQ(ask("POST", "weights/weight/weight_x", as_ann, R"({"language_tag":"en"})"),
            "400 Language tag is not applicable to this model type");
  // Version 2 counts only the two successful edits, so none of the refused ones reached the row.
  EXPECT_EQ(stored("a", columns), R"j(["New", "[x](javascript:alert)", "hidden", null, "pt-BR", "pt", 2])j");

  // Sends the request as an array of one element, which fills its single field by position, and
  // appends the stored cover and version to the reply.
  auto cover = [&](const http::Headers& who, std::string_view token) {
    auto reply = ask("POST", "weights/weight/weight_x/cover_image", who, fmt::format("[{}]", token));
    return reply + stored("x", "maybe_cover_image_media_file_token, version");
  };
  for (const auto& who : {as_ben, signed_out}) EXPECT_EQ(cover(who, R"("m_image")"), "401[null, 0]");
  // Here an unknown media file gives 404, where the edit endpoint gave 400.
  EXPECT_EQ(cover(as_ann, R"("m_gone")"), "404[null, 0]");
  EXPECT_EQ(cover(as_ann, R"("m_video")"), "400 Invalid media file token.[null, 0]");
  // Setting the cover this way leaves the version at 0, unlike an edit.
  EXPECT_EQ(cover(as_ann, R"("m_image")"), R"({"success":true}["m_image", 0])");
  EXPECT_EQ(cover(as_moderator, "null"), R"({"success":true}[null, 0])");
}

TEST_F(Weights, OnlyModeratorsCanRestoreDeletedOnes) {
  weight("a");
  // A weight of the moderator's own is needed because as_mod makes a difference only there.
  weight("m", {{"creator_user_token", moderator}});
  // Returns the reply if the request is refused, otherwise the marks left in the row. IF replaces
  // the times of deletion, which vary, with fixed words.
  auto set = [&](const std::string& name, const http::Headers& who, bool set_delete, bool as_mod) {
    auto body = fmt::format(R"({{"set_delete":{},"as_mod":{}}})", set_delete, as_mod);
    auto reply = ask("DELETE", "weights/weight/weight_" + name, who, body);
    if (reply != success) return reply;
    return stored(name, "IF(user_deleted_at, 'user', ''), IF(mod_deleted_at, 'mod', '')");
  };
  // Asking to act as a moderator gives no rights to someone who isn't one.
  for (const auto& who : {as_ben, signed_out}) EXPECT_EQ(set("a", who, true, true), "401");
  EXPECT_EQ(stored("a", "user_deleted_at, mod_deleted_at"), "[null, null]");
  // The flag is ignored for ann, so the mark is the creator's.
  EXPECT_EQ(set("a", as_ann, true, true), R"(["user", ""])");
  // She can't find the weight any more, hence 404 and not 401.
  EXPECT_EQ(set("a", as_ann, false, false), "404");
  // The moderator did not create this weight, so the moderator's mark is set although as_mod is
  // false. It joins the creator's mark and does not replace it.
  EXPECT_EQ(set("a", as_moderator, true, false), R"(["user", "mod"])");
  // One restore clears both marks.
  EXPECT_EQ(set("a", as_moderator, false, false), R"(["", ""])");
  EXPECT_EQ(set("m", as_moderator, true, true), R"(["", "mod"])");
  // Without as_mod the moderator acts as the creator, and the mark from the previous call remains.
  EXPECT_EQ(set("m", as_moderator, true, false), R"(["user", "mod"])");
}

}  // namespace
