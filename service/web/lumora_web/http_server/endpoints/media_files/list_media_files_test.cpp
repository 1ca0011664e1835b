/*
 * Tests the media file lists and searches from request to response: rows go into a test database,
 * requests go through a test server, and the answers are compared as text. The helper `listed`
 * reduces a response to its tokens in order, so one string comparison checks which files are shown
 * and how they are sorted. Files get ascending creation times as they are inserted, which makes
 * the newest-first order the reverse of the insertion order. Tests of whole JSON objects take the
 * expected values from the table `file_info`.
 */
#include <gmock/gmock.h>

#include "schema/database/mysql_queries/stored_credential.h"
#include "service/web/lumora_web/http_server/common_responses/pagination.h"
#include "service/web/lumora_web/testing/test_server.h"
#include "tests/testing/stand_in.h"
#include "tests/testing/support.h"

namespace {

using testing::EndsWith;
using testing::HasSubstr;

class ListMediaFilesTest : public testing::Test {
 protected:
  // Sets the host that the expected URLs in `file_info` begin with.
  ListMediaFilesTest() { server.state->media_host = {"https://cdn", true}; }

  // Inserts a mesh that ann created. A file that is inserted later is also newer.
  uint64_t insert_file(std::string_view token, Columns columns = {}) {
    // The counter rises before it is used, so the first file is dated one second after the base
    // time and each further one another second later. No two files tie unless a test passes its
    // own times.
    DateTime created_at(std::chrono::seconds(1'700'000'000 + ++inserted_));
    // Fills in only the columns that the caller left out. A test can therefore replace a default,
    // or pass nullopt for the creator to get a file without one.
    columns = with_defaults(std::move(columns), {{"media_class", "mesh"},
                                                 {"maybe_creator_user_token", ann},
                                                 {"public_bucket_directory_hash", "ab"},
                                                 {"created_at", created_at}});
    make_media_file(server.db, std::move(columns), MediaFileToken(std::string(token)));
    // Returns the row's id because cursors are made from ids, not from tokens.
    return must(Transactor(server.db).fetch_one<uint64_t>("SELECT id FROM media_files WHERE token = ?", token));
  }
  http::Response get(const std::string& path, http::Headers headers = {}) {
    return server.ask("GET", "/v1/media_files/" + path, std::move(headers));
  }

  struct Entry {
    std::string token;
  };
  // Some lists call their array `results`, others `media_files`. With both optional, one type can
  // read them all.
  struct Reply {
    std::optional<std::vector<Entry>> results, media_files;
    std::optional<json::Raw> pagination;
  };
  // Returns the tokens in a list, or the status and the body of an error.
  std::string listed(const std::string& path, http::Headers headers = {}, json::Raw* pagination = nullptr) {
    auto response = get(path, std::move(headers));
    if (response.status != 200) return fmt::format("{} {}", response.status, response.body);
    auto reply = must(json::read<Reply>(response.body));
    // Throws if the response has no pagination, so a test that asks for it can't pass by accident.
    if (pagination) *pagination = reply.pagination.value();
    std::string tokens;
    // If `results` is absent, `media_files` has to be there, or `value()` throws.
    for (const auto& entry : reply.results ? *reply.results : reply.media_files.value())
      tokens += (tokens.empty() ? "" : " ") + entry.token;
    return tokens;
  }
  // Uses the server's own key. An id always encrypts to the same text here, which lets tests
  // compare cursors in responses with ones they make themselves.
  std::string cursor(uint64_t id) { return must(server.state->sort_key_crypto.encrypt_id(id)); }

  // The order of these members matters, as each initializer uses earlier ones: the users need the
  // server's database, and the signed-in headers need the users.
  TestServer server;
  // The username also determines the token, `user_ann`, which several tests write out. The feature
  // flag opens the explore list, which refuses other users.
  const UserToken ann =
      make_user(server.db, {.username = "ann", .columns = {{"maybe_feature_flags", "explore_media"}}});
  const http::Headers as_ann = server.signed_in(ann);
  const http::Headers as_mod = server.signed_in(
      make_user(server.db, {.username = "mod", .role = "mod", .columns = {{"maybe_feature_flags", "explore_media"}}}));

 private:
  int inserted_ = 0;
};

// The fields that lists may show of one file. A suffix after a slash names another form of the same field.
const std::map<std::string_view, std::string> file_info{
    {"token", R"("m_1")"},
    {"media_class", R"("mesh")"},
    {"project_type", R"("scene_3d")"},
    {"media_type", R"("glb")"},
    {"maybe_engine_category", R"("object")"},
    {"maybe_animation_type", R"("mixamo")"},
    {"origin", R"({"origin_category":"upload","product_category":"studio","maybe_model":{"model_type":"rvc_v2",)"
               R"("token":"weight_1","title":"Weight"}})"},
    {"origin_category", R"("upload")"},
    {"origin_product_category", R"("studio")"},
    {"maybe_origin_model_type", R"("rvc_v2")"},
    {"maybe_origin_model_token", R"("weight_1")"},
    {"public_bucket_path", R"("/media/a/ab/ab.glb")"},
    {"public_bucket_url", R"("https://cdn/media/a/ab/ab.glb")"},
    {"media_links", R"({"cdn_url":"https://cdn/media/a/ab/ab.glb","maybe_thumbnail_template":null,)"
                    R"("maybe_video_previews":null})"},
    {"cover_image", R"({"maybe_cover_image_public_bucket_path":"/media/c/cd/cd.png",)"
                    R"("maybe_cover_image_public_bucket_url":"https://cdn/media/c/cd/cd.png",)"
                    R"("maybe_links":{"cdn_url":"https://cdn/media/c/cd/cd.png",)"
                    R"("thumbnail_template":"https://cdn/cdn-cgi/image/width={WIDTH},quality=95/media/c/cd/cd.png"},)"
                    R"("default_cover":{"image_index":12,"color_index":3}})"},
    {"cover_image/none", R"({"maybe_cover_image_public_bucket_path":null,"maybe_cover_image_public_bucket_url":null,)"
                         R"("maybe_links":null,"default_cover":{"image_index":12,"color_index":3}})"},
    {"cover_image/short",
     R"({"maybe_links":{"cdn_url":"https://cdn/media/c/cd/cd.png",)"
     R"("thumbnail_template":"https://cdn/cdn-cgi/image/width={WIDTH},quality=95/media/c/cd/cd.png"},)"
     R"("default_cover":{"image_index":12,"color_index":3}})"},
    {"maybe_creator", R"({"user_token":"user_ann","username":"ann","display_name":"Ms ann","gravatar_hash":"hash_ann",)"
                      R"("default_avatar":{"image_index":24,"color_index":3}})"},
    {"stats", R"({"positive_rating_count":1,"bookmark_count":3})"},
    {"creator_set_visibility", R"("public")"},
    {"is_user_upload", "true"},
    {"is_intermediate_system_file", "false"},
    {"maybe_title", R"("Title")"},
    {"maybe_text_transcript", R"("Text")"},
    {"maybe_style_name", R"("pixel_art")"},
    {"maybe_prompt_token", R"("prompt_1")"},
    {"maybe_batch_token", R"("batch_1")"},
    {"maybe_original_filename", R"("a.glb")"},
    {"maybe_duration_millis", "5000000000"},
    {"created_at", R"("2024-05-01T12:00:00Z")"},
    {"updated_at", R"("2024-05-02T12:00:00Z")"},
};

// Builds the JSON object for a list of names, in their order, so that comparisons also notice
// fields that moved. The suffix picks the value but is not part of the key: `cover_image/short`
// looks up the short form and writes it as `cover_image`. A name that the table lacks throws.
std::string expected_info(std::string names) {
  std::string info;
  std::istringstream in(names);
  // Reading by words skips the line breaks and indentation of the raw strings.
  for (std::string name; in >> name;) {
    // Some lists call the creator `maybe_creator_user`, with the same value as `maybe_creator`.
    auto value = file_info.at(name == "maybe_creator_user" ? "maybe_creator" : name);
    info += fmt::format("{}\"{}\":{}", info.empty() ? "{" : ",", name.substr(0, name.find('/')), value);
  }
  return info + "}";
}

TEST_F(ListMediaFilesTest, EachListHasTheFieldsThatItsClientsExpect) {
  server.db.insert("prompts", {{"token", "prompt_1"}, {"maybe_other_args", R"({"sn":"pixel_art"})"}});
  server.db.insert("model_weights", {{"token", "weight_1"},
                                     {"title", "Weight"},
                                     {"weights_type", "rvc_v2"},
                                     {"weights_category", "voice_conversion"}});
  // The featured row and the Redis key below put the same file into the featured and pinned lists,
  // so a single file can be checked in every list.
  server.db.insert("featured_items", {{"entity_type", "media_file"}, {"entity_token", "m_1"}});
  server.db.insert("entity_stats", {{"entity_type", "media_file"},
                                    {"entity_token", "m_1"},
                                    {"bookmark_count", 3},
                                    {"ratings_positive_count", 1},
                                    {"ratings_negative_count", 2}});
  must(server.state->redis.command("SET", "pinned_media_files_list", "m_1"));
  // Serves as the cover of `m_1`. Being an intermediate system file keeps it out of the lists,
  // where the comparison below allows no second entry.
  insert_file("m_cover", {{"public_bucket_directory_hash", "cd"},
                          {"maybe_public_bucket_extension", ".png"},
                          {"is_intermediate_system_file", true}});
  // Fills the fields with values that differ from null, so a list that drops one is noticed. The
  // duration of 5,000,000,000 does not fit in 32 bits and shows that it isn't cut off on the way.
  insert_file("m_1", {{"media_type", "glb"},
                      {"maybe_project_type", "scene_3d"},
                      {"maybe_engine_category", "object"},
                      {"maybe_animation_type", "mixamo"},
                      {"origin_category", "upload"},
                      {"origin_product_category", "studio"},
                      {"maybe_origin_model_type", "rvc_v2"},
                      {"maybe_origin_model_token", "weight_1"},
                      {"maybe_public_bucket_extension", ".glb"},
                      {"maybe_cover_image_media_file_token", "m_cover"},
                      {"is_user_upload", true},
                      {"maybe_title", "Title"},
                      {"maybe_text_transcript", "Text"},
                      {"maybe_prompt_token", "prompt_1"},
                      {"maybe_batch_token", "batch_1"},
                      {"maybe_source_job_token", "job_1"},
                      {"maybe_origin_filename", "a.glb"},
                      {"maybe_duration_millis", 5'000'000'000},
                      {"created_at", "2024-05-01 12:00:00"},
                      {"updated_at", "2024-05-02 12:00:00"}});

  const std::string by_staff = R"(
      token media_class media_type maybe_engine_category maybe_animation_type public_bucket_path public_bucket_url
      media_links cover_image origin_category origin_product_category maybe_origin_model_type maybe_origin_model_token
      origin maybe_creator is_user_upload is_intermediate_system_file maybe_title maybe_text_transcript
      maybe_style_name maybe_duration_millis stats created_at updated_at)";
  const std::string by_user = R"(
      token media_class media_type maybe_engine_category maybe_animation_type origin origin_category
      origin_product_category maybe_origin_model_type maybe_origin_model_token public_bucket_path public_bucket_url
      media_links maybe_prompt_token cover_image creator_set_visibility is_user_upload is_intermediate_system_file
      maybe_title maybe_text_transcript maybe_style_name maybe_duration_millis stats created_at updated_at)";
  // `m_1` is an upload, so the explore list and the lists for one user have to ask for uploads.
  // The other lists show it without that.
  const std::pair<std::string, std::string> lists[] = {
      {"list?include_user_uploads=true", R"(
          token media_class media_type maybe_engine_category maybe_animation_type origin_category
          origin_product_category maybe_origin_model_type maybe_origin_model_token origin public_bucket_path
          public_bucket_url media_links cover_image maybe_creator stats creator_set_visibility is_user_upload
          is_intermediate_system_file maybe_title maybe_text_transcript maybe_style_name maybe_duration_millis
          created_at updated_at)"},
      {"list_featured", by_staff},
      {"list_pinned", by_staff},
      {"list/user/ann?include_user_uploads=true", by_user},
      {"list_v2/user/ann?include_user_uploads=true", by_user},
      {"batch/batch_1", R"(
          token media_class media_type maybe_engine_category maybe_animation_type origin origin_category
          origin_product_category maybe_origin_model_type maybe_origin_model_token public_bucket_path public_bucket_url
          media_links cover_image/none creator_set_visibility is_user_upload is_intermediate_system_file maybe_title
          maybe_text_transcript maybe_style_name maybe_duration_millis stats created_at updated_at)"},
      {"batch_gen_redux/batch_1", R"(
          token media_class media_type maybe_batch_token media_links cover_image/short maybe_creator_user
          creator_set_visibility maybe_prompt_token maybe_title maybe_original_filename maybe_duration_millis
          created_at updated_at)"},
      {"by_job/job_1", R"(
          token media_class media_type maybe_batch_token maybe_prompt_token media_links cover_image/short
          maybe_original_filename maybe_duration_millis created_at updated_at)"},
      {"mesh/list", R"(
          token media_class media_type media_links cover_image/short maybe_creator_user creator_set_visibility
          maybe_prompt_token maybe_title created_at updated_at)"},
  };
  // The brackets around the object make this fail if the list has another entry before or after
  // it.
  for (const auto& [path, names] : lists)
    EXPECT_THAT(get(path, as_ann).body, HasSubstr("[" + expected_info(names) + "]")) << path;

  // Assigning `updated_at` to itself keeps the inserted time through the update, since the
  // expected object contains it.
  must(Transactor(server.db).execute("UPDATE media_files SET media_class = 'project', updated_at = updated_at"));
  auto project = expected_info(R"(
      token media_class project_type media_type media_links cover_image/short maybe_creator_user
      creator_set_visibility maybe_title created_at updated_at)");
  // The table holds the media class from before the update. The first `mesh` in the text is that
  // value.
  project.replace(project.find("mesh"), 4, "project");
  EXPECT_THAT(get("project/list", as_ann).body, HasSubstr("[" + project + "]"));
  // The file's project type is `scene_3d`, so this filter leaves nothing, and an empty list is a
  // normal response.
  EXPECT_EQ(listed("project/list?filter_project_type=mood_board", as_ann), "");
}

TEST_F(ListMediaFilesTest, PagesFollowCursorsBothWays) {
  std::map<std::string, uint64_t> ids;
  // The tokens are single letters, which the check of the cursors below relies on when it takes
  // the first and last character of a page.
  for (std::string token : {"a", "b", "c", "d", "e"}) ids[token] = insert_file(token);
  // A cursor excludes its own file and the page leads away from it. Newest first, two files after
  // d are "c b". Reversed from c, they are "d e": the nearest comes first and the page isn't
  // sorted back to newest first. Ascending order turns this round, so reversed from c gives "b a".
  // Without a cursor, the explore list ignores the reversal and returns "e d", while the user's
  // own list starts at the other end with "a b".
  struct {
    std::string query, explored, own;  // for `own`, the direction counts even without a cursor
  } cases[] = {
      {"", "e d c b a", "e d c b a"},
      {"page_size=2", "e d", "e d"},
      {"page_size=2&cursor=" + cursor(ids["d"]), "c b", "c b"},
      {"page_size=2&cursor_is_reversed=true&cursor=" + cursor(ids["c"]), "d e", "d e"},
      {"sort_ascending=true&page_size=2", "a b", "a b"},
      {"sort_ascending=true&cursor_is_reversed=true&cursor=" + cursor(ids["c"]), "b a", "b a"},
      {"page_size=2&cursor_is_reversed=true", "e d", "a b"},
      {"page_size=0", "", ""},
      {"cursor=" + cursor(ids["a"]), "", ""},
  };
  for (const auto& c : cases) {
    for (const auto& [path, expected] : {std::pair("list?", c.explored), {"mesh/list?", c.own}}) {
      SCOPED_TRACE(path + c.query);
      json::Raw pagination;
      EXPECT_EQ(listed(path + c.query, as_ann, &pagination), expected);
      // The flag is echoed as it was sent, even where it had no effect because there was no
      // cursor.
      PaginationCursors cursors{.cursor_is_reversed = c.query.contains("cursor_is_reversed")};
      // The next cursor is the page's last file and the previous one its first, also when
      // reversed: "d e" gives e as next and d as previous. An empty page has neither.
      if (!expected.empty()) {
        cursors.maybe_next = cursor(ids[expected.substr(expected.size() - 1)]);
        cursors.maybe_previous = cursor(ids[expected.substr(0, 1)]);
      }
      EXPECT_EQ(pagination.text, json::write(cursors));
    }
  }
  // A garbled cursor is reported only to users who may see the list. Without a session the answer
  // is 401, which shows that access is checked first.
  for (std::string path : {"list", "mesh/list", "project/list"}) {
    EXPECT_THAT(listed(path + "?cursor=garbled", as_ann), HasSubstr("Invalid pagination cursor."));
    EXPECT_THAT(listed(path + "?cursor=garbled"), testing::StartsWith("401"));
  }
}

TEST_F(ListMediaFilesTest, PagesAreNumberedAndCounted) {
  // Sharing one batch and one creator makes all three numbered lists return the same files.
  for (std::string token : {"a", "b", "c", "d"}) insert_file(token, {{"maybe_batch_token", "batch_1"}});
  // `counted` is for the lists with a total, `continued` for the second version. The total is 4
  // divided by the page size, rounded down, plus 1: 3 for size 2, and 2 for size 3. The second
  // version instead says that the last two files have no successor, and that three of the four do.
  struct {
    std::string query, expected, counted, continued;
  } cases[] = {
      {"", "d c b a", R"({"current":0,"total_page_count":1})", R"({"current":0,"has_more":false})"},
      {"page_size=2&page_index=1", "b a", R"({"current":1,"total_page_count":3})", R"({"current":1,"has_more":false})"},
      {"page_size=3&sort_ascending=true", "a b c", R"({"current":0,"total_page_count":2})",
       R"({"current":0,"has_more":true})"},
      {"page_size=1&page_index=18446744073709551615", "", R"({"current":18446744073709551615,"total_page_count":5})",
       R"({"current":18446744073709551615,"has_more":false})"},
  };
  for (const auto& c : cases) {
    for (const auto& [path, expected] :
         {std::pair("list/user/ann?", c.counted), {"batch/batch_1?", c.counted}, {"list_v2/user/ann?", c.continued}}) {
      json::Raw pagination;
      // Sent without a session, so these lists have to work for strangers as well.
      EXPECT_EQ(listed(path + c.query, {}, &pagination), c.expected) << path << c.query;
      EXPECT_EQ(pagination.text, expected) << path << c.query;
    }
  }
  // Numbered pages refuse a size of 0, whereas the lists with cursors answer it with an empty
  // page. The index 2^63 times the size 2 is 2^64, one more than 64 bits can hold, so the start of
  // that page can't be expressed. The largest index in the cases above is accepted because its
  // size is 1.
  for (std::string path : {"list/user/ann", "batch/batch_1", "list_v2/user/ann"}) {
    EXPECT_THAT(listed(path + "?page_size=0"), HasSubstr("page_size must be between 1 and 100"));
    EXPECT_THAT(listed(path + "?page_size=2&page_index=9223372036854775808"), HasSubstr("page_index is too large"));
  }
  // The same size is an error in the second version and accepted by the first.
  EXPECT_THAT(listed("list_v2/user/ann?page_size=101"), HasSubstr("page_size must be between 1 and 100"));
  EXPECT_EQ(listed("list/user/ann?page_size=101"), "d c b a");
  // The batch list parses this filter without applying it: a known type changes nothing, but an
  // unknown one is still an error.
  EXPECT_EQ(listed("batch/batch_1?filter_media_type=glb"), "d c b a");
  EXPECT_THAT(listed("batch/batch_1?filter_media_type=bogus"), testing::StartsWith("400"));
}

TEST_F(ListMediaFilesTest, APageHasAtMostAThousandFiles) {
  // The values are SQL expressions, which is why the text among them has quotes of its own. `seq`
  // differs in every row and keeps the tokens unique.
  server.db.insert_many("media_files", 1001,
                        {{"token", "CONCAT('m_', seq)"},
                         {"media_class", "'mesh'"},
                         {"media_type", "'glb'"},
                         {"origin_category", "'upload'"},
                         {"origin_product_category", "'studio'"},
                         {"creator_set_visibility", "'public'"},
                         {"maybe_batch_token", "'batch_1'"},
                         {"maybe_creator_user_token", "'user_ann'"}});
  // Tokens are joined by single spaces, so 999 spaces mean 1000 files. The size of 1001 is lowered
  // to that limit, not refused.
  for (std::string path : {"list", "mesh/list", "list/user/ann", "batch/batch_1"})
    EXPECT_EQ(std::ranges::count(listed(path + "?page_size=1001", as_ann), ' '), 999) << path;
}

TEST_F(ListMediaFilesTest, ShowWhatTheViewerMaySee) {
  // Puts every file into one batch and one job, so that what a case leaves out is due to the
  // viewer and the filters.
  const Columns batch{{"maybe_batch_token", "batch_1"}, {"maybe_source_job_token", "job_1"}};
  auto insert = [&](std::string_view token, Columns columns) {
    columns.insert(columns.end(), batch.begin(), batch.end());
    insert_file(token, std::move(columns));
  };
  // Most lists return these newest first, so their expectations read from the bottom up. The redux
  // batch list and the list by job keep the order of insertion.
  insert("public", {});
  insert("private", {{"creator_set_visibility", "private"}});
  insert("upload", {{"is_user_upload", true}, {"media_type", "scene_ron"}});
  insert("workflow", {{"origin_product_category", "workflow"}, {"maybe_engine_category", "scene"}});
  insert("deleted", {{"mod_deleted_at", "2024-01-01"}});
  insert("ben's", {{"maybe_creator_user_token", make_user(server.db, {.username = "ben"})}, {"media_class", "splat"}});
  // This role is given just the permission to delete others' results, which is what makes the
  // deleted file appear in the redux batch list.
  server.db.insert("user_roles", {{"slug", "cleaner"}, {"can_delete_other_users_tts_results", true}});
  // The table gets the stored form of the key, while requests send the key itself.
  server.db.insert("api_keys", {{"owner_user_token", ann}, {"api_key", mysql_queries::stored_credential("key_ann")}});

  const auto as_ben = server.signed_in(UserToken("user_ben"));
  const auto as_cleaner = server.signed_in(make_user(server.db, {.role = "cleaner"}));
  // Explore hides ann's private file from ann but shows it to a moderator, while her own page
  // shows it to both. Uploads are missing from those lists unless asked for, but batches, jobs and
  // the class lists include them. An unknown engine category next to a valid one is ignored, and
  // an unknown username gives an empty list instead of an error. For the shared job, ann and ben
  // each get only their own files.
  struct {
    std::string path;
    http::Headers viewer;
    std::string expected;
  } cases[] = {
      {"list", as_ann, "ben's workflow public"},
      {"list", as_mod, "ben's workflow private public"},
      {"list?include_user_uploads=true&filter_media_type=scene_ron", as_ann, "upload"},
      {"list?filter_media_classes=splat", as_ann, "ben's"},
      {"list?filter_engine_categories=scene,bogus", as_ann, "workflow"},
      {"list/user/ann", {}, "workflow public"},
      {"list/user/ann", as_ben, "workflow public"},
      {"list/user/ann", as_ann, "workflow private public"},
      {"list_v2/user/ann", as_mod, "workflow private public"},
      {"list_v2/user/ann?include_user_uploads=true", {}, "workflow upload public"},
      {"list_v2/user/nobody", {}, ""},
      {"batch/batch_1", {}, "ben's workflow upload public"},
      {"batch_gen_redux/batch_1", as_ann, "public private upload workflow ben's"},
      {"batch_gen_redux/batch_1", as_cleaner, "public private upload workflow deleted ben's"},
      {"mesh/list", as_ann, "workflow upload private public"},
      {"splat/list", as_ann, ""},
      {"splat/list", as_ben, "ben's"},
      {"by_job/job_1", as_ann, "public private upload workflow"},
      {"by_job/job_1", {{"Authorization", "Bearer key_ann"}}, "public private upload workflow"},
      {"by_job/job_1", as_ben, "ben's"},
  };
  for (const auto& c : cases) EXPECT_EQ(listed(c.path, c.viewer), c.expected) << c.path;
  // These lists need a known user, unlike the batches and the pages of one user.
  for (std::string path : {"list", "splat/list", "by_job/job_1"}) EXPECT_EQ(get(path).status, 401) << path;
  // Ben is signed in but lacks the feature flag for exploring, which gives the same status as
  // having no session.
  EXPECT_EQ(get("list", as_ben).status, 401);
}

TEST_F(ListMediaFilesTest, BatchesShowPrivateFilesToTheirCreatorsAndToStaff) {
  const AnonymousVisitorTrackingToken visitor("avt_1");
  // Ann's files carry the visitor token as well. The cases below show that it opens only the file
  // without a user: the visitor sees "visitor's" but not "ann's", although both have the same
  // visitor token.
  const Columns of_ann{{"maybe_creator_user_token", ann}, {"maybe_creator_anonymous_visitor_token", visitor}},
      of_visitor{{"maybe_creator_user_token", std::nullopt}, {"maybe_creator_anonymous_visitor_token", visitor}},
      of_anyone{{"maybe_creator_user_token", std::nullopt}};
  // Hidden files count as visible to everyone who has the batch token. Only private ones depend on
  // the viewer.
  const std::tuple<const char*, const char*, Columns> files[] = {{"public", "public", of_ann},
                                                                 {"hidden", "hidden", of_ann},
                                                                 {"ann's", "private", of_ann},
                                                                 {"visitor's", "private", of_visitor},
                                                                 {"nobody's", "private", of_anyone}};
  // Copies each tuple, so its columns can be extended and moved while the table stays constant.
  for (auto [token, visibility, columns] : files) {
    columns.insert(columns.end(), {{"creator_set_visibility", visibility}, {"maybe_batch_token", "batch_1"}});
    insert_file(token, std::move(columns));
  }
  server.db.insert("user_roles", {{"slug", "cleaner"}, {"can_delete_other_users_tts_results", true}});
  const auto cleaner = make_user(server.db, {.role = "cleaner"});
  for (const auto& [owner, key] : {std::pair(ann, "key_ann"), {cleaner, "key_cleaner"}})
    server.db.insert("api_keys", {{"owner_user_token", owner}, {"api_key", mysql_queries::stored_credential(key)}});
  // The expiry is set from the current time, so the session is still valid whenever the test runs.
  server.db.insert("mcp_sessions", {{"user_token", ann},
                                    {"private_session_token", mysql_queries::stored_credential("mcp_session_ann")},
                                    {"expires_at", utc_now() + std::chrono::hours(1)}});

  const auto as_visitor = server.visitor(visitor);
  // Joins both cookies in one header, as a browser sends them, so that a request carries the user
  // and the visitor at once.
  const http::Headers ann_in_same_browser{
      {"Cookie", fmt::format("{}; {}", *as_ann.get("Cookie"), *as_visitor.get("Cookie"))}};
  // An `Authorization` header that holds no key of ours must not keep the session cookie from
  // being used.
  auto ann_with_bad_key = as_ann;
  ann_with_bad_key.add("Authorization", "Basic c3RhZ2luZw==");
  // Programs may send their key with or without `Bearer`. An invalid key is not an error here and
  // leaves the viewer a stranger.
  const struct {
    const char* viewer;
    http::Headers headers;
    std::string expected;
  } cases[] = {
      {"a stranger", {}, "public hidden"},
      {"another user", server.signed_in(make_user(server.db)), "public hidden"},
      {"a program with an invalid key", {{"Authorization", "key_none"}}, "public hidden"},
      {"the creator", as_ann, "public hidden ann's"},
      {"the creator, behind a proxy's login", ann_with_bad_key, "public hidden ann's"},
      {"the creator's program", {{"Authorization", "Bearer key_ann"}}, "public hidden ann's"},
      {"the creator's MCP session", {{"Authorization", "mcp_session_ann"}}, "public hidden ann's"},
      {"the visitor", as_visitor, "public hidden visitor's"},
      {"the visitor after signing up", ann_in_same_browser, "public hidden ann's visitor's"},
      {"a moderator", as_mod, "public hidden ann's visitor's nobody's"},
      {"a program of staff", {{"Authorization", "key_cleaner"}}, "public hidden ann's visitor's nobody's"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.viewer);
    EXPECT_EQ(listed("batch_gen_redux/batch_1", c.headers), c.expected);
    json::Raw pagination;
    // With the oldest first, the first page is the public file for every viewer, so only the page
    // count can differ.
    EXPECT_EQ(listed("batch/batch_1?page_size=1&sort_ascending=true", c.headers, &pagination), "public");
    // A list of n files has n - 1 spaces, and pages of one file count as n + 1, hence 2 plus the
    // spaces. A stranger with 2 visible files gets 3. The total thus covers only what the viewer
    // may see and does not give away that private files exist.
    EXPECT_EQ(pagination.text,
              fmt::format(R"({{"current":0,"total_page_count":{}}})", 2 + std::ranges::count(c.expected, ' ')));
    EXPECT_EQ(listed("batch/batch_1?sort_ascending=true", c.headers), c.expected);
  }
}

// Checks that the studio restriction removes files from a page that was already read, and that
// users with access still get everything.
TEST_F(ListMediaFilesTest, StudioFilesCanBeLimitedToUsersWithAccess) {
  for (std::string type : {"png", "scene_ron", "glb"})
    insert_file(type, {{"media_type", type}, {"maybe_batch_token", "batch_1"}});
  // Tells the two checks apart: the batch list removes this file for its product, while the list
  // for one user looks at the format and keeps it.
  insert_file("mocap", {{"origin_product_category", "mocap"}, {"maybe_batch_token", "batch_1"}});
  const auto artist = server.signed_in(make_user(server.db, {.columns = {{"can_access_studio", true}}}));
  // Turns the restriction on. Without it, the other tests see studio files as any user.
  server.state->feature_flags.force_session_studio_flag = true;
  for (const auto& viewer : {http::Headers(), as_ann}) {
    json::Raw pagination;
    // The newest three files are mocap, glb and scene_ron. Two of them are removed and the page
    // isn't filled up, so png is still left for the next page.
    EXPECT_EQ(listed("list/user/ann?page_size=3", viewer, &pagination), "mocap");
    // The count includes the removed files: 4 / 3 + 1 = 2.
    EXPECT_EQ(pagination.text, R"({"current":0,"total_page_count":2})");
    // The batch list keeps scene_ron, which the list above removed, and drops glb and mocap.
    EXPECT_EQ(listed("batch/batch_1", viewer), "scene_ron png");
  }
  EXPECT_EQ(listed("list_v2/user/ann", artist), "mocap glb scene_ron png");
  EXPECT_EQ(listed("batch/batch_1", artist), "mocap glb scene_ron png");
}

TEST_F(ListMediaFilesTest, FeaturedFilesAreCachedPerQuery) {
  auto feature = [&](std::string_view token, Columns columns) {
    insert_file(token, std::move(columns));
    server.db.insert("featured_items", {{"entity_type", "media_file"}, {"entity_token", token}});
  };
  // Featured uploads are shown without asking for them, unlike in the explore list.
  feature("speech", {{"origin_product_category", "tts"}, {"is_user_upload", true}});
  feature("image", {});
  feature("private", {{"creator_set_visibility", "private"}});
  auto first = get("list_featured");
  // The header `x-sieve` appears only on responses from the cache, so its absence shows that this
  // one was computed.
  EXPECT_EQ(first.headers.get("x-sieve"), std::nullopt);
  // Featured between two equal requests. The second body has to match the first one, which proves
  // that it came from the cache and not from a new query.
  feature("newer", {});
  auto second = get("list_featured");
  EXPECT_EQ(second.headers.get("x-sieve"), "true");
  EXPECT_EQ(second.headers.get("content-type"), "application/json");
  EXPECT_EQ(second.body, first.body);
  EXPECT_EQ(listed("list_featured"), "image speech");
  // Another query string has its own cache entry, so this request reads the database and finds the
  // newer file.
  EXPECT_EQ(listed("list_featured?page_size=25"), "newer image speech");
  EXPECT_EQ(listed("list_featured?filter_products=voice"), "speech");
  // Asked twice, because the second request must report the error too and not return something
  // cached.
  for (int i = 0; i < 2; ++i)
    EXPECT_THAT(listed("list_featured?cursor=garbled"), HasSubstr("Invalid pagination cursor."));
}

TEST_F(ListMediaFilesTest, PinnedFilesComeInTheOrderOfTheirList) {
  // Redis has no list yet. That counts as an empty list, not as a failure.
  EXPECT_EQ(listed("list_pinned"), "");
  for (std::string token : {"a", "b", "c"}) insert_file(token, {{"creator_set_visibility", "hidden"}});
  insert_file("deleted", {{"user_deleted_at", "2024-01-01"}});
  insert_file("private", {{"creator_set_visibility", "private"}});
  // Covers what a list written by hand may contain. Spaces around a token are dropped, and blank
  // entries, unknown tokens, deleted files and private files are skipped. The repeated c appears
  // once, at its first place, which leaves "c a".
  must(server.state->redis.command("SET", "pinned_media_files_list", " c, ,private,a,deleted,c,none,"));
  EXPECT_EQ(listed("list_pinned"), "c a");
  // Even the creator doesn't get the private file here.
  EXPECT_EQ(listed("list_pinned", as_ann), "c a");
  // Points the pool at a Redis that can't be reached. Unlike a missing key, this has to fail and
  // not look like an empty list.
  server.state->redis = redis::Pool({.url = "redis://127.0.0.1:1"});
  EXPECT_EQ(get("list_pinned").status, 500);
}

TEST_F(ListMediaFilesTest, SearchesShowWhatTheIndexFinds) {
  // Takes the place of Elasticsearch: it returns prepared hits whatever the query, and records the
  // requests so that the queries can be checked at the end.
  StandIn index;
  server.state->elasticsearch.url = index.url();
  // The first hit also exists in the database, with a different thumbnail version. The second
  // exists only in the index and has no creator or cover.
  index.answer("POST", "/media_files_v1/_search", {.body = R"({"hits":{"hits":[{"_source":
      {"token":"m_video","media_class":"video","media_type":"mp4","public_bucket_directory_hash":"ab",
       "maybe_public_bucket_extension":".mp4","creator_set_visibility":"private","created_at":"2024-05-01T12:00:00Z",
       "maybe_cover_image_public_bucket_hash":"cd","maybe_cover_image_public_bucket_extension":".png",
       "maybe_creator_user_token":"user_ann","maybe_creator_username":"ann","maybe_creator_display_name":"Ms ann",
       "maybe_creator_gravatar_hash":"hash_ann","maybe_title":"Fox","is_user_upload":true,
       "updated_at":"2024-05-02T12:00:00Z","is_featured":true,"database_read_time":"2024-05-01T12:00:00Z",
       "is_deleted":false}},{"_source":
      {"token":"m_gone","media_class":"video","media_type":"mp4","public_bucket_directory_hash":"ef",
       "maybe_public_bucket_extension":".mp4","creator_set_visibility":"public","created_at":"2024-05-01T12:00:00Z",
       "updated_at":"2024-05-02T12:00:00Z","is_featured":false,"database_read_time":"2024-05-01T12:00:00Z",
       "is_deleted":false}}]}})"});
  // The version comes from the database, not from the index. It gives this file a `.webp`
  // thumbnail, while `m_gone`, which has no row, gets `.gif`.
  insert_file("m_video", {{"maybe_thumbnail_version", 2}});

  auto found = get("search_session?search_term=fox&filter_media_classes=video", as_ann).body;
  EXPECT_THAT(found, testing::StartsWith(one_line(R"(
      {"success":true,"results":[{"token":"m_video","media_class":"video","media_type":"mp4",
      "maybe_engine_category":null,"maybe_animation_type":null,"public_bucket_path":"/media/a/ab/ab.mp4",
      "public_bucket_url":"https://cdn/media/a/ab/ab.mp4","media_links":{"cdn_url":"https://cdn/media/a/ab/ab.mp4",)")));
  EXPECT_THAT(found, HasSubstr(R"("animated":"https://cdn/media/a/ab/ab.mp4-thumb.webp")"));
  EXPECT_THAT(found, HasSubstr(R"("animated":"https://cdn/media/e/ef/ef.mp4-thumb.gif")"));
  // The first 60 characters reach exactly to the end of the cover's bucket path, so nothing after
  // it is compared.
  EXPECT_THAT(found, HasSubstr("\"cover_image\":" + file_info.at("cover_image").substr(0, 60)));
  EXPECT_THAT(found, HasSubstr("\"maybe_creator\":" + file_info.at("maybe_creator") + one_line(R"(
      ,"creator_set_visibility":"private","is_featured":true,"is_user_upload":true,"is_intermediate_system_file":false,
      "maybe_title":"Fox","created_at":"2024-05-01T12:00:00Z","updated_at":"2024-05-02T12:00:00Z"})")));
  // Fields that the hit lacks become null or false. This is the last entry, so the end of the
  // response is checked too.
  EXPECT_THAT(found, EndsWith(one_line(R"(
      "maybe_creator":null,"creator_set_visibility":"public","is_featured":false,"is_user_upload":false,
      "is_intermediate_system_file":false,"maybe_title":null,"created_at":"2024-05-01T12:00:00Z",
      "updated_at":"2024-05-02T12:00:00Z"}]})")));
  EXPECT_EQ(listed("search_featured?search_term="), "m_video m_gone");

  // The index may not know yet that a file was made private or deleted.
  const std::string all = "m_video m_gone";
  // Each change applies on top of the one before, so the third makes the file public again and the
  // fourth lifts the moderator's deletion before it sets the user's. Making the file private
  // removes it from the featured search but not from its creator's own search. Either kind of
  // deletion removes it from both. `m_gone` has no row that could rule it out, so it stays.
  for (auto [change, featured, own] :
       {std::tuple("creator_set_visibility = 'hidden'", all, all),
        {"creator_set_visibility = 'private'", "m_gone", all},
        {"creator_set_visibility = 'public', mod_deleted_at = NOW()", "m_gone", "m_gone"},
        {"mod_deleted_at = NULL, user_deleted_at = NOW()", "m_gone", "m_gone"}}) {
    // Needs no condition, because `m_video` is the only row in the table.
    must(Transactor(server.db).execute(fmt::format("UPDATE media_files SET {}", change)));
    EXPECT_EQ(listed("search_featured?search_term="), featured) << change;
    EXPECT_EQ(listed("search_session?search_term=", as_ann), own) << change;
  }

  // The first request was the search in ann's own files, the second the featured one. The search
  // by session must be limited to her token, and the featured one must not be.
  auto requests = index.requests();
  EXPECT_THAT(requests[0].body, HasSubstr(R"({"term":{"maybe_creator_user_token":"user_ann"}})"));
  EXPECT_THAT(requests[0].body, HasSubstr(R"({"term":{"media_class":"video"}})"));
  EXPECT_THAT(requests[1].body, HasSubstr(R"({"term":{"is_featured":true}})"));
  EXPECT_THAT(requests[1].body, testing::Not(HasSubstr("user_ann")));

  // A session that exists but is marked as deleted counts as no session, hence 401. A cookie that
  // can't be read is a server error instead.
  const auto logged_out = server.session_cookie(make_session(server.db, ann, {{"deleted_at", "2024-01-01"}}));
  EXPECT_EQ(get("search_session?search_term=fox").status, 401);
  EXPECT_EQ(get("search_session?search_term=fox", logged_out).status, 401);
  EXPECT_EQ(get("search_session?search_term=fox", {{"Cookie", "session=forged"}}).status, 500);
  // The search term is required, although an empty one is accepted above.
  EXPECT_EQ(get("search_featured").status, 400);
  // Two searches at first and two for each of the four changes make 10. The refused requests in
  // between never reached the index.
  EXPECT_EQ(index.requests().size(), 10);
  // The earlier answer is still given once more before this one takes effect. After that, a
  // failing index becomes a server error and not an empty result.
  index.answer("POST", "/media_files_v1/_search", {.status = 503});
  get("search_featured?search_term=fox");  // uses up the last good response
  EXPECT_EQ(get("search_featured?search_term=fox").status, 500);
}

}  // namespace
