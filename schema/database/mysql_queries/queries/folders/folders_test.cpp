/*
 * Tests folders and the files in them against a test database, mostly as the user ann, with ben as
 * the stranger whose folders and calls must have no effect. The first fixture wraps the folder
 * functions, and the second adds files and turns previews and lists into short strings of names.
 * Two tests use threads: one lets opposite moves race, the other holds a row lock to see what a
 * blocked change has locked so far.
 */
#include "schema/database/mysql_queries/queries/folders/folders.h"

#include <gmock/gmock.h>

#include <future>
#include <thread>

#include "schema/database/mysql_queries/queries/folders/folder_media_files.h"
#include "schema/database/mysql_queries/queries/media_files/edit_media_file.h"
#include "tests/testing/lock_waits.h"
#include "tests/testing/rows.h"

namespace mysql_queries {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::Optional;

class FoldersTest : public testing::Test {
 protected:
  template <class Body>
  auto in_transaction(Body&& body) {
    // The body returns a Result, so must() unwraps its value and reports its error along with
    // those of the transaction itself.
    return must(db.pool().transaction([&](mysql::Transaction& transaction) { return body(transaction); }));
  }
  FolderToken folder(std::string name, std::optional<FolderToken> parent = std::nullopt) {
    return must(
        insert_folder(db, {.name = name, .owner_user_token = ann, .maybe_parent_folder_token = std::move(parent)}));
  }
  // Works only for ann's folders that aren't deleted; for others the optional is empty and value()
  // throws.
  FolderRow row(const FolderToken& folder) { return must(get_folder_for_owner(db, folder, ann)).value(); }
  std::optional<std::vector<FolderToken>> add(const FolderToken& parent, const std::vector<FolderToken>& folders) {
    return in_transaction([&](auto& transaction) { return add_subfolders(transaction, parent, ann, folders); });
  }
  TestDatabase db;
  // Must stay below `db`, because members are initialized in the order of their declaration and
  // make_user needs the database.
  UserToken ann = make_user(db), ben = make_user(db);
};

// An exclamation mark after a name means that the folder is orphaned.
std::string names(const std::vector<FolderRow>& folders) {
  std::string names;
  for (const auto& folder : folders) names += folder.name + (folder.is_orphaned ? "! " : " ");
  return names;
}

TEST_F(FoldersTest, BelongToOneUser) {
  auto token = must(insert_folder(db, {"Cats", ann, std::nullopt, "#fff"}));
  auto other = folder("Dogs");
  EXPECT_FALSE(must(get_folder_for_owner(db, token, ben)));
  // Ben's changes report success although they match no row, so only reading the folder back shows
  // that they did nothing.
  must(update_folder_name(db, token, ben, "Mine"));
  must(soft_delete_folder(db, token, ben));
  EXPECT_EQ(row(token).name, "Cats");
  EXPECT_EQ(row(token).maybe_color_code, "#fff");
  EXPECT_FALSE(row(token).has_star);

  must(update_folder_name(db, token, ann, "Lions"));
  must(update_folder_has_star(db, token, ann, true));
  must(update_folder_color_code(db, token, ann, std::nullopt));
  must(update_folder_cover_image(db, token, ann, MediaFileToken("m_1")));
  auto changed = row(token);
  EXPECT_EQ(changed.name, "Lions");
  EXPECT_TRUE(changed.has_star);
  EXPECT_EQ(changed.maybe_color_code, std::nullopt);
  EXPECT_EQ(changed.maybe_cover_image_custom_media_token, MediaFileToken("m_1"));
  EXPECT_EQ(row(other).name, "Dogs");

  must(soft_delete_folder(db, token, ann));
  EXPECT_FALSE(must(get_folder_for_owner(db, token, ann)));
  EXPECT_EQ(names(must(list_folders_for_user(db, ann, std::nullopt, 9))), "Dogs ");
}

TEST_F(FoldersTest, AreListedNewestFirst) {
  auto a = folder("a"), b = folder("b", a), c = folder("c", a), d = folder("d", b);
  // This folder lies in ann's folder `a` but belongs to ben, so neither of ann's lists may show
  // it.
  must(insert_folder(db, {"bens", ben, a}));
  auto newest = must(list_folders_for_user(db, ann, std::nullopt, 3));
  EXPECT_EQ(names(newest), "d c b ");
  EXPECT_EQ(names(must(list_folders_for_user(db, ann, newest.back().id, 3))), "a ");
  auto subfolders = must(list_subfolders(db, a, ann, std::nullopt, 1));
  EXPECT_EQ(names(subfolders), "c ");
  EXPECT_EQ(names(must(list_subfolders(db, a, ann, subfolders.back().id, 1))), "b ");

  // Only `d` was directly inside `b`, so only `d` becomes orphaned. It stays in the list, while
  // `b` disappears.
  must(soft_delete_folder(db, b, ann));
  EXPECT_EQ(names(must(list_folders_for_user(db, ann, std::nullopt, 9))), "d! c a ");
}

TEST_F(FoldersTest, AreNeverMovedIntoThemselves) {
  // The folders start as two chains, a > b > c and d > e.
  auto a = folder("a"), b = folder("b", a), c = folder("c", b), d = folder("d"), e = folder("e", d);
  auto gone = folder("gone");
  must(soft_delete_folder(db, gone, ann));
  auto bens = must(insert_folder(db, {"bens", ben}));
  // Of all these, only `d` may move: `a` and `b` are ancestors of `c`, `c` is the target itself,
  // and the last three are deleted, ben's or nonexistent. `d` is passed twice but returned once.
  // The chain is now a > b > c > d > e.
  EXPECT_THAT(add(c, {a, b, c, d, d, gone, bens, FolderToken("folder_none")}), Optional(ElementsAre(d)));
  EXPECT_EQ(row(d).maybe_parent_folder_token, c);
  EXPECT_EQ(row(a).maybe_parent_folder_token, std::nullopt);
  // An empty list means that the parent exists but nothing could be moved; nullopt, as for `gone`
  // and `bens` below, means that ann has no such parent.
  EXPECT_THAT(add(e, {a}), Optional(IsEmpty()));
  EXPECT_THAT(add(a, {e}), Optional(ElementsAre(e)));  // from one parent to another
  EXPECT_EQ(add(gone, {a}), std::nullopt);
  EXPECT_EQ(add(bens, {a}), std::nullopt);

  // `b` and `e` are directly in `a` by now, but `d` is in `c`, so it isn't counted and keeps its
  // parent.
  EXPECT_EQ(must(bulk_clear_parent_folder(db, a, ann, {b, e, d})), 2);
  EXPECT_EQ(row(b).maybe_parent_folder_token, std::nullopt);
  EXPECT_EQ(row(d).maybe_parent_folder_token, c);
  EXPECT_EQ(must(bulk_clear_parent_folder(db, c, ben, {d})), 0);
}

TEST_F(FoldersTest, NothingIsMovedIntoVeryDeepFolders) {
  auto top = folder("top");
  auto deep = top;
  // After 63 rounds `deep` has 63 ancestors, the most at which moves still work. `top` is refused
  // because it is one of them, while `other` moves. "deepest" then has 64, and even `other` is
  // refused.
  for (int i = 0; i < 63; ++i) deep = folder("deep", deep);
  auto other = folder("other");
  EXPECT_THAT(add(deep, {top, other}), Optional(ElementsAre(other)));
  deep = folder("deepest", deep);
  EXPECT_THAT(add(deep, {top, other}), Optional(IsEmpty()));
}

TEST_F(FoldersTest, ConcurrentMovesDoNotCreateACycle) {
  // A race may go well by chance, so it is repeated with new folders.
  for (int i = 0; i < 20; ++i) {
    auto a = folder("a"), b = folder("b");
    {
      // The threads are joined at the end of this block, so both moves are finished before the
      // rows are read.
      std::jthread one([&] { add(a, {b}); }), two([&] { add(b, {a}); });
    }
    // Exactly one move must win. If both had a parent, they would form a cycle; if neither had, a
    // valid move would have been lost.
    EXPECT_NE(row(a).maybe_parent_folder_token.has_value(), row(b).maybe_parent_folder_token.has_value());
  }
}

// ---- files ----

class FolderMediaFilesTest : public FoldersTest {
 protected:
  // The "m_" put before the name here is what the helpers below cut off again with substr(2).
  MediaFileToken file(std::string_view name, Columns columns = {}) {
    columns.emplace_back("maybe_creator_user_token", ann);
    return make_media_file(db, std::move(columns), MediaFileToken("m_" + std::string(name)));
  }
  std::vector<MediaFileToken> add_files(const FolderToken& folder, const std::vector<MediaFileToken>& files) {
    return in_transaction([&](auto& transaction) { return add_folder_media_files(transaction, folder, files); });
  }
  // Returns the names of the folder's previews, for example "c b" if c was added last and b before it.
  std::string previews(const FolderToken& folder) {
    // Reads the tokens stored in the folder's row, whereas listed() queries the links and files
    // afresh. The two can therefore differ in order and content.
    auto found = row(folder);
    std::string names;
    for (const auto& token : {found.maybe_last_media_file_token_1, found.maybe_last_media_file_token_2,
                              found.maybe_last_media_file_token_3, found.maybe_last_media_file_token_4})
      if (token) names += (names.empty() ? "" : " ") + token->text.substr(2);
    return names;
  }
  std::string listed(const FolderToken& folder, std::optional<uint64_t> cursor = std::nullopt, uint32_t limit = 9) {
    std::string names;
    for (const auto& found : must(list_folder_media_files(db, folder, cursor, limit)))
      names += found.file.token.text.substr(2) + (found.is_intermediate_system_file ? "! " : " ");
    return names;
  }
  std::string unfiled(std::optional<MediaFileClass> media_class = std::nullopt,
                      std::optional<uint64_t> cursor = std::nullopt, uint32_t limit = 9) {
    std::string names;
    for (const auto& found : must(list_media_files_without_folder(db, ann, media_class, cursor, limit)))
      names += found.token.text.substr(2) + " ";
    return names;
  }
};

TEST_F(FolderMediaFilesTest, PreviewsAreTheFourFilesAddedLast) {
  auto cats = folder("Cats"), other = folder("other");
  auto a = file("a"), b = file("b"), c = file("c"), d = file("d"), e = file("e");
  auto deleted = file("deleted", {{"user_deleted_at", "2024-05-01 12:00:00"}});
  // `e` is added first, although its file is the newest, so that the order of adding differs from
  // the age of the files.
  add_files(cats, {e});
  // The duplicate, the deleted file and the unknown token are dropped, which leaves `a` once.
  EXPECT_THAT(add_files(cats, {a, a, deleted, MediaFileToken("m_none")}), ElementsAre(a));
  EXPECT_EQ(previews(cats), "a e");
  for (const auto& token : {b, c, d, e}) add_files(cats, {token});
  EXPECT_EQ(previews(cats), "d c b a");  // e was in the folder already
  EXPECT_EQ(previews(other), "");

  auto remove = [&](const std::vector<MediaFileToken>& files) {
    return in_transaction([&](auto& transaction) { return remove_folder_media_files(transaction, cats, files); });
  };
  // `deleted` never got into the folder, so only `c` counts. That frees a place among the four
  // previews, and `e`, the oldest link, moves up.
  EXPECT_EQ(remove({c, deleted}), 1);
  EXPECT_EQ(previews(cats), "d b a e");
  // Plain SQL bypasses the renewal of previews. The list leaves `d` out at once, but the stored
  // previews change only with the removal below, where the link of `d` still exists and must be
  // skipped.
  must(Transactor(db).execute("UPDATE media_files SET mod_deleted_at = NOW() WHERE token = 'm_d'"));
  EXPECT_EQ(listed(cats), "e b a ");
  EXPECT_EQ(remove({a, b, e}), 3);
  EXPECT_EQ(previews(cats), "");
}

TEST_F(FolderMediaFilesTest, PreviewsLeaveOutDeletedFiles) {
  auto cats = folder("Cats"), dogs = folder("Dogs");
  auto a = file("a"), b = file("b"), c = file("c"), d = file("d"), e = file("e");
  add_files(cats, {a, b, c, d, e});
  add_files(dogs, {a, e});
  // The steps build on each other, starting from "e d c b" for cats and "e a" for dogs. Deleting
  // `a` changes only dogs, because `a` is fifth in cats. Restoring `e` checks that a file newer
  // than the current first preview is found again.
  const struct {
    std::string_view change;
    std::function<Result<void, DatabaseError>()> make;
    std::string cats_and_dogs;
  } steps[] = {
      {"deleted by its owner", [&] { return delete_media_file_as_user(db.pool(), e); }, "d c b a, a"},
      {"restored by its owner", [&] { return undelete_media_file_as_user(db.pool(), e); }, "e d c b, e a"},
      {"deleted by staff", [&] { return delete_media_file_as_mod(db.pool(), e, ben); }, "d c b a, a"},
      {"restored by staff", [&] { return undelete_media_file_as_mod(db.pool(), e, ben); }, "e d c b, e a"},
      {"an older one deleted", [&] { return delete_media_file_as_user(db.pool(), a); }, "e d c b, e"},
      {"an older one restored", [&] { return undelete_media_file_as_user(db.pool(), a); }, "e d c b, e a"},
  };
  for (const auto& step : steps) {
    must(step.make());
    EXPECT_EQ(previews(cats) + ", " + previews(dogs), step.cats_and_dogs) << step.change;
  }
}

TEST_F(FolderMediaFilesTest, MoveToAnotherFolder) {
  auto from = folder("from"), to = folder("to");
  auto a = file("a"), b = file("b"), c = file("c"), gone = file("gone");
  add_files(from, {a, b, gone});
  add_files(to, {b});
  // Deleted after it was added, so `from` still has a link to it that the move has to remove.
  must(Transactor(db).execute("UPDATE media_files SET mod_deleted_at = NOW() WHERE token = 'm_gone'"));
  auto moved = in_transaction(
      [&](auto& transaction) { return move_folder_media_files(transaction, from, to, {c, a, b, gone}); });
  // `a`, `b` and `gone` were in `from`, but `c` wasn't. Only `c` and `a` are new in `to`, which
  // had `b` already.
  EXPECT_EQ(moved.removed_from_source_count, 3);
  EXPECT_EQ(moved.added_to_destination_count, 2);
  EXPECT_THAT(moved.accepted, ElementsAre(c, a, b));
  EXPECT_EQ(listed(from) + previews(from), "");
  EXPECT_EQ(listed(to), "c b a ");
  // The links in `to` were made in the order b, c, a, and previews show the last one first. The
  // list above goes by the age of the files instead.
  EXPECT_EQ(previews(to), "a c b");
}

TEST_F(FolderMediaFilesTest, ChangesLockTheirFoldersFirstAndInTheOrderOfTheTokens) {
  auto parent = folder("parent");
  FolderToken a("folder_a"), b("folder_b");
  // `b` is inserted before `a`, and `folders` below names them in that order too. Locking by id or
  // in the order given would thus take folder_b first and be noticed.
  for (const auto& token : {b, a})
    db.insert("folders", {{"token", token}, {"owner_user_token", ann}, {"maybe_parent_folder_token", parent}});
  auto file_in_both = file("in_both");
  for (const auto& token : {a, b}) add_files(token, {file_in_both});
  const std::vector<FolderToken> folders = {b, a};
  const std::vector<MediaFileToken> files = {file_in_both, file("other")};

  using Transaction = mysql::Transaction;
  const std::pair<std::string_view, std::function<void(Transaction&)>> changes[] = {
      {"adding subfolders", [&](Transaction& t) { must(add_subfolders(t, parent, ann, folders)); }},
      {"removing subfolders", [&](Transaction& t) { must(bulk_clear_parent_folder(t, parent, ann, folders)); }},
      {"adding files", [&](Transaction& t) { must(add_folder_media_files(t, a, files)); }},
      {"moving files", [&](Transaction& t) { must(move_folder_media_files(t, b, a, files)); }},
      {"removing files", [&](Transaction& t) { must(remove_folder_media_files(t, a, files)); }},
      {"deleting a file", [&](Transaction& t) { must(renew_folder_previews(t, file_in_both)); }},
  };
  for (const auto& [name, change] : changes) {
    SCOPED_TRACE(name);
    // Holds folder_a, the first lock that each change should need, so the change must stop there.
    auto first = must(db.pool().begin());
    must(Transactor(first).execute("SELECT id FROM folders WHERE token = 'folder_a' FOR UPDATE"));
    // Without launch::async the call might be deferred until get(), and no statement would ever
    // block.
    auto second = std::async(std::launch::async, [&] {
      auto transaction = must(db.pool().begin());
      change(transaction);
    });
    wait_for_blocked_statement(db);
    // NOWAIT fails at once if a row is locked. Success on both shows that the blocked change holds
    // neither folder_b nor any link yet.
    for (auto locked : {"folders WHERE token = 'folder_b'", "folder_media_files"})
      EXPECT_TRUE(Transactor(first).execute(fmt::format("SELECT id FROM {} FOR UPDATE NOWAIT", locked))) << locked;
    // Releases folder_a, so that the waiting change can go on and finish before the next round.
    must(first.rollback());
    second.get();  // throws if the change failed
  }
}

TEST_F(FolderMediaFilesTest, ListsAreSortedByTheAgeOfTheFile) {
  auto cats = folder("Cats"), deleted = folder("deleted");
  // Made without file(), which would enter ann as its creator.
  auto cover = make_media_file(db, {{"public_bucket_directory_hash", "cover"}, {"creator_set_visibility", "private"}});
  auto a = file("a"), b = file("b", {{"media_class", "video"}}), c = file("c");
  auto d = file("d", {{"is_intermediate_system_file", true}, {"maybe_cover_image_media_file_token", cover}});
  auto e = file("e", {{"mod_deleted_at", "2024-05-01 12:00:00"}});
  make_media_file(db, {{"maybe_creator_user_token", ben}});
  EXPECT_EQ(unfiled(), "c b a ");
  EXPECT_EQ(unfiled(MediaFileClass::Video), "b ");

  // `d` is added before `a` but is the newer file, so "d! a " below proves that the list ignores
  // the order of adding.
  add_files(cats, {d});
  add_files(cats, {a});
  add_files(deleted, {c});
  must(soft_delete_folder(db, deleted, ann));
  // `c` is only in a deleted folder and therefore counts as being in none.
  EXPECT_EQ(unfiled(), "c b ");
  EXPECT_EQ(listed(cats), "d! a ");

  db.insert("folders", {{"token", "folder_ben"}, {"owner_user_token", ben}});
  // Ben's folder now holds `a` and `b`, but only ann's own folders matter for her list, so `b`
  // stays in it.
  add_files(FolderToken("folder_ben"), {a, b});
  EXPECT_EQ(unfiled(), "c b ");
  auto newest = must(list_folder_media_files(db, cats, std::nullopt, 1));
  EXPECT_EQ(newest[0].file.cover_image.maybe_file_cover_image_public_bucket_hash, "cover");
  EXPECT_EQ(listed(cats, newest[0].file.id), "a ");
  auto first = must(list_media_files_without_folder(db, ann, std::nullopt, std::nullopt, 1));
  EXPECT_EQ(unfiled(std::nullopt, first[0].id), "b ");
}

}  // namespace
}  // namespace mysql_queries
