/*
 * Checks the tag parser directly and the tag endpoints through requests to a test server with two
 * users, Ann and Ben. The parser test compares results or error messages as text. The endpoint
 * tests create files straight in the database, tag them as Ann and then look at the answers that
 * Ann, Ben and a signed-out caller get. Requests within a test build on each other, so their order
 * matters: the expected use counts and removed counts follow from the tags that earlier lines left
 * behind.
 */
#include "lib/text/text.h"
#include "service/web/lumora_web/http_server/endpoints/tags/tag_input.h"
#include "service/web/lumora_web/testing/two_users_test.h"
#include "tests/testing/support.h"

namespace {

using testing::HasSubstr;

std::string repeated(std::string_view text, size_t times) {
  std::string all;
  while (times--) all += text;
  return all;
}

TEST(TagInputTest, KeepsTheFirstSpellingOfEachTag) {
  const std::string dotted(repeated("İ", 200));  // each is two characters in lower case
  std::string numbers;
  // The remainder gives 101 different tags, "tag 0" to "tag 100", among 150 entries: one more than
  // the limit. The comma at the end adds only an empty entry, which is dropped.
  for (int i = 0; i < 150; ++i) numbers += fmt::format("tag {},", i % 101);
  // The first two cases differ in presence, not content: no field is given in one, and two empty
  // ones in the other. In the list case the comma stays inside the tag, and "CAT, DOG" is dropped
  // as another spelling of "Cat, dog".
  const std::pair<TagInput, std::string> cases[] = {
      {{}, "supply one of maybe_tags or maybe_tags_list"},
      {{"", std::vector<std::string>()}, "supply either maybe_tags or maybe_tags_list, not both"},
      {{" Cat , cat,, DOG ,"}, "Cat=cat DOG=dog "},
      {{std::nullopt, {{" Cat, dog ", "CAT, DOG", " "}}}, "Cat, dog=cat, dog "},
      {{" ,, "}, ""},
      {{repeated("é", 255)}, repeated("é", 255) + "=" + repeated("é", 255) + " "},
      {{repeated("x", 256)}, "tag is too long (max 255 characters)"},
      {{dotted}, "tag is too long (max 255 characters)"},
      {{numbers}, "too many tags in one request (max 100)"},
  };
  for (const auto& [input, expected] : cases) {
    auto values = parse_tag_input(input);
    // Either the error message or each tag as "spelling=lower case" with a space after it, so one
    // string covers both outcomes. An empty string means success without tags.
    std::string found = values ? "" : values.error().message();
    if (values)
      for (const auto& value : *values) found += fmt::format("{}={} ", value.tag_value, value.tag_value_lowercase);
    EXPECT_EQ(found, expected);
  }
}

class TagHandlersTest : public TwoUsersTest {
 protected:
  struct Tag {
    std::string tag_token, tag_value;
    uint32_t use_count;
  };
  struct Tagged {
    std::vector<Tag> tags;
  };
  // Creates a media file with a token chosen by the test, so that requests can name it. Further
  // columns set things such as its visibility or deletion.
  std::string file(std::string_view token, const UserToken& creator, Columns columns = {}) {
    columns.emplace_back("maybe_creator_user_token", creator);
    return make_media_file(server.db, std::move(columns), MediaFileToken(std::string(token))).text;
  }
  // Returns the tags with their number of files: "Cat 2, Dog 1".
  std::string tags(const std::string& path, const http::Headers& who) {
    std::vector<std::string> found;
    for (const auto& tag : ask_for<Tagged>("GET", "tags/" + path, who).tags)
      found.push_back(fmt::format("{} {}", tag.tag_value, tag.use_count));
    return fmt::format("{}", fmt::join(found, ", "));
  }
  // Posts as Ann unless told otherwise. Signed-out posts show whether a request fails on its input
  // or on the missing session.
  std::string post(const std::string& path, std::string body, bool signed_in = true) {
    return ask("POST", "tags/" + path, signed_in ? as_ann : signed_out, std::move(body));
  }
  // Tag tokens are not chosen by the test, so they are read from the database by the stored
  // spelling. The tag must exist by then.
  std::string token_of(std::string_view value) {
    return must(Transactor(server.db).fetch_one<std::string>("SELECT token FROM tags WHERE tag_value = ?", value));
  }
};

TEST_F(TagHandlersTest, AreAssignedToOwnFilesOnly) {
  file("m_1", ann), file("m_2", ann), file("m_bens", ben);
  auto added = post("media_file/add/m_1", R"({"maybe_tags":"Cat, Dog"})");
  EXPECT_EQ(added, fmt::format(R"({{"success":true,"tags":[)"
                               R"({{"tag_token":"{}","tag_value":"Cat","tag_value_lowercase":"cat","use_count":1}},)"
                               R"({{"tag_token":"{}","tag_value":"Dog","tag_value_lowercase":"dog","use_count":1}}]}})",
                               token_of("Cat"), token_of("Dog")));
  // Of the four tokens only m_2 is accepted, and once: m_bens is Ben's, and m_none does not exist.
  // "CAT" finds the existing tag, so the answer has the token of "Cat".
  EXPECT_THAT(post("bulk_add", R"({"media_file_tokens":["m_2","m_bens","m_2","m_none"],"maybe_tags_list":["CAT"]})"),
              HasSubstr(R"("accepted_media_file_tokens":["m_2"],"tags":[{"tag_token":")" + token_of("Cat")));
  // Cat is now on m_1 and m_2, Dog on m_1 only. The tag that was added later comes first.
  EXPECT_EQ(tags("list", as_ann), "Dog 1, Cat 2");
  EXPECT_EQ(tags("list", as_ben), "");

  // m_1 had Cat and Dog. Cat stays although it is spelled "cat" here, so only the link to Dog is
  // removed.
  EXPECT_THAT(post("media_file/set/m_1", R"({"maybe_tags":"cat"})"), testing::EndsWith(R"(}],"removed_count":1})"));
  EXPECT_EQ(tags("media_file/list/m_1", signed_out), "Cat 2");
  // Both files had Cat, and each loses it for Dog, which makes two removed links.
  EXPECT_THAT(post("bulk_set", R"({"media_file_tokens":["m_1","m_2"],"maybe_tags":"Dog"})"),
              testing::EndsWith(R"(}],"removed_count":2})"));
  EXPECT_EQ(post("media_file/clear/m_1", ""), R"({"success":true,"removed_count":1})");
  // A lone comma holds no tags, so setting it clears the file. Adding the same input would be an
  // error.
  EXPECT_EQ(post("media_file/set/m_2", R"({"maybe_tags":","})"), R"({"success":true,"tags":[],"removed_count":1})");
  // Tags outlive their last link: both are still listed, with a count of 0.
  EXPECT_EQ(tags("list", as_ann), "Dog 0, Cat 0");
  // None of the files is Ann's, so nothing may happen. The list after it proves that no tag "Fox"
  // was created.
  EXPECT_EQ(post("bulk_set", R"({"media_file_tokens":["m_bens"],"maybe_tags":"Fox"})"),
            R"({"success":true,"accepted_media_file_tokens":[],"tags":[],"removed_count":0})");
  EXPECT_EQ(tags("list", as_ann), "Dog 0, Cat 0");
}

// All the cases in the table are sent signed out. A 400 therefore shows that the input was refused
// before the session was looked at, and a 401 that the input passed.
TEST_F(TagHandlersTest, RejectBadInputBeforeTheyCheckTheSession) {
  auto files = [](int count) {
    std::vector<std::string> tokens;
    for (int i = 0; i < count; ++i) tokens.push_back(fmt::format("\"m_{}\"", i));
    return fmt::format("[{}]", fmt::join(tokens, ","));
  };
  // Exactly 100 tags, "0" to "99", the most that one request may have. The empty entry after the
  // last comma does not count.
  std::string tags;
  for (int i = 0; i < 100; ++i) tags += fmt::format("{},", i);
  auto bulk = [&](int count, std::string_view tags) {
    return fmt::format(R"({{"media_file_tokens":{},"maybe_tags":"{}"}})", files(count), tags);
  };
  // Covers both sides of the limits. 251 files with 100 tags are 25100 pairs and too many, while
  // 250 files reach exactly 25000 and get as far as the session check. The bulk listing refuses
  // 501 copies of one token, as it counts before it removes duplicates.
  const std::tuple<std::string, std::string, std::string> cases[] = {
      {"media_file/add/m_1", R"({"maybe_tags":" , "})", "400 no tags supplied after trimming"},
      {"media_file/set/m_1", "{}", "400 supply one of maybe_tags or maybe_tags_list"},
      {"media_file/set/m_1", R"({"maybe_tags":""})", "401"},
      {"media_file/clear/m_1", "", "401"},
      {"bulk_add", bulk(1, ""), "400 no tags supplied after trimming"},
      {"bulk_add", bulk(501, "a"), "400 too many media files in one request (max 500)"},
      {"bulk_set", bulk(251, tags), "400 media_files × tags is too large (max 25000 pairs)"},
      {"bulk_set", bulk(250, tags), "401"},
      {"media_files/bulk_list_tags",
       fmt::format(R"({{"media_file_tokens":[{}]}})", fmt::join(std::vector<std::string>(501, R"("m_1")"), ",")),
       "400 too many media files in one request (max 500)"},
      {"media_files/bulk_list_tags", R"({"media_file_tokens":[]})", "401"},
  };
  for (const auto& [path, body, expected] : cases) EXPECT_EQ(post(path, body, false), expected) << path;
  EXPECT_EQ(ask("PUT", "tags/rename/tag_1", signed_out, R"({"new_tag_value":" "})"),
            "400 new_tag_value must not be empty");
  // These two are sent as Ann, with good input, so only the missing file is left to fail.
  for (auto path : {"media_file/add/m_none", "media_file/set/m_none"})
    EXPECT_EQ(post(path, R"({"maybe_tags":"a"})"), "404");
}

TEST_F(TagHandlersTest, OfPrivateFilesAreOnlyShownToTheirCreator) {
  file("m_public", ann), file("m_private", ann, {{"creator_set_visibility", "private"}});
  // Marked as deleted, so that not even Ann, who created it, can list its tags.
  file("m_gone", ann, {{"mod_deleted_at", "2024-05-01 12:00:00"}});
  // The mixed case and order show that the lists below are sorted by lower-case name: Alpha,
  // alpha2, beta. Sorted by bytes as spelled the result would be the same, but the input order
  // would not.
  post("bulk_add", R"({"media_file_tokens":["m_public","m_private"],"maybe_tags":"beta,Alpha,alpha2"})");
  for (auto file : {"media_file/list/m_public", "media_file/list/m_private"})
    EXPECT_EQ(tags(file, as_ann), "Alpha 2, alpha2 2, beta 2");
  EXPECT_EQ(tags("media_file/list/m_public", signed_out), "Alpha 2, alpha2 2, beta 2");
  // Ben and a signed-out caller get the same 404, not a 401 for the latter: the answer does not
  // reveal that the file exists.
  for (const auto* who : {&as_ben, &signed_out}) EXPECT_EQ(ask("GET", "tags/media_file/list/m_private", *who), "404");
  EXPECT_EQ(ask("GET", "tags/media_file/list/m_gone", as_ann), "404");

  struct Entry {
    std::string media_file_token;
    std::vector<Tag> tags;
  };
  struct Reply {
    std::vector<Entry> media_files;
  };
  // Asks as Ben, with a private file of Ann's named twice, a public one and an unknown one.
  auto reply = ask_for<Reply>("POST", "tags/media_files/bulk_list_tags", as_ben,
                              R"({"media_file_tokens":["m_private","m_public","m_private","m_none"]})");
  std::string found;
  for (const auto& entry : reply.media_files) {
    found += entry.media_file_token + ":";
    for (const auto& tag : entry.tags) found += " " + tag.tag_value;
    found += "\n";
  }
  // Entries keep the order of the request and appear once. The private file and the unknown one
  // both have no tags, so Ben cannot tell them apart.
  EXPECT_EQ(found, "m_private:\nm_public: Alpha alpha2 beta\nm_none:\n");
}

TEST_F(TagHandlersTest, OtherUsersNeitherSeeNorChangeThem) {
  // The untagged file is there so that Ben's empty list_untagged answer means something: a query
  // that ignored the owner would return it.
  file("m_1", ann), file("m_untagged", ann);
  post("media_file/add/m_1", R"({"maybe_tags":"Cat"})");
  // One body serves the one-file and the bulk requests; the former take the file from the path.
  const std::string cat = token_of("Cat"), add = R"({"media_file_tokens":["m_1"],"maybe_tags":"Mine"})",
                    no_files = R"({"success":true,"media_files":[],"maybe_cursor":null})";
  // Requests that name a single file or tag of Ann's answer 404. Lists and bulk requests succeed
  // but are empty.
  const std::tuple<std::string, std::string, std::string, std::string> requests[] = {
      {"GET", "list", "", R"({"success":true,"tags":[],"maybe_cursor":null})"},
      {"PUT", "rename/" + cat, R"({"new_tag_value":"Mine"})", "404"},
      {"POST", "media_file/add/m_1", add, "404"},
      {"POST", "media_file/set/m_1", add, "404"},
      {"POST", "media_file/clear/m_1", "", "404"},
      {"POST", "bulk_add", add, R"({"success":true,"accepted_media_file_tokens":[],"tags":[]})"},
      {"POST", "bulk_set", add, R"({"success":true,"accepted_media_file_tokens":[],"tags":[],"removed_count":0})"},
      {"GET", "media_files/list_tagged", "", no_files},
      {"GET", "media_files/list_untagged", "", no_files},
      {"GET", "media_files/with_tag/" + cat, "", "404"},
      {"DELETE", cat, "", "404"},
  };
  for (const auto& [method, path, body, expected] : requests) {
    SCOPED_TRACE(method + " " + path);
    EXPECT_EQ(ask(method, "tags/" + path, as_ben, body), expected);
    EXPECT_EQ(ask(method, "tags/" + path, signed_out, body), "401");
    // Runs after each request and not once at the end, so that a change is reported with the
    // request that caused it.
    EXPECT_EQ(tags("media_file/list/m_1", as_ann), "Cat 1");
  }
}

TEST_F(TagHandlersTest, AreRenamedAndDeleted) {
  file("m_1", ann);
  post("media_file/add/m_1", R"({"maybe_tags":"Cat,Dog,Fox"})");
  auto cat = token_of("Cat"), dog = token_of("Dog");
  auto rename = [&](std::string_view value, const http::Headers& who) {
    return ask("PUT", "tags/rename/" + cat, who, fmt::format(R"({{"new_tag_value":"{}"}})", value));
  };
  EXPECT_EQ(rename(" Lion ", as_ben), "404");
  // Dog still exists, and names are compared in lower case, so "DOG" is taken. The deletion below
  // makes the same name available.
  EXPECT_EQ(rename("DOG", as_ann), "400 you already have a tag with that name");
  EXPECT_EQ(ask("DELETE", "tags/" + dog, as_ben), "404");
  // The count is the number of files that lost the tag, here only m_1. A second deletion finds no
  // tag and gives 404.
  EXPECT_EQ(ask("DELETE", "tags/" + dog, as_ann), R"({"success":true,"removed_link_count":1})");
  EXPECT_EQ(ask("DELETE", "tags/" + dog, as_ann), "404");
  // A deleted tag releases its name. Renaming a tag to the name that it already has is no conflict.
  for (auto value : {" DOG ", "DOG"})
    EXPECT_EQ(rename(value, as_ann), fmt::format(R"({{"success":true,"tag":{{"tag_token":"{}","tag_value":"DOG",)"
                                                 R"("tag_value_lowercase":"dog","use_count":1}}}})",
                                                 cat));
  // The renamed tag kept its token and its link to m_1, and the old Dog is gone, so the file now
  // has two tags.
  EXPECT_EQ(tags("media_file/list/m_1", as_ann), "DOG 1, Fox 1");
}

TEST_F(TagHandlersTest, FindMediaFiles) {
  // Private files, to show that their creator finds them in these lists.
  for (auto token : {"m_1", "m_2", "m_3"}) file(token, ann, {{"creator_set_visibility", "private"}});
  // Untagged too, but Ben's, so it must not turn up in Ann's list_untagged.
  file("m_bens", ben);
  post("bulk_add", R"({"media_file_tokens":["m_1","m_2"],"maybe_tags":"cat"})");
  struct File {
    std::string token;
  };
  struct Page {
    std::vector<File> media_files;
    std::optional<std::string> maybe_cursor;
  };
  const std::string with_tag = "with_tag/" + token_of("cat");
  // Newer files come first, hence m_2 before m_1.
  const std::pair<std::string, std::string> cases[] = {
      {"list_tagged", "m_2 m_1 "}, {with_tag, "m_2 m_1 "}, {"list_untagged", "m_3 "}};
  std::vector<std::string> cursors;
  for (const auto& [list, expected] : cases) {
    std::string found, next;
    do {
      // With one file a page, the two-file lists need a cursor to get to the second file. The loop
      // follows the cursors until a page has none, so a file that is skipped or repeated changes
      // the collected text.
      auto page = ask_for<Page>("GET", fmt::format("tags/media_files/{}?limit=1{}", list, next), as_ann);
      for (const auto& file : page.media_files) found += file.token + " ";
      next = page.maybe_cursor ? "&cursor=" + *page.maybe_cursor : "";
      if (page.maybe_cursor) cursors.push_back(next);
    } while (!next.empty());
    EXPECT_EQ(found, expected) << list;
  }
  // The first cursor was collected from list_tagged. It is valid there but refused by
  // list_untagged, because a cursor belongs to the list that issued it.
  EXPECT_EQ(ask("GET", "tags/media_files/list_untagged?limit=1" + cursors.front(), as_ann),
            "400 Invalid pagination cursor.");
  EXPECT_EQ(ask("GET", "tags/media_files/" + with_tag, as_ben), "404");
}

}  // namespace
