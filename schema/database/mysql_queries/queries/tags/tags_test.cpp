/*
 * Runs the tag functions against a test database, and checks their results, the stored use counts
 * and what happens when two transactions change the same tags. The fixture's helpers wrap each
 * change in a transaction of its own and unwrap most results, so a test reads as a list of steps.
 * Many expectations are texts such as "Cat 2", the tag's spelling and its use count. Tags are
 * listed from the newest to the oldest, so the order in which a test first applies them decides
 * the order it expects.
 */
#include "schema/database/mysql_queries/queries/tags/tags.h"

#include <gmock/gmock.h>

#include <thread>

#include "lib/text/text.h"
#include "schema/database/mysql_queries/queries/media_files/edit_media_file.h"
#include "schema/database/mysql_queries/queries/tags/list_media_files_by_tag.h"
#include "tests/testing/lock_waits.h"
#include "tests/testing/rows.h"

namespace mysql_queries {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::Optional;
using testing::UnorderedElementsAre;

const UserToken ann("user_ann"), ben("user_ben");

class TagsTest : public testing::Test {
 protected:
  // The body's result type is left open, because renaming fails with a different error type than
  // the other changes.
  template <class Body>
  auto in_transaction(Body&& body) {
    return db.pool().transaction([&](mysql::Transaction& transaction) { return body(transaction); });
  }
  // Adds the creator to the columns itself, so don't pass that column too. The "m_" prefix is cut
  // off again where files are listed by name.
  MediaFileToken file(std::string_view name, Columns columns = {}, const UserToken& creator = ann) {
    columns.emplace_back("maybe_creator_user_token", creator);
    return make_media_file(db, std::move(columns), MediaFileToken("m_" + std::string(name)));
  }
  ApplyTagsOutcome apply(const std::vector<MediaFileToken>& files, const std::vector<std::string>& texts,
                         bool replace = false, const UserToken& user = ann) {
    std::vector<NewTagValue> values;
    for (const auto& text : texts) values.push_back({text, to_lower(text)});
    return must(in_transaction(
        [&](auto& transaction) { return apply_tags_to_media_files(transaction, user, files, values, replace); }));
  }
  // Returns the Result as it is, unlike the other helpers, because one test expects a duplicate
  // name to fail.
  auto rename(const TagToken& tag, std::string value) {
    return in_transaction([&](auto& transaction) -> Result<bool, DatabaseInsertError> {
      return rename_tag(transaction, tag, ann, {value, to_lower(value)});
    });
  }
  std::optional<uint64_t> remove(const TagToken& tag) {
    return must(in_transaction([&](auto& transaction) { return delete_tag(transaction, tag, ann); }));
  }
  // Sets the file's tags, but commits only once the other change is waiting for this transaction.
  void set_during(const MediaFileToken& file, const std::vector<NewTagValue>& values,
                  const std::function<void()>& other_change) {
    // This transaction must make its change first, so that it holds the locks that the other
    // change then runs into.
    auto transaction = must(db.pool().begin());
    must(apply_tags_to_media_files(transaction, ann, {file}, values, true));
    // The thread is joined when this function returns, so the other change is complete before the
    // caller reads the counts.
    std::jthread other(other_change);
    wait_for_blocked_statement(db);
    must(transaction.commit());
  }
  std::vector<std::string> all_tags() { return described(must(list_tags_for_user(db, ann, std::nullopt, 99))); }
  static std::vector<std::string> described(const std::vector<TagRow>& tags) {
    std::vector<std::string> texts;
    for (const auto& tag : tags) texts.push_back(fmt::format("{} {}", tag.tag_value, tag.use_count));
    return texts;
  }
  TestDatabase db;
};

// Ben's tag of the same name shows that nothing that Ann does reaches other users' tags.
TEST_F(TagsTest, AreAddedOrReplaceAllOthers) {
  auto a = file("a"), b = file("b");
  auto bens = file("bens", {}, ben);
  apply({bens}, {"Cat"}, false, ben);
  EXPECT_THAT(described(apply({a, b}, {"Cat", "Dog"}).tags), ElementsAre("Cat 2", "Dog 2"));
  // "CAT" finds the existing tag, which keeps the spelling "Cat". The count stays 2, as file a
  // already had it.
  auto more = apply({a}, {"new", "CAT"});
  EXPECT_THAT(described(more.tags), ElementsAre("new 1", "Cat 2"));
  EXPECT_EQ(more.removed_link_count, 0);

  auto fewer = apply({a}, {"cat"}, true);
  EXPECT_THAT(described(fewer.tags), ElementsAre("Cat 2"));
  // File a had Cat, Dog and new. Only the links to Dog and new are removed, since the link to a
  // tag that is applied again stays.
  EXPECT_EQ(fewer.removed_link_count, 2);
  EXPECT_THAT(all_tags(), ElementsAre("new 0", "Dog 1", "Cat 2"));
  // Replacing with no values clears the files: one link of a and two of b make 3. The tags
  // themselves remain, with a count of 0.
  auto none = apply({a, b}, {}, true);
  EXPECT_THAT(none.tags, IsEmpty());
  EXPECT_EQ(none.removed_link_count, 3);
  EXPECT_THAT(all_tags(), ElementsAre("new 0", "Dog 0", "Cat 0"));
  EXPECT_THAT(described(must(list_tags_for_media_file(db, bens))), ElementsAre("Cat 1"));
  // Without files, the tag is still created. Other tests use this to create tags in a fixed order
  // or to get a tag's token.
  EXPECT_THAT(described(apply({}, {"alone"}).tags), ElementsAre("alone 0"));
}

TEST_F(TagsTest, ManyTagsCanBeAppliedToManyFilesAtOnce) {
  std::vector<MediaFileToken> files;
  // These files have no rows in media_files. That is enough here, because the test counts only the
  // links: 250 files times 100 tags.
  for (int i = 0; i < 250; ++i) files.push_back(MediaFileToken("m_" + std::to_string(i)));
  std::vector<std::string> texts;
  for (int i = 0; i < 100; ++i) texts.push_back(std::to_string(i));
  apply(files, texts);
  EXPECT_EQ(must(Transactor(db).fetch_one<int>("SELECT COUNT(*) FROM media_file_tags")), 25000);
}

TEST_F(TagsTest, DeletedOnesKeepTheirTokenUntilTheirNameIsTaken) {
  auto a = file("a"), deleted = file("deleted", {{"user_deleted_at", "2024-05-01 12:00:00"}});
  auto cat = apply({a, deleted}, {"Cat"}).tags[0], dog = apply({a}, {"Dog"}).tags[0];
  // Two files were given the tag, but the deleted one is not part of the use count. The number
  // that remove returns does include it, hence the 2 below.
  EXPECT_EQ(cat.use_count, 1);
  EXPECT_THAT(remove(cat.token), Optional(2));
  EXPECT_EQ(remove(cat.token), std::nullopt);
  EXPECT_FALSE(must(get_tag_for_owner(db, cat.token, ann)));
  EXPECT_FALSE(must(get_tag_for_owner(db, dog.token, ben)));
  EXPECT_THAT(all_tags(), ElementsAre("Dog 1"));

  // Applying the name again in any letter case restores the deleted row, so the token is the old
  // one.
  EXPECT_EQ(apply({a}, {"CAT"}).tags[0].token, cat.token);
  // While Cat is in use, its name can't be taken. Once it is deleted, the rename succeeds and
  // Cat's row disappears.
  EXPECT_TRUE(rename(dog.token, "cat").error().is_duplicate());
  remove(cat.token);
  EXPECT_TRUE(must(rename(dog.token, "cAt")));
  // The same rename again must still return true. MySQL can report no changed rows when the values
  // stay the same, so that number alone wouldn't show whether the tag exists.
  EXPECT_TRUE(must(rename(dog.token, "cAt")));
  // Cat's row gave way to the renamed Dog, so its token no longer leads to a tag, and only one row
  // is left at the end.
  EXPECT_FALSE(must(rename(cat.token, "Bird")));
  EXPECT_THAT(described(must(list_tags_for_media_file(db, a))), ElementsAre("cAt 1"));
  EXPECT_EQ(must(Transactor(db).fetch_one<int>("SELECT COUNT(*) FROM tags")), 1);
}

TEST_F(TagsTest, ApplyingAndDeletingAtOnceLeavesNoFileWithADeletedTag) {
  auto a = file("a");
  // Chance decides which thread gets its locks first, so the race is repeated to meet both orders.
  // The first step of each round also restores the tag if the last round left it deleted.
  for (int i = 0; i < 20; ++i) {
    auto cat = apply({a}, {"Cat"}).tags[0].token;
    {
      // Both threads are joined at the end of this inner block, before the links are counted.
      std::jthread one([&] { apply({a}, {"cat", "dog"}, true); }), two([&] { remove(cat); });
    }
    auto remaining = must(Transactor(db).fetch_one<int>(R"(
        SELECT COUNT(*)
        FROM media_file_tags JOIN tags ON tags.token = media_file_tags.tag_token
        WHERE tags.maybe_deleted_at IS NOT NULL)"));
    EXPECT_EQ(remaining, 0);
  }
}

TEST_F(TagsTest, CountOnlyFilesThatAreNotDeleted) {
  auto a = file("a"), b = file("b");
  apply({a, b}, {"Cat", "Dog"});
  // Each step starts from the state that the one before it left, so their order matters. A file
  // can be deleted by its owner and by staff at once, and counts again only when both marks are
  // gone.
  const struct {
    std::string_view change;
    std::function<Result<void, DatabaseError>()> make;
    std::string dogs_and_cats;
  } steps[] = {
      {"deleted", [&] { return delete_media_file_as_user(db.pool(), b); }, "Dog 1, Cat 1"},
      {"deleted again", [&] { return delete_media_file_as_user(db.pool(), b); }, "Dog 1, Cat 1"},
      {"deleted by staff too", [&] { return delete_media_file_as_mod(db.pool(), b, ben); }, "Dog 1, Cat 1"},
      {"restored by its owner", [&] { return undelete_media_file_as_user(db.pool(), b); }, "Dog 1, Cat 1"},
      {"restored by staff too", [&] { return undelete_media_file_as_mod(db.pool(), b, ben); }, "Dog 2, Cat 2"},
      {"restored again", [&] { return undelete_media_file_as_mod(db.pool(), b, ben); }, "Dog 2, Cat 2"},
  };
  for (const auto& step : steps) {
    must(step.make());
    EXPECT_EQ(fmt::format("{}", fmt::join(all_tags(), ", ")), step.dogs_and_cats) << step.change;
  }
}

// A count computed from data read before waiting for the other transaction would be wrong here.
// Both files have the tag b, so even changes to different files get in each other's way.
TEST_F(TagsTest, CountsAreRightAfterAConcurrentChange) {
  auto one = file("one"), two = file("two");
  auto delete_file = [&](const MediaFileToken& file) { must(delete_media_file_as_user(db.pool(), file)); };
  struct {
    std::string_view name;
    std::vector<NewTagValue> tags_of_two;
    std::function<void()> other_change;
    std::string counts;
  } cases[] = {
      {"another file is cleared", {}, [&] { apply({one}, {}, true); }, "c 0, b 0, a 0"},
      {"another file is deleted", {}, [&] { delete_file(one); }, "c 0, b 0, a 0"},
      {"the same file is cleared", {{"c", "c"}}, [&] { apply({two}, {}, true); }, "c 0, b 1, a 1"},
      {"the same file is deleted", {{"c", "c"}}, [&] { delete_file(two); }, "c 0, b 1, a 1"},
  };
  // Created in this order, the tags are listed as c, b, a.
  apply({}, {"a", "b", "c"});
  for (const auto& c : cases) {
    // Earlier cases may have deleted a file, so each case first restores both and then resets
    // their tags: a 1, b 2 and c 0.
    for (const auto& file : {one, two}) must(undelete_media_file_as_user(db.pool(), file));
    apply({one}, {"a", "b"}, true);
    apply({two}, {"b"}, true);
    // In the third case, file two swaps b for c and is then cleared by the waiting change. Only
    // the tags of file one remain, so a and b are 1 and c is 0.
    set_during(two, c.tags_of_two, c.other_change);
    EXPECT_EQ(fmt::format("{}", fmt::join(all_tags(), ", ")), c.counts) << c.name;
  }
}

TEST_F(TagsTest, CountsAreRightAfterManyConcurrentChanges) {
  std::vector<MediaFileToken> files;
  for (auto name : {"a", "b", "c", "d"}) files.push_back(file(name));
  const std::vector<std::string> values{"w", "x", "y", "z"};
  auto make_changes = [&](size_t step) {
    for (size_t i = 0; i < 60; ++i) {
      // The two steps take the threads through the files in different orders. For i = 1, step 1
      // picks files 1 and 2, while step 3 picks files 3 and 0.
      const auto &one = files[i * step % 4], &other = files[(i + step) % 4];
      // With step 1 both values are the same, so this also covers a value that is passed twice.
      // Every third round replaces the other tags.
      apply({one, other}, {values[i % 4], values[i * step % 4]}, i % 3 == 0);
      must(delete_media_file_as_user(db.pool(), one));
      // Applying the value to no files gives its token, even if the tag was deleted before.
      if (i % 7 == step) remove(apply({}, {values[step]}).tags[0].token);
      // Every fifth round restores the other file instead, so that files also stay deleted while
      // tags change.
      must(undelete_media_file_as_user(db.pool(), i % 5 ? one : other));
    }
  };
  {
    std::jthread one([&] { make_changes(1); }), two([&] { make_changes(3); });
  }
  // Counts the links anew to compare them with the stored counts. The check for deleted files
  // belongs in the join: in WHERE, it would drop tags whose files are all deleted, instead of
  // counting them as 0. No change in this test sets mod_deleted_at, so it isn't checked.
  auto counted = must(Transactor(db).fetch_all<std::string>(R"(
      SELECT CONCAT(tag_value, ' ', COUNT(media_files.id))
      FROM tags
      LEFT JOIN media_file_tags ON media_file_tags.tag_token = tags.token
      LEFT JOIN media_files ON media_files.token = media_file_tags.media_file_token AND user_deleted_at IS NULL
      WHERE maybe_deleted_at IS NULL
      GROUP BY tags.id
      ORDER BY tags.id DESC)"));
  EXPECT_EQ(all_tags(), counted);
}

TEST_F(TagsTest, AreListedForUsersAndFiles) {
  auto a = file("a"), b = file("b"), c = file("c");
  apply({a}, {"x", "Z", "y"});
  apply({b}, {"y"});
  auto newest = must(list_tags_for_user(db, ann, std::nullopt, 2));
  EXPECT_THAT(described(newest), ElementsAre("y 2", "Z 1"));
  EXPECT_THAT(described(must(list_tags_for_user(db, ann, newest[1].id, 2))), ElementsAre("x 1"));
  // Sorted without regard to case. By the original spelling in byte order, Z would come first.
  EXPECT_THAT(described(must(list_tags_for_media_file(db, a))), ElementsAre("x 1", "y 2", "Z 1"));
  remove(newest[1].token);
  std::vector<std::string> pairs;
  for (const auto& pair : must(bulk_list_tags_for_media_files(db, {a, b, c})))
    pairs.push_back(fmt::format("{} {} {}", pair.media_file_token, pair.tag_value, pair.use_count));
  // File c has no tags and Z was deleted, so neither appears.
  EXPECT_THAT(pairs, UnorderedElementsAre("m_a x 1", "m_a y 2", "m_b y 2"));
}

TEST_F(TagsTest, FiltersReturnFilesThatTheUserMayTagOrSee) {
  auto mine = file("mine", {{"creator_set_visibility", "private"}});
  auto hidden = file("hidden", {{"creator_set_visibility", "hidden"}}, ben);
  auto secret = file("secret", {{"creator_set_visibility", "private"}}, ben);
  auto deleted = file("deleted", {{"user_deleted_at", "2024-05-01 12:00:00"}});
  auto banned = file("banned", {{"mod_deleted_at", "2024-05-01 12:00:00"}});
  // The last token belongs to no file, and must be left out without an error.
  const std::vector<MediaFileToken> all{mine, hidden, secret, deleted, banned, MediaFileToken("m_none")};
  EXPECT_THAT(must(filter_owned_media_file_tokens(db, ann, all)), ElementsAre(mine));
  // Ben's hidden file is visible to Ann, but his private one isn't.
  EXPECT_THAT(must(filter_visible_media_file_tokens(db, ann, all)), UnorderedElementsAre(mine, hidden));
  auto access = must(get_media_file_access_fields(db, secret));
  EXPECT_EQ(access->maybe_creator_user_token, ben);
  EXPECT_EQ(access->creator_set_visibility, Visibility::Private);
  EXPECT_FALSE(must(get_media_file_access_fields(db, deleted)));
}

TEST_F(TagsTest, FilesAreListedByTag) {
  auto a = file("a"), b = file("b"), c = file("c"), d = file("d");
  auto intermediate = file("intermediate", {{"is_intermediate_system_file", true}});
  auto deleted = file("deleted", {{"user_deleted_at", "2024-05-01 12:00:00"}});
  file("bens", {}, ben);
  auto cat = apply({a, b, intermediate, deleted}, {"Cat"}).tags[0].token;
  // File b now has two tags, but must appear only once among the tagged files.
  apply({b, c}, {"Dog"});
  auto names = [](const std::vector<MediaFileListRow>& files) {
    std::string names;
    for (const auto& found : files) names += found.token.text.substr(2) + " ";
    return names;
  };
  EXPECT_EQ(names(must(list_media_files_with_tag_for_user(db, cat, ann, std::nullopt, 9))), "b a ");
  EXPECT_EQ(names(must(list_media_files_with_tag_for_user(db, cat, ben, std::nullopt, 9))), "");
  auto tagged = must(list_tagged_media_files_for_user(db, ann, std::nullopt, 2));
  EXPECT_EQ(names(tagged), "c b ");
  // The cursor is the id of b, the last file of the page before, so only a is left.
  EXPECT_EQ(names(must(list_tagged_media_files_for_user(db, ann, tagged[1].id, 2))), "a ");
  EXPECT_EQ(names(must(list_untagged_media_files_for_user(db, ann, std::nullopt, 9))), "d ");
}

}  // namespace
}  // namespace mysql_queries
