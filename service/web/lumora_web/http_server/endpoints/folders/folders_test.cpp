/*
 * Tests the folder endpoints over requests from Ann, who owns most of the data, from Ben and from
 * a signed-out client. The fixture's helpers create folders and files for Ann and shrink list
 * replies to short strings such as "c b ...". Some tests write rows straight into the database
 * where they need fixed tokens or times. Within a test the order of the requests matters, since
 * later expectations build on the changes made by earlier ones.
 */
#include "service/web/lumora_web/testing/two_users_test.h"
#include "tests/testing/support.h"

namespace {

constexpr std::string_view success = R"({"success":true})";

// Adds helpers that act as Ann: create and listed send requests, while file writes to the database
// directly.
class FolderHandlersTest : public TwoUsersTest {
 protected:
  // Holds just the reply fields that the tests read.
  struct Named {
    std::string token, name;
    bool is_orphaned;
  };
  struct FolderReply {
    Named folder;
  };
  // Returns the new folder's token. The name is pasted into the JSON text without escaping, so a
  // test can pass JSON escapes in it.
  std::string create(std::string_view name, std::string_view parent = "") {
    auto body = parent.empty() ? fmt::format(R"({{"name":"{}"}})", name)
                               : fmt::format(R"({{"name":"{}","maybe_parent_folder_token":"{}"}})", name, parent);
    return ask_for<FolderReply>("POST", "folders/create", as_ann, body).folder.token;
  }
  // Makes a file that belongs to Ann. The columns given by the test come first and her token is
  // added to them.
  std::string file(std::string_view token, Columns columns = {}) {
    columns.emplace_back("maybe_creator_user_token", ann);
    return make_media_file(server.db, std::move(columns), MediaFileToken(std::string(token))).text;
  }

  struct Entry {
    std::string token;
    // Folders have a name; media files don't, so listed falls back to their token.
    std::optional<std::string> name;
  };
  // Fits the replies of all the list endpoints. A list that a reply doesn't contain stays empty
  // and is skipped by listed.
  struct Page {
    std::optional<std::vector<Entry>> folders, subfolders, media_files;
    std::optional<std::string> maybe_cursor;
  };
  // Returns the names of the folders or the tokens of the files, followed by "..." if there may be more.
  std::string listed(const std::string& path, std::string* cursor = nullptr) {
    auto page = ask_for<Page>("GET", "folders/" + path, as_ann);
    std::string names;
    for (const auto* list : {&page.folders, &page.subfolders, &page.media_files})
      if (*list)
        for (const auto& entry : **list) names += entry.name.value_or(entry.token) + " ";
    // Written only after the request was sent, so a test may build the path from a cursor and
    // receive the next one in the same variable.
    if (cursor) *cursor = page.maybe_cursor.value_or("");
    return names + (page.maybe_cursor ? "..." : "");
  }
};

TEST_F(FolderHandlersTest, ShowPreviewsOfTheirFiles) {
  // Inserted directly, because the test needs fixed times and a recent file that has since been
  // deleted.
  server.db.insert("folders", {{"token", "folder_1"},
                               {"name", "Trip"},
                               {"owner_user_token", ann},
                               {"maybe_last_media_file_token_1", "m_video"},
                               {"maybe_last_media_file_token_2", "m_gone"},
                               {"maybe_last_media_file_token_3", "m_image"},
                               {"maybe_cover_image_custom_media_token", "m_image"},
                               {"has_star", true},
                               {"created_at", "2024-05-01 12:00:00"},
                               {"updated_at", "2024-05-02 12:00:00"}});
  file("m_video", {{"media_class", "video"},
                   {"media_type", "mp4"},
                   {"public_bucket_directory_hash", "ab"},
                   {"maybe_public_bucket_extension", ".mp4"}});
  // Takes the second of the three slots, so a gap would show up between the other two thumbnails.
  file("m_gone", {{"mod_deleted_at", "2024-05-01 12:00:00"}});
  file("m_image",
       {{"media_type", "png"}, {"public_bucket_directory_hash", "cd"}, {"maybe_public_bucket_extension", ".png"}});
  // Expected twice, as the last of the recent files and as the custom cover.
  const std::string image = R"({"token":"m_image","media_class":"image","media_type":"png",)"
                            R"("cdn_url":"https://cdn/media/c/cd/cd.png","maybe_thumbnail_template":)"
                            R"("https://cdn/cdn-cgi/image/width={WIDTH},quality=95/media/c/cd/cd.png",)"
                            R"("maybe_video_previews":null})";
  auto reply = ask("GET", "folders/folder/folder_1", as_ann);
  // Only the start and the end are compared; the remaining preview links of the video lie between
  // them.
  EXPECT_THAT(reply, testing::StartsWith(one_line(R"(
      {"success":true,"folder":{"token":"folder_1","name":"Trip","owner_user_token":"user_ann",
      "maybe_parent_folder_token":null,"last_media_thumbnails":[{"token":"m_video","media_class":"video",
      "media_type":"mp4","cdn_url":"https://cdn/media/a/ab/ab.mp4","maybe_thumbnail_template":null,
      "maybe_video_previews":{"still":"https://cdn/media/a/ab/ab.mp4-thumb.jpg",)")));
  // The image follows right after the braces that close the video's entry, so nothing was put in
  // for m_gone.
  EXPECT_THAT(reply, testing::EndsWith("}}," + image + R"(],"maybe_custom_cover_thumbnail":)" + image + one_line(R"(,
      "maybe_color_code":null,"has_star":true,"created_at":"2024-05-01T12:00:00Z",
      "updated_at":"2024-05-02T12:00:00Z","is_orphaned":false}})")));
}

TEST_F(FolderHandlersTest, AreChangedByTheirOwnerOnly) {
  // The doubled backslash leaves \t in the JSON text, which the server reads as a tab.
  auto cats = create("  Cats\\t");
  const std::string path = "folders/folder/" + cats;
  file("m_cover"), file("m_video", {{"media_class", "video"}, {"maybe_cover_image_media_file_token", "m_cover"}});
  // Both files have class audio, so their type decides: png is renderable by itself and gif isn't.
  file("m_gif", {{"media_class", "audio"}, {"media_type", "gif"}});
  file("m_png", {{"media_class", "audio"}, {"media_type", "png"}});
  file("m_gone", {{"user_deleted_at", "2024-05-01 12:00:00"}});
  // Exists and isn't deleted, but belongs to Ben, so Ann must get the same error as for a deleted
  // file.
  make_media_file(server.db, {{"maybe_creator_user_token", ben}}, MediaFileToken("m_bens"));

  // The longest name that is allowed; the case that adds one more x has 256 bytes and fails.
  const std::string full_name(255, 'x');
  const std::tuple<std::string, std::string, std::string> cases[] = {
      {"rename", R"({"new_name":"  "})", "400 name is empty"},
      {"rename", R"({"new_name":")" + full_name + R"(x"})", "400 name too long (max 255 chars)"},
      {"rename", R"({"new_name":")" + full_name + R"("})", std::string(success)},
      {"rename", R"({"new_name":" Lions "})", std::string(success)},
      {"star", R"({"has_star":true})", std::string(success)},
      {"star", "{}", "400"},
      {"color_code", R"({"maybe_color_code":"  seventeen letters"})", "400 color_code too long (max 16 chars)"},
      {"color_code", R"({"maybe_color_code":" sixteen letters. "})", std::string(success)},
      {"cover_image", R"({"maybe_media_file_token":"m_bens"})", "400 media file does not exist"},
      {"cover_image", R"({"maybe_media_file_token":"m_gone"})", "400 media file does not exist"},
      {"cover_image", R"({"maybe_media_file_token":"m_gif"})",
       "400 media file has no cover image and isn't a renderable image or video"},
      {"cover_image", R"({"maybe_media_file_token":"m_png"})",
       R"({"success":true,"maybe_resolved_cover_media_file_token":"m_png"})"},
      {"cover_image", R"({"maybe_media_file_token":"m_video"})",
       R"({"success":true,"maybe_resolved_cover_media_file_token":"m_cover"})"},
  };
  // The cases run in order on one folder, so the last accepted value of each kind remains: the
  // name Lions and the cover m_cover.
  for (const auto& [what, body, expected] : cases) {
    EXPECT_EQ(ask("PUT", path + "/" + what, as_ann, body), expected) << what << body;
    // Bad input is tried as the owner only. For others the answer could be the same 400, since
    // rename checks the name before it looks for the folder.
    if (expected.starts_with("400")) continue;
    EXPECT_EQ(ask("PUT", path + "/" + what, as_ben, body), "404") << what;
    EXPECT_EQ(ask("PUT", path + "/" + what, signed_out, body), "401") << what;
  }
  // The deletion reports success to Ben too, but Ann can still read the folder two requests later.
  EXPECT_EQ(ask("DELETE", path, as_ben), success);
  EXPECT_EQ(ask("GET", path, as_ben), "404");
  auto changed = ask("GET", path, as_ann);
  // The name and the color code were sent with blanks around them and must be stored without.
  for (auto part : {R"("name":"Lions")", R"("maybe_color_code":"sixteen letters.")", R"("has_star":true)",
                    R"("maybe_custom_cover_thumbnail":{"token":"m_cover")"})
    EXPECT_THAT(changed, testing::HasSubstr(part));

  // A body without a token removes the cover.
  EXPECT_EQ(ask("PUT", path + "/cover_image", as_ann, "{}"),
            R"({"success":true,"maybe_resolved_cover_media_file_token":null})");
  // A code of blanks only is trimmed to nothing and clears the color.
  EXPECT_EQ(ask("PUT", path + "/color_code", as_ann, R"({"maybe_color_code":" "})"), success);
  // The two fields are neighbors in the reply, so one substring checks both.
  EXPECT_THAT(ask("GET", path, as_ann), testing::HasSubstr(R"("maybe_custom_cover_thumbnail":null,)"
                                                           R"("maybe_color_code":null)"));
  EXPECT_EQ(ask("DELETE", path, as_ann), success);
  EXPECT_EQ(ask("GET", path, as_ann), "404");
}

TEST_F(FolderHandlersTest, OtherUsersNeitherSeeNorChangeThem) {
  file("m_anns");
  make_media_file(server.db, {{"maybe_creator_user_token", ben}}, MediaFileToken("m_bens"));
  // Each token also serves as the folder's name. folder_inner lies inside folder_anns, so there is
  // a nested folder for Ben to try to take.
  const std::tuple<std::string, UserToken, std::optional<std::string>> folders[] = {
      {"folder_bens", ben, std::nullopt}, {"folder_anns", ann, std::nullopt}, {"folder_inner", ann, "folder_anns"}};
  for (const auto& [token, owner, parent] : folders)
    server.db.insert(
        "folders",
        {{"token", token}, {"name", token}, {"owner_user_token", owner}, {"maybe_parent_folder_token", parent}});
  server.db.insert("folder_media_files", {{"folder_token", "folder_anns"}, {"media_file_token", "m_anns"}});
  // Puts the folder's own reply, its subfolders and its files into one text, so that a change to
  // any of them shows in a single comparison.
  auto seen_by_ann = [&] {
    return ask("GET", "folders/folder/folder_anns", as_ann) + listed("subfolders/folder_anns") +
           listed("media_files/folder_anns");
  };
  const auto before = seen_by_ann();

  // Method, path, body and the start of the expected reply. Ben's attempts don't all fail in the
  // same way: removing subfolders from Ann's folder succeeds with a count of 0, while removing
  // files from it gives 404. For a move, a foreign destination gives 404 and a foreign source 400.
  const std::tuple<std::string, std::string, std::string, std::string> requests[] = {
      {"GET", "list_all", "", R"({"success":true,"folders":[{"token":"folder_bens",)"},
      {"GET", "media_files_without_folder", "", R"({"success":true,"media_files":[{"token":"m_bens",)"},
      {"POST", "create", R"({"name":"a","maybe_parent_folder_token":"folder_anns"})",
       "400 parent folder does not exist"},
      {"GET", "folder/folder_anns", "", "404"},
      {"PUT", "folder/folder_anns/rename", R"({"new_name":"Mine"})", "404"},
      {"PUT", "folder/folder_anns/star", R"({"has_star":true})", "404"},
      {"PUT", "folder/folder_anns/color_code", R"({"maybe_color_code":"red"})", "404"},
      {"PUT", "folder/folder_anns/cover_image", R"({"maybe_media_file_token":"m_bens"})", "404"},
      {"GET", "subfolders/folder_anns", "", "404"},
      {"POST", "subfolders/folder_anns/bulk_add", R"({"subfolder_tokens":["folder_bens"]})", "404"},
      {"POST", "subfolders/folder_bens/bulk_add", R"({"subfolder_tokens":["folder_inner"]})",
       R"({"success":true,"accepted_subfolder_tokens":[]})"},
      {"POST", "subfolders/folder_anns/bulk_remove", R"({"subfolder_tokens":["folder_inner"]})",
       R"({"success":true,"removed_count":0})"},
      {"GET", "media_files/folder_anns", "", "404"},
      {"POST", "media_files/folder_anns/bulk_add", R"({"media_file_tokens":["m_bens"]})", "404"},
      {"POST", "media_files/folder_anns/bulk_remove", R"({"media_file_tokens":["m_anns"]})", "404"},
      {"POST", "media_files/folder_anns/bulk_move", R"({"source_folder":"folder_bens","media_file_tokens":["m_bens"]})",
       "404"},
      {"POST", "media_files/folder_bens/bulk_move", R"({"source_folder":"folder_anns","media_file_tokens":["m_anns"]})",
       "400 source folder does not exist"},
      {"DELETE", "folder/folder_anns", "", std::string(success)},
  };
  for (const auto& [method, path, body, expected] : requests) {
    SCOPED_TRACE(method + " " + path);
    // Compares the start only, because the list replies go on with fields that don't matter here.
    EXPECT_THAT(ask(method, "folders/" + path, as_ben, body), testing::StartsWith(expected));
    // The same request without a session must give 401, even where Ben is told of success.
    EXPECT_EQ(ask(method, "folders/" + path, signed_out, body), "401");
    // Checked after each pair of requests, so the trace names the request that changed something.
    EXPECT_EQ(seen_by_ann(), before);
  }
}

TEST_F(FolderHandlersTest, CanBeNested) {
  // The declarations are evaluated from left to right, so animals has its token when cats is
  // created inside it.
  auto animals = create("animals"), cats = create("cats", animals), dogs = create("dogs"), plants = create("plants");
  const std::string inside = "folders/subfolders/" + animals;
  auto tokens = [](const std::vector<std::string>& folders) {
    // Doubled braces are literal ones in fmt: for a and b this gives
    // {"subfolder_tokens":["a","b"]}.
    return fmt::format(R"({{"subfolder_tokens":["{}"]}})", fmt::join(folders, "\",\""));
  };
  // Unsuitable tokens are dropped without failing the request. Here animals is the folder itself
  // and folder_none doesn't exist, which leaves dogs.
  EXPECT_EQ(ask("POST", inside + "/bulk_add", as_ann, tokens({dogs, animals, "folder_none"})),
            fmt::format(R"({{"success":true,"accepted_subfolder_tokens":["{}"]}})", dogs));
  // cats already lies inside animals, so accepting this would close a loop.
  EXPECT_EQ(ask("POST", "folders/subfolders/" + cats + "/bulk_add", as_ann, tokens({animals})),
            R"({"success":true,"accepted_subfolder_tokens":[]})");
  EXPECT_EQ(ask("POST", inside + "/bulk_add", as_ben, tokens({dogs})), "404");
  // All 501 entries are the same token, so the limit applies to the entries as sent and not to the
  // distinct ones.
  EXPECT_EQ(ask("POST", inside + "/bulk_add", as_ann, tokens(std::vector<std::string>(501, dogs))),
            "400 too many subfolders in one request (max 500)");
  // dogs was created after cats and comes first.
  EXPECT_EQ(listed("subfolders/" + animals), "dogs cats ");
  EXPECT_EQ(ask("GET", inside, as_ben), "404");

  // Ben gets a count of 0 instead of 404. That nothing was removed is proved by the next request,
  // which still finds dogs.
  EXPECT_EQ(ask("POST", inside + "/bulk_remove", as_ben, tokens({dogs})), R"({"success":true,"removed_count":0})");
  // plants was never inside animals, so it doesn't count.
  EXPECT_EQ(ask("POST", inside + "/bulk_remove", as_ann, tokens({dogs, plants})),
            R"({"success":true,"removed_count":1})");
  EXPECT_EQ(listed("subfolders/" + animals), "cats ");

  EXPECT_EQ(ask("POST", "folders/create", as_ben, R"({"name":"a","maybe_parent_folder_token":")" + animals + "\"}"),
            "400 parent folder does not exist");
  // Deleting a folder keeps its subfolders: cats can still be read and is now marked as orphaned.
  ask("DELETE", "folders/folder/" + animals, as_ann);
  EXPECT_TRUE(ask_for<FolderReply>("GET", "folders/folder/" + cats, as_ann).folder.is_orphaned);
}

// The database ignores trailing blanks of a token.
TEST_F(FolderHandlersTest, CannotContainThemselvesUnderAnySpelling) {
  auto animals = create("animals"), cats = create("cats", animals);
  // In order: the folder itself with a trailing blank, its parent with a trailing blank, and the
  // folder itself with the blank in the path, encoded as %20. A plain string comparison would take
  // each pair for different folders, while the database would match them.
  const std::pair<std::string, std::string> cases[] = {
      {animals, animals + " "}, {cats, animals + " "}, {animals + "%20", animals}};
  for (const auto& [parent, folder] : cases)
    EXPECT_EQ(ask("POST", "folders/subfolders/" + parent + "/bulk_add", as_ann,
                  fmt::format(R"({{"subfolder_tokens":["{}"]}})", folder)),
              R"({"success":true,"accepted_subfolder_tokens":[]})");
}

TEST_F(FolderHandlersTest, ListsRejectTheCursorsOfOtherLists) {
  auto a = create("a"), b = create("b", a), c = create("c", a);
  std::string cursor, subfolder_cursor;
  // list_all includes nested folders, newest first. The limit of 2 leaves a for the next page.
  EXPECT_EQ(listed("list_all?limit=2", &cursor), "c b ...");
  // This page is full, so it carries a cursor although nothing is left; the next page is then
  // empty and has none.
  EXPECT_EQ(listed("list_all?limit=1&cursor=" + cursor, &cursor), "a ...");
  EXPECT_EQ(listed("list_all?limit=1&cursor=" + cursor), "");
  // A limit of 0 is allowed and gives an empty page without a cursor.
  EXPECT_EQ(listed("list_all?limit=0"), "");
  EXPECT_EQ(listed("list_all?limit=5000"), "c b a ");
  // b and c both lie inside a, so a limit of 1 leaves one over and yields a cursor of the
  // subfolder list.
  EXPECT_EQ(listed("subfolders/" + a + "?limit=1", &subfolder_cursor), "c ...");
  // The subfolder cursor is valid for its own list but not for this one. An empty cursor is an
  // error as well and doesn't mean the first page.
  for (const auto& bad : {subfolder_cursor, std::string("nonsense"), std::string()})
    EXPECT_EQ(ask("GET", "folders/list_all?cursor=" + bad, as_ann), "400 Invalid pagination cursor.") << bad;
  EXPECT_EQ(ask("GET", "folders/list_all?limit=-1", as_ann), "400");
  // The session is checked before the cursor, so this isn't a 400.
  EXPECT_EQ(ask("GET", "folders/list_all?cursor=nonsense", signed_out), "401");
}

TEST_F(FolderHandlersTest, AreListedAThousandAtATime) {
  // One row more than a page can hold. The values are SQL expressions, hence the inner quotes, and
  // seq numbers the rows.
  server.db.insert_many("folders", 1001,
                        {{"token", "CONCAT('folder_', seq)"}, {"name", "'x'"}, {"owner_user_token", "'user_ann'"}});
  // The larger limit is cut to 1000 and not rejected. Each folder adds one x to the text, and
  // neither the blanks nor the dots contain any.
  EXPECT_EQ(std::ranges::count(listed("list_all?limit=1001"), 'x'), 1000);
}

TEST_F(FolderHandlersTest, HoldMediaFiles) {
  auto cats = create("cats"), dogs = create("dogs");
  file("m_1", {{"media_class", "video"}}), file("m_2"), file("m_gone", {{"user_deleted_at", "2024-05-01 12:00:00"}});
  // Files marked like this are left out of media_files_without_folder, but they can be put into a
  // folder and are listed there.
  file("m_3", {{"is_intermediate_system_file", true}});
  // Sends the same body for all three actions, though only a move depends on the source folder.
  // `files` is a JSON array given as text.
  auto change = [&](const std::string& folder, const std::string& how, std::string_view files,
                    std::string_view source = "") {
    return ask("POST", fmt::format("folders/media_files/{}/bulk_{}", folder, how), as_ann,
               fmt::format(R"({{"source_folder":"{}","media_file_tokens":{}}})", source, files));
  };
  EXPECT_EQ(listed("media_files_without_folder"), "m_2 m_1 ");
  EXPECT_EQ(listed("media_files_without_folder?filter_media_class=video"), "m_1 ");
  // The reply keeps the order of the request, without the deleted file and without the repetition
  // of m_1.
  EXPECT_EQ(change(cats, "add", R"(["m_3","m_gone","m_1","m_1"])"),
            R"({"success":true,"accepted_media_file_tokens":["m_3","m_1"]})");
  EXPECT_EQ(listed("media_files/" + cats), "m_3 m_1 ");
  // m_1 has left this list because it is now in a folder.
  EXPECT_EQ(listed("media_files_without_folder"), "m_2 ");

  // m_2 wasn't in cats but is moved to dogs all the same, so one file is removed from the source
  // and two are added.
  EXPECT_EQ(change(dogs, "move", R"(["m_1","m_2"])", cats), one_line(R"(
      {"success":true,"removed_from_source_count":1,"added_to_destination_count":2,
      "accepted_media_file_tokens":["m_1","m_2"]})"));
  EXPECT_EQ(listed("media_files/" + dogs), "m_2 m_1 ");
  // Both folders are checked even if there are no files to move. A missing source gives 400 and a
  // missing destination 404.
  EXPECT_EQ(change(dogs, "move", "[]", "folder_none"), "400 source folder does not exist");
  EXPECT_EQ(change("folder_none", "move", "[]", cats), "404");
  // With the same folder as source and destination, the move ends with zero counts before any
  // folder is looked up; otherwise folder_none would give an error as above.
  EXPECT_EQ(change("folder_none", "move", R"(["m_1"])", "folder_none"), one_line(R"(
      {"success":true,"removed_from_source_count":0,"added_to_destination_count":0,"accepted_media_file_tokens":[]})"));

  // m_3 is still in cats, so only m_1 is removed from dogs.
  EXPECT_EQ(change(dogs, "remove", R"(["m_1","m_3"])"), R"({"success":true,"removed_count":1})");
  EXPECT_EQ(change("folder_none", "remove", "[]"), "404");
  // The 501 entries repeat one token, so they are counted before repetitions are dropped. In the
  // move the source is empty, yet the reply is about the number of files, so that check comes
  // first.
  auto many = fmt::format("[{}]", fmt::join(std::vector<std::string>(501, R"("m_1")"), ","));
  for (auto how : {"add", "move", "remove"})
    EXPECT_EQ(change(cats, how, many), "400 too many media files in one request (max 500)");
}

TEST_F(FolderHandlersTest, ListTheirMediaFilesWithAllFields) {
  // Common to both lists, but kept apart from `rest` because the folder's list has another field
  // in front of it.
  const std::string times = R"("created_at":"2024-05-01T12:00:00Z","updated_at":"2024-05-02T12:00:00Z")";
  auto cats = create("cats");
  file("m_1", {{"media_class", "video"},
               {"media_type", "webm"},
               {"maybe_title", "A cat"},
               {"maybe_origin_filename", "cat.webm"},
               {"maybe_frame_width", 640},
               {"maybe_duration_millis", 1500},
               {"creator_set_visibility", "private"},
               {"public_bucket_directory_hash", "ab"},
               {"created_at", "2024-05-01 12:00:00"},
               {"updated_at", "2024-05-02 12:00:00"}});
  // Stops before the value of image_index, so the test doesn't depend on which default cover is
  // picked.
  const std::string shown = one_line(R"(
      {"success":true,"media_files":[{"token":"m_1","media_class":"video","media_type":"webm",
      "maybe_prompt_token":null,"maybe_batch_token":null,"media_links":{"cdn_url":"https://cdn/media/a/ab/file.bin",
      "maybe_thumbnail_template":null,"maybe_video_previews":null},
      "cover_image":{"maybe_cover_image_public_bucket_path":null,"maybe_cover_image_public_bucket_url":null,
      "maybe_links":null,"default_cover":{"image_index":)");
  const std::string rest = one_line(R"(
      "maybe_title":"A cat","maybe_original_filename":"cat.webm","maybe_frame_width":640,"maybe_frame_height":null,
      "maybe_duration_millis":1500,"creator_set_visibility":"private","is_user_upload":false,)");
  // Must be asked before the file is put into cats, since it then leaves this list.
  auto unfiled = ask("GET", "folders/media_files_without_folder", as_ann);
  EXPECT_THAT(unfiled, testing::StartsWith(shown));
  EXPECT_THAT(unfiled, testing::EndsWith(rest + times + R"(}],"maybe_cursor":null})"));

  // Inserted directly so that the time of adding is known and can be compared below.
  server.db.insert("folder_media_files",
                   {{"folder_token", cats}, {"media_file_token", "m_1"}, {"created_at", "2024-05-03 12:00:00"}});
  auto filed = ask("GET", "folders/media_files/" + cats, as_ann);
  EXPECT_THAT(filed, testing::StartsWith(shown));
  // A folder's list has two fields more than the list of unfiled files:
  // is_intermediate_system_file and added_to_folder_at.
  EXPECT_THAT(filed, testing::EndsWith(rest + R"("is_intermediate_system_file":false,)" + times +
                                       R"(,"added_to_folder_at":"2024-05-03T12:00:00Z"}],"maybe_cursor":null})"));
}

}  // namespace
