/*
 * Runs the inserts, reads, edits and lists of media files against a test database. The tests write
 * rows through insert_file or the real insert functions, call one query, and compare the outcome
 * as compact text: row gives the stored columns of one file as a JSON array, and names gives the
 * files of a list in their order. Many tests share one set of rows among several cases, in which
 * each row differs from the others in a property that a query must respect. The order of the
 * inserts therefore matters, since it decides the ids and with them the order of many lists.
 */
#include <gmock/gmock.h>

#include "lib/json/json.h"
#include "schema/database/mysql_queries/queries/media_files/edit_media_file.h"
#include "schema/database/mysql_queries/queries/media_files/get_media_files.h"
#include "schema/database/mysql_queries/queries/media_files/insert_media_file.h"
#include "schema/database/mysql_queries/queries/media_files/list_media_files.h"
#include "tests/testing/rows.h"

namespace mysql_queries {
namespace {

using namespace std::chrono_literals;
using bucket_paths::MediaFileBucketPath;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;
using testing::UnorderedElementsAre;

// These are only tokens. A test that needs the users themselves inserts rows for them, and files
// can name a creator who has no row.
const UserToken ann("user_ann"), ben("user_ben");

// GoogleTest creates a new fixture, and so a new TestDatabase, for each test. Tests can therefore
// reuse names such as "file" without disturbing each other.
class MediaFilesTest : public testing::Test {
 protected:
  // Inserts a public image that ann generated, unless the columns say otherwise.
  MediaFileToken insert_file(std::string_view name, Columns columns = {}) {
    // Columns from the caller win over the default creator; a creator of std::nullopt makes a file
    // without one. The prefix "m_" is what names() cuts off again, so both must change together.
    return make_media_file(db, with_defaults(std::move(columns), {{"maybe_creator_user_token", ann}}),
                           MediaFileToken("m_" + std::string(name)));
  }
  // Reads the columns as the text of one JSON array, so that a single comparison covers several
  // values, their types and NULL. For example, "creator_set_visibility, maybe_mod_user_token"
  // gives ["private", "user_ben"]. The columns are pasted into the statement and can be a whole
  // list, while the token is bound.
  std::string row(const MediaFileToken& file, std::string_view columns) {
    return must(Transactor(db).fetch_one<std::string>(
        fmt::format("SELECT JSON_ARRAY({}) FROM media_files WHERE token = ?", columns), file));
  }

  TestDatabase db;
};

// Returns "a b c" for the files m_a, m_b and m_c.
template <class File, class E>
std::string names(const Result<std::vector<File>, E>& files) {
  // The separator is added before each name but the first, so an empty list gives "". The order of
  // the files is kept, which lets a single string check both the content and the sorting of a
  // list.
  std::string names;
  for (const File& file : must(files)) names += (names.empty() ? "" : " ") + file.token.text.substr(2);
  return names;
}

// ---- inserts ----

InsertMediaFileGenericArgs generated_image() {
  // Sets just the three fields without which the insert is refused, as InsertReportsAMissingField
  // shows. Tests add what they need to this.
  return {
      .media_type = MediaFileType::Png, .origin_category = MediaFileOriginCategory::Inference, .checksum_sha2 = "aa"};
}

TEST_F(MediaFilesTest, InsertStoresAllValuesAndNumbersTheCreatorsFiles) {
  // The path has a prefix but no extension, so the row must show null for the extension and not an
  // empty string.
  auto path = MediaFileBucketPath::generate_new("image_", std::nullopt);
  // There is no creator here, so both synthetic ids stay null. They number the files of one
  // creator and have no meaning without one.
  auto unknown = must(insert_media_file_generic(db.pool(), path, generated_image()));
  EXPECT_EQ(row(unknown.token,
                "id, media_class, media_type, origin_category, origin_product_category, checksum_sha2,"
                " public_bucket_directory_hash, maybe_public_bucket_prefix, maybe_public_bucket_extension,"
                " creator_ip_address, creator_set_visibility, is_user_upload, file_size_bytes,"
                " maybe_creator_file_synthetic_id, maybe_creator_category_synthetic_id"),
            fmt::format(R"([{}, "unknown", "png", "inference", "unknown", "aa", "{}", "image_", null, "127.0.0.1", )"
                        R"("public", 0, 0, null, null])",
                        unknown.id, path.object_hash));

  auto anns = generated_image();
  anns.maybe_creator_user_token = ann;
  anns.extra_file_modification_info = FaceFusionVideoExtraInfo{.a = MediaFileToken("m_1")};
  auto first = must(insert_media_file_generic(db.pool(), path, anns));
  // The same creator but another category: the number among all of ann's files goes on, while the
  // number within the category starts again at 1.
  auto studio = must(insert_media_file_generic(db.pool(), path, anns, IdCategory::StudioRender));
  anns.generated_by_worker = std::string(300, 'x');  // too long, so the insert fails and must not use up numbers
  // The numbers must be taken back together with the failed insert. If they were kept, the last
  // file would get [4, 3] instead of [3, 2].
  EXPECT_FALSE(insert_media_file_generic(db.pool(), path, anns));
  anns.generated_by_worker = "w";
  auto last = must(insert_media_file_generic(db.pool(), path, anns));
  constexpr auto numbers = "maybe_creator_file_synthetic_id, maybe_creator_category_synthetic_id";
  // The first file begins both counts. The studio file is ann's second file but the first of its
  // category. The last one is her third file and the second in the default category.
  EXPECT_EQ(row(first.token, numbers), "[1, 1]");
  EXPECT_EQ(row(studio.token, numbers), "[2, 1]");
  EXPECT_EQ(row(last.token, numbers), "[3, 2]");
  // The column holds JSON as text, so JSON_ARRAY returns it as a quoted string with escaped quotes
  // and not as a nested object.
  EXPECT_EQ(row(last.token, "extra_file_modification_info"), R"(["{\"F\":{\"a\":\"m_1\"}}"])");
}

TEST_F(MediaFilesTest, InsertReportsAMissingField) {
  // Takes a valid set of arguments, lets the caller spoil it, and returns the text of the
  // resulting error. It calls error() directly, so it may be used only for inserts that fail.
  auto missing = [&](auto change) {
    auto file = generated_image();
    change(file);
    return insert_media_file_generic(db.pool(), MediaFileBucketPath::generate_new({}, {}), file).error().display();
  };
  // Two fields are missing here, and only the media type is reported, so it is checked before the
  // checksum.
  EXPECT_EQ(missing([](auto& file) { file.media_type.reset(), file.checksum_sha2.reset(); }),
            "Missing required field: Media file type is required");
  EXPECT_EQ(missing([](auto& file) { file.checksum_sha2.reset(); }),
            "Missing required field: Checksum SHA2 is required");
  EXPECT_EQ(missing([](auto& file) { file.origin_category.reset(); }),
            "Missing required field: Origin category is required");
  // A checksum of 1000 characters is present, so it passes the check for required fields and is
  // refused only by the database. Only the beginning of the message is compared, as the rest comes
  // from the database error.
  EXPECT_TRUE(missing([](auto& file) {
                file.checksum_sha2 = std::string(1000, 'x');
              }).starts_with("Probably database error: "));
}

TEST_F(MediaFilesTest, GeneratedFilesAreNotStoredAsUploads) {
  using Provider = std::optional<GenerationProvider>;
  // Asks for both flags to be true in each case, so that a 0 in the result shows that the insert
  // itself cleared the flag. The upload origin decides which of the two insert functions is
  // called.
  auto insert = [&](Provider provider, std::optional<FileUploadOrigin> upload_origin) {
    auto file = generated_image();
    file.maybe_generation_provider = provider;
    file.is_intermediate_system_file = true;
    file.is_user_upload = true;
    auto path = MediaFileBucketPath::generate_new({}, {});
    auto inserted = upload_origin ? insert_media_file_from_file_upload(db.pool(), path, *upload_origin, file)
                                  : insert_media_file_generic(db.pool(), path, file);
    return row(must(inserted).token, "origin_category, is_user_upload, is_intermediate_system_file");
  };
  // Naming a provider clears the upload flag in both functions. The intermediate flag is cleared
  // only when a provider meets an upload origin. For one of the providers the category becomes
  // "inference3rd", and this takes precedence over the upload origin, as the last case shows; for
  // the other, the category stays as it would be without a provider.
  const std::tuple<Provider, std::optional<FileUploadOrigin>, std::string_view> cases[] = {
      {std::nullopt, std::nullopt, R"(["inference", 1, 1])"},
      {GenerationProvider::Zentile, std::nullopt, R"(["inference", 0, 1])"},
      {GenerationProvider::Fal, std::nullopt, R"(["inference3rd", 0, 1])"},
      {std::nullopt, FileUploadOrigin::Studio, R"(["studio", 1, 1])"},
      {std::nullopt, FileUploadOrigin::OtherUpload, R"(["upload", 1, 1])"},
      {GenerationProvider::Zentile, FileUploadOrigin::Upload, R"(["upload", 0, 0])"},
      {GenerationProvider::Fal, FileUploadOrigin::Studio, R"(["inference3rd", 0, 0])"},
  };
  for (const auto& [provider, origin, expected] : cases) EXPECT_EQ(insert(provider, origin), expected);
}

// ---- single files and batches ----

TEST_F(MediaFilesTest, ReadsAFileWithItsRelatedRecords) {
  db.insert("users", {{"token", ann}, {"username", "ann"}, {"display_name", "Ann"}, {"email_gravatar_hash", "ga"}});
  // The second user creates the model weight, so that the test notices if the creator of the file
  // and the creator of the weight are mixed up.
  db.insert("users", {{"token", ben}, {"username", "ben"}, {"display_name", "Ben"}, {"email_gravatar_hash", "gb"}});
  // The key "zz" isn't known to the payload. It must be skipped without making the other arguments
  // unreadable, so only "sn" appears in the result.
  db.insert("prompts", {{"token", "prompt_1"}, {"maybe_other_args", R"({"sn":"pixel_art","zz":1})"}});
  db.insert("entity_stats", {{"entity_type", "media_file"},
                             {"entity_token", "m_file"},
                             {"bookmark_count", 3},
                             {"ratings_positive_count", 1},
                             {"ratings_negative_count", 2}});
  // This row has the same token but another entity type. If the join ignored the type, the file
  // could show 9 bookmarks instead of 3, or be returned twice.
  db.insert("entity_stats", {{"entity_type", "comment"}, {"entity_token", "m_file"}, {"bookmark_count", 9}});
  db.insert("featured_items", {{"entity_type", "media_file"}, {"entity_token", "m_file"}});
  db.insert("model_weights", {{"token", "weight_1"},
                              {"title", "Weight"},
                              {"weights_type", "rvc_v2"},
                              {"weights_category", "voice_conversion"},
                              {"creator_user_token", ben},
                              {"maybe_cover_image_media_file_token", "m_weight_cover"}});
  // The cover is private, yet its location is still returned with the file that uses it.
  insert_file("cover", {{"public_bucket_directory_hash", "ch"},
                        {"maybe_public_bucket_prefix", "cp"},
                        {"maybe_public_bucket_extension", "ce"},
                        {"creator_set_visibility", "private"}});
  insert_file("weight_cover", {{"public_bucket_directory_hash", "wh"},
                               {"maybe_public_bucket_prefix", "wp"},
                               {"maybe_public_bucket_extension", "we"}});
  // Fills the columns with distinct values, so that two swapped columns would show. Some values
  // test conversions: the duration doesn't fit in 32 bits, the upload flag of 2 must be read as
  // true, and the extra info has no tag that names its type.
  auto token = insert_file("file", {{"media_class", "video"},
                                    {"media_type", "mp4"},
                                    {"maybe_engine_category", "scene"},
                                    {"maybe_animation_type", "rokoko"},
                                    {"maybe_mime_type", "video/mp4"},
                                    {"maybe_batch_token", "batch_g_1"},
                                    {"maybe_style_transfer_source_media_file_token", "m_style"},
                                    {"maybe_scene_source_media_file_token", "m_scene"},
                                    {"maybe_title", "Title"},
                                    {"maybe_text_transcript", "Text"},
                                    {"maybe_origin_filename", "a.mp4"},
                                    {"maybe_duration_millis", 5'000'000'000},
                                    {"maybe_creator_anonymous_visitor_token", "avt_1"},
                                    {"creator_set_visibility", "hidden"},
                                    {"is_user_upload", 2},
                                    {"is_intermediate_system_file", 0},
                                    {"maybe_prompt_token", "prompt_1"},
                                    {"maybe_cover_image_media_file_token", "m_cover"},
                                    {"maybe_origin_model_token", "weight_1"},
                                    {"extra_file_modification_info", R"({"prompt":"cat","width":512})"},
                                    {"public_bucket_directory_hash", "fh"},
                                    {"maybe_public_bucket_prefix", "fp"},
                                    {"maybe_public_bucket_extension", ".mp4"},
                                    {"maybe_thumbnail_version", 1},
                                    {"created_at", "2024-05-01 12:00:00"},
                                    {"updated_at", "2024-05-02 12:00:00"}});

  auto file = must(get_media_file(db, token, false));
  ASSERT_TRUE(file);
  // The hash is "fh", the prefix "fp" and the extension ".mp4". The name consists of prefix, hash
  // and extension, and it lies in a directory named after the hash, below one named after the
  // hash's first letter.
  EXPECT_EQ(file->location.bucket_path().full_object_path(), "/media/f/fh/fpfh.mp4");
  // The fields of the Flattened structs appear at the top level, not in nested objects, and in the
  // order of the struct. The whole text is compared, so a field that is added, renamed or moved in
  // MediaFile must be changed here too.
  EXPECT_EQ(
      json::write(*file),
      R"({"token":"m_file","media_class":"video","media_type":"mp4","maybe_engine_category":"scene",)"
      R"("maybe_animation_type":"rokoko","maybe_mime_type":"video/mp4","maybe_batch_token":"batch_g_1",)"
      R"("maybe_style_transfer_source_media_file_token":"m_style","maybe_scene_source_media_file_token":"m_scene",)"
      R"("maybe_title":"Title","maybe_text_transcript":"Text","maybe_origin_filename":"a.mp4",)"
      R"("maybe_duration_millis":5000000000,"maybe_creator_user_token":"user_ann","maybe_creator_username":"ann",)"
      R"("maybe_creator_display_name":"Ann","maybe_creator_gravatar_hash":"ga",)"
      R"("maybe_creator_anonymous_visitor_token":"avt_1","creator_set_visibility":"hidden","is_user_upload":true,)"
      R"("is_intermediate_system_file":false,"maybe_prompt_token":"prompt_1","maybe_prompt_args":{"sn":"pixel_art"},)"
      R"("maybe_file_cover_image_public_bucket_hash":"ch","maybe_file_cover_image_public_bucket_prefix":"cp",)"
      R"("maybe_file_cover_image_public_bucket_extension":"ce","maybe_model_weights_token":"weight_1",)"
      R"("maybe_model_weights_title":"Weight","maybe_model_weights_type":"rvc_v2",)"
      R"("maybe_model_weights_category":"voice_conversion","maybe_model_cover_image_public_bucket_hash":"wh",)"
      R"("maybe_model_cover_image_public_bucket_prefix":"wp","maybe_model_cover_image_public_bucket_extension":"we",)"
      R"("maybe_model_weight_creator_user_token":"user_ben","maybe_model_weight_creator_username":"ben",)"
      R"("maybe_model_weight_creator_display_name":"Ben","maybe_model_weight_creator_gravatar_hash":"gb",)"
      R"("extra_media_file_info":{"S":{"prompt":"cat","width":512}},"public_bucket_directory_hash":"fh",)"
      R"("maybe_public_bucket_prefix":"fp","maybe_public_bucket_extension":".mp4","maybe_thumbnail_version":1,)"
      R"("maybe_ratings_positive_count":1,"maybe_ratings_negative_count":2,"maybe_bookmark_count":3,"is_featured":true,)"
      R"("created_at":"2024-05-01T12:00:00Z","updated_at":"2024-05-02T12:00:00Z"})");

  // A list entry reads the same columns.
  auto item = must(batch_get_media_files_by_tokens(db, {token}, false)).at(0);
  // The title comes from the model weight that maybe_origin_model_token names, not from a column
  // of the file.
  EXPECT_EQ(item.maybe_origin_model_title, "Weight");
  EXPECT_EQ(item.creator.maybe_creator_username, "ann");
  EXPECT_EQ(item.stats.maybe_bookmark_count, 3);
  // This test sets no product category, so this is the value that a file from insert_file has by
  // default.
  EXPECT_EQ(item.origin_product_category, MediaFileOriginProductCategory::ImageGen);
}

TEST_F(MediaFilesTest, ReadsAFileWithoutRelatedRecords) {
  // Arguments that can't be parsed must come back as absent and must not make the whole file
  // unreadable.
  db.insert("prompts", {{"token", "prompt_1"}, {"maybe_other_args", "not JSON"}});
  // The file was featured once, but the entry is deleted, so it must not count.
  db.insert("featured_items",
            {{"entity_type", "media_file"}, {"entity_token", "m_file"}, {"deleted_at", "2024-01-01"}});
  // The prompt exists but is unreadable, and the extra info is an empty object that fits no known
  // type. Both cases end as std::nullopt below.
  auto token = insert_file("file", {{"maybe_prompt_token", "prompt_1"}, {"extra_file_modification_info", "{}"}});
  auto file = must(get_media_file(db, token, false));
  ASSERT_TRUE(file);
  EXPECT_EQ(file->creator.maybe_creator_user_token, std::nullopt);  // the user doesn't exist
  EXPECT_EQ(file->maybe_prompt_args, std::nullopt);
  EXPECT_EQ(file->extra_media_file_info, std::nullopt);
  EXPECT_EQ(file->stats.maybe_bookmark_count, std::nullopt);
  EXPECT_FALSE(file->is_featured);
}

TEST_F(MediaFilesTest, DeletedFilesAreReturnedOnlyOnRequest) {
  // The files by_user and by_mod are deleted through the two functions under test, while a and b
  // stay live as a comparison.
  auto a = insert_file("a"), b = insert_file("b"), by_user = insert_file("by_user"), by_mod = insert_file("by_mod");
  must(delete_media_file_as_user(db.pool(), by_user));
  must(delete_media_file_as_mod(db.pool(), by_mod, ben));
  auto other = insert_file("other", {{"mod_deleted_at", "2024-01-01"}});  // stays deleted
  for (const auto& deleted : {by_user, by_mod}) {
    // Here must() demands that the query itself succeeds: a deleted file is reported as not found,
    // not as an error.
    EXPECT_FALSE(must(get_media_file(db, deleted, false)));
    EXPECT_FALSE(must(lookup_media_file_for_cover_check(db, deleted)));
    EXPECT_FALSE(must(find_media_file_to_replace(db, deleted)));
  }
  EXPECT_TRUE(must(get_media_file(db, by_user, true)));
  // The token is bound as a value, so it is compared as a whole and matches nothing. If it were
  // pasted into the statement, the quote would end the string and the condition would hold for
  // other rows.
  EXPECT_FALSE(must(get_media_file(db, MediaFileToken("\" OR 1 = 1 #"), true)));

  // The list names a twice and contains a token that doesn't exist. The results must hold a only
  // once and skip the unknown token without an error.
  const std::vector<MediaFileToken> tokens{a, by_user, by_mod, b, a, other, MediaFileToken("m_unknown")};
  // Sorts the characters, not the words, so "b a" and "a b" both become " ab". Expected and actual
  // names both pass through it, which makes the comparison independent of the order in which a
  // batch comes back.
  auto sorted = [](std::string names) {
    std::ranges::sort(names);
    return names;
  };
  for (bool can_see_deleted : {false, true}) {
    auto expected = sorted(can_see_deleted ? "a b by_user by_mod other" : "a b");
    EXPECT_EQ(sorted(names(batch_get_media_files(db, tokens, can_see_deleted))), expected);
    EXPECT_EQ(sorted(names(batch_get_media_files_by_tokens(db, tokens, can_see_deleted))), expected);
  }
  // This query has no switch for deleted files and leaves them out.
  EXPECT_EQ(sorted(names(batch_get_media_file_thumbnails_by_tokens(db, tokens))), sorted("a b"));
  // MySQL doesn't accept an empty IN list, so a request without tokens needs a result of its own:
  // an empty list, not an error.
  EXPECT_THAT(must(batch_get_media_files(db, {}, true)), IsEmpty());

  must(undelete_media_file_as_user(db.pool(), by_user));
  must(undelete_media_file_as_mod(db.pool(), by_mod, ben));
  // Both kinds of deletion can be undone. The file named other was not restored, so it is still
  // missing, which shows that restoring touches only the given file.
  EXPECT_EQ(sorted(names(batch_get_media_files(db, tokens, false))), sorted("a b by_user by_mod"));
}

TEST_F(MediaFilesTest, ThumbnailsAreReturnedForUnknownTypes) {
  // Neither the class nor the type is a value that the enums know, as can happen when a row holds
  // a value newer than the program.
  auto odd = insert_file("odd", {{"media_class", "hologram"}, {"media_type", "holo"}, {"maybe_thumbnail_version", 4}});
  auto row = must(batch_get_media_file_thumbnails_by_tokens(db, {odd})).at(0);
  // Thumbnails fall back to Image for both fields, so one unknown row can't spoil a page of
  // thumbnails.
  EXPECT_EQ(row.media_class, MediaFileClass::Image);
  EXPECT_EQ(row.media_type, MediaFileType::Image);
  EXPECT_EQ(row.location.maybe_thumbnail_version, 4);
  // The result itself is tested here, without must(): these queries report an error for unknown
  // values, which differs from a file that isn't found.
  EXPECT_FALSE(get_media_file(db, odd, false));
  EXPECT_FALSE(batch_get_media_files_by_tokens(db, {odd}, false));
  EXPECT_FALSE(lookup_media_file_for_cover_check(db, odd));
}

TEST_F(MediaFilesTest, CoverCheckReturnsCreatorAndType) {
  auto file = insert_file(
      "file", {{"media_class", "video"}, {"media_type", "mp4"}, {"maybe_cover_image_media_file_token", "m_cover"}});
  auto found = must(lookup_media_file_for_cover_check(db, file));
  ASSERT_TRUE(found);
  // No user has been inserted, and still the token is returned. It is thus read from the file,
  // whereas get_media_file gives no creator when the user doesn't exist.
  EXPECT_EQ(found->maybe_creator_user_token, ann);
  EXPECT_EQ(found->media_class, MediaFileClass::Video);
  EXPECT_EQ(found->media_type, MediaFileType::Mp4);
  EXPECT_EQ(found->maybe_cover_image_media_file_token, MediaFileToken("m_cover"));
  must(delete_media_file_as_user(db.pool(), file));
  EXPECT_FALSE(must(lookup_media_file_for_cover_check(db, file)));
}

TEST_F(MediaFilesTest, TheOldestFileOfABatchTellsWhoBeganIt) {
  const BatchGenerationToken batch("batch_g_1");
  // A batch without files has no creator to report, and this is not an error.
  EXPECT_FALSE(must(find_creator_of_batch(db, batch)));
  // The files are marked as deleted, because a deleted file still tells who began the batch.
  auto insert = [&](std::string_view name, std::string_view created_at, const UserToken& creator) {
    insert_file(name, {{"maybe_batch_token", batch},
                       {"created_at", created_at},
                       {"maybe_creator_user_token", creator},
                       {"user_deleted_at", "2024-02-01"}});
  };
  insert("younger", "2024-01-02", ann);
  EXPECT_EQ(must(find_creator_of_batch(db, batch))->maybe_creator_user_token, ann);
  // Inserted second but dated earlier, so the date decides and not the id.
  insert("oldest", "2024-01-01", ben);
  // Has the same date as the oldest file but a higher id. The answer stays ben, so among equal
  // dates the file inserted first wins.
  insert("of the same second", "2024-01-01", ann);
  EXPECT_EQ(must(find_creator_of_batch(db, batch))->maybe_creator_user_token, ben);
}

// ---- edits ----

TEST_F(MediaFilesTest, EditsChangeOnlyTheGivenFile) {
  using Edit = std::function<Result<void, DatabaseError>(const MediaFileToken&)>;
  // Each case names the columns to read, the edit, and the expected row. The cases also fix the
  // finer rules: a title is trimmed, and a blank one is stored as null; an absent cover removes
  // the old one; an absent moderator clears the stored moderator.
  const std::tuple<const char*, Edit, std::string_view> cases[] = {
      {"maybe_title", [&](auto& file) { return rename_media_file(db, file, " New name "); }, R"(["New name"])"},
      {"maybe_title", [&](auto& file) { return rename_media_file(db, file, "  "); }, "[null]"},
      {"maybe_cover_image_media_file_token",
       [&](auto& file) { return set_media_file_cover_image(db, file, MediaFileToken("m_new")); }, R"(["m_new"])"},
      {"maybe_cover_image_media_file_token",
       [&](auto& file) { return set_media_file_cover_image(db, file, std::nullopt); }, "[null]"},
      {"maybe_animation_type",
       [&](auto& file) { return update_media_file_animation_type(db, file, MediaFileAnimationType::Mixamo); },
       R"(["mixamo"])"},
      {"maybe_engine_category",
       [&](auto& file) { return update_media_file_engine_category(db, file, MediaFileEngineCategory::Skybox); },
       R"(["skybox"])"},
      {"creator_set_visibility, maybe_mod_user_token",
       [&](auto& file) { return update_media_file_visibility(db, file, Visibility::Private, ben); },
       R"(["private", "user_ben"])"},
      {"creator_set_visibility, maybe_mod_user_token",
       [&](auto& file) { return update_media_file_visibility(db, file, Visibility::Hidden, std::nullopt); },
       R"(["hidden", null])"},
      {"creator_set_visibility, maybe_mod_user_token",
       [&](auto& file) {
         // This variant takes no moderator, so the stored "user_mod" must remain, unlike in the
         // case before it, where std::nullopt clears it.
         return db.pool().transaction([&](mysql::Transaction& transaction) {
           return update_media_file_visibility_transactional(transaction, file, Visibility::Hidden);
         });
       },
       R"(["hidden", "user_mod"])"},
      {"media_class, maybe_project_type, public_bucket_directory_hash, maybe_public_bucket_prefix,"
       " maybe_public_bucket_extension, maybe_mime_type, file_size_bytes, maybe_measured_millis, checksum_sha2,"
       " creator_ip_address",
       [&](auto& file) {
         // Replaces the stored contents of the file in one step: class, project type, location,
         // MIME type, size, duration, checksum and address. The absent prefix must be stored as
         // null and not keep an earlier value.
         return updated_media_file_stored_cloud_contents(
             db.pool(), file,
             {MediaFileClass::Project, MediaFileProjectType::Scene3d,
              MediaFileBucketPath::from_object_hash("h", std::nullopt, ".json"), "application/json", 12, 500, "bb",
              "::1", runtime::Clock::now()});
       },
       R"(["project", "scene_3d", "h", null, ".json", "application/json", 12, 500, "bb", "::1"])"},
  };
  for (const auto& [columns, edit, expected] : cases) {
    // The cases reuse the same two tokens, so the files of the previous case have to go first.
    must(Transactor(db).execute("DELETE FROM media_files"));
    Columns before{
        {"maybe_title", "Old"}, {"maybe_cover_image_media_file_token", "m_old"}, {"maybe_mod_user_token", "user_mod"}};
    auto file = insert_file("file", before), other = insert_file("other", before);
    // Both files start out the same. The columns of the second are remembered before the edit, so
    // an UPDATE without a proper WHERE clause would be noticed.
    auto others = row(other, columns);
    must(edit(file));
    EXPECT_EQ(row(file, columns), expected);
    EXPECT_EQ(row(other, columns), others);
  }
  // An edit that matches no row still succeeds, so callers can't learn from the result whether the
  // file exists.
  must(rename_media_file(db, MediaFileToken("m_unknown"), "x"));
}

TEST_F(MediaFilesTest, KeepsTheSaveThatBeganLast) {
  auto file = insert_file("file");
  // Stores contents whose save began the given number of seconds ago, and returns the checksum
  // that the file has afterwards. An outdated save must also succeed, since must() wraps the call;
  // only its contents are dropped.
  auto save = [&](std::string_view checksum, std::chrono::seconds ago) {
    must(updated_media_file_stored_cloud_contents(
        db.pool(), file, {.checksum_sha2 = std::string(checksum), .saved_at = runtime::Clock::now() - ago}));
    return row(file, "checksum_sha2");
  };
  EXPECT_EQ(save("first", 20s), R"(["first"])");
  EXPECT_EQ(save("newer", 10s), R"(["newer"])");
  // This save arrives last but began 15 seconds ago, before the stored one of 10 seconds ago, so
  // the newer contents stay.
  EXPECT_EQ(save("older", 15s), R"(["newer"])");
  // Moves the stored time almost an hour into the future, as if the clock had been set back since.
  // The next save must be accepted although its time is earlier; otherwise the file couldn't be
  // saved until the clock had caught up.
  must(Transactor(db).execute("UPDATE media_files SET maybe_saved_at = maybe_saved_at + INTERVAL 1 HOUR"));
  EXPECT_EQ(save("after the clock was set back", 5s), R"(["after the clock was set back"])");
  // The previous save stored a normal time again, so the usual rule applies: 10 seconds ago is
  // older than 5 seconds ago, and this save is dropped.
  EXPECT_EQ(save("older", 10s), R"(["after the clock was set back"])");
}

// ---- lists ----

TEST_F(MediaFilesTest, ListsAreFilteredByTypeOriginAndViewer) {
  // The library is looked up by username, so ann needs a row here. Ben has none, and his file
  // still appears in the list of all users' files.
  db.insert("users", {{"token", ann}, {"username", "ann"}});
  insert_file("a", {{"media_class", "video"}, {"media_type", "mp4"}, {"maybe_engine_category", "scene"}});
  insert_file("b", {{"is_user_upload", true}, {"origin_product_category", "video_gen"}});
  insert_file("c", {{"creator_set_visibility", "hidden"}});
  // The files d, e and f are an intermediate file and two deleted ones. They occur in none of the
  // expected lists, whatever the filters and the viewer are.
  insert_file("d", {{"is_intermediate_system_file", true}});
  insert_file("e", {{"user_deleted_at", "2024-01-01"}});
  insert_file("f", {{"mod_deleted_at", "2024-01-01"}});
  insert_file("g",
              {{"media_type", "jpg"}, {"maybe_engine_category", "object"}, {"maybe_creator_user_token", std::nullopt}});
  insert_file("p", {{"media_class", "project"}});
  // The files that must stay out are featured as well, so that being featured is shown not to
  // bring them back.
  for (auto token : {"m_a", "m_b", "m_c", "m_d", "m_e", "m_f", "m_g", "m_p"})
    db.insert("featured_items", {{"entity_type", "media_file"}, {"entity_token", token}});
  // Belongs to ben and was inserted last, so it is the newest file in the list of all users and
  // absent from ann's library. Its deleted entry below must not make it featured.
  insert_file("h", {{"maybe_creator_user_token", ben}});  // not featured
  db.insert("featured_items", {{"entity_type", "media_file"}, {"entity_token", "m_h"}, {"deleted_at", "2024-01-01"}});

  using enum ViewerScope;
  struct Case {
    MediaFileFilters filters;
    std::string everybodys, featured, anns;
  };
  // Newest files come first. By default the viewer is Anyone, so the hidden file c is missing, and
  // the project p appears only among the featured files. Owner and Privileged see both. Values
  // within one filter are alternatives, while different filters must all hold: b has the product
  // category of the second to last case but isn't a video, so nothing is left.
  const Case cases[] = {
      {{}, "h g b a", "p g b a", "b a"},
      {{.viewer_scope = Owner}, "h p g c b a", "p g c b a", "p c b a"},
      {{.include_user_uploads = false, .viewer_scope = Privileged}, "h p g c a", "p g c a", "p c a"},
      {{.media_classes = {MediaFileClass::Project}}, "", "p", ""},
      {{.media_classes = {MediaFileClass::Project, MediaFileClass::Video}}, "a", "p a", "a"},
      {{.media_types = {MediaFileType::Mp4, MediaFileType::Jpg}}, "g a", "g a", "a"},
      {{.media_classes = {MediaFileClass::Image}}, "h g b", "g b", "b"},
      {{.engine_categories = {MediaFileEngineCategory::Object, MediaFileEngineCategory::Scene}}, "g a", "g a", "a"},
      {{.media_classes = {MediaFileClass::Video}, .product_categories = {MediaFileOriginProductCategory::VideoGen}},
       "",
       "",
       ""},
      {{.product_categories = {MediaFileOriginProductCategory::VideoGen}}, "b", "b", "b"},
  };
  for (const auto& [filters, everybodys, featured, anns] : cases) {
    EXPECT_EQ(names(list_media_files(db, filters, {.limit = 10})), everybodys);
    EXPECT_EQ(names(list_featured_media_files(db, filters, {.limit = 10})), featured);
    EXPECT_EQ(names(list_media_files_for_user(db, "ann", filters, {.limit = 10})), anns);
    // The names have one letter each and are separated by one space, so n names take 2n - 1
    // characters. For "p c b a" that is (7 + 1) / 2 = 4, and for an empty list (0 + 1) / 2 = 0.
    EXPECT_EQ(must(count_media_files_for_user(db, "ann", filters)), (anns.size() + 1) / 2);
  }
  // An unknown username gives an empty list, not an error.
  EXPECT_EQ(names(list_media_files_for_user(db, "nobody", {}, {.limit = 10})), "");
}

TEST_F(MediaFilesTest, PagesGoBothWaysFromACursor) {
  db.insert("users", {{"token", ann}, {"username", "ann"}});
  std::map<std::string, uint64_t> ids;
  for (auto name : {"a", "b", "c", "d", "e"}) {
    insert_file(name, {{"maybe_project_type", "workflow"}});
    // The file was inserted just now, so the highest id is its own. The cursors below need these
    // ids.
    ids[name] = must(Transactor(db).fetch_one<uint64_t>("SELECT MAX(id) FROM media_files"));
  }
  struct Case {
    const char* cursor;
    bool reversed, ascending;
    std::string expected;
  };
  // The file at the cursor is never part of the page. A reversed page starts next to the cursor
  // and moves away from it, so before c in the descending list come "d e", not "e d". Reversing a
  // descending list therefore gives the same files as an ascending one. Beyond either end the page
  // is empty.
  const Case cases[] = {
      {nullptr, false, false, "e d"}, {nullptr, false, true, "a b"}, {"c", false, false, "b a"},
      {"c", true, false, "d e"},      {"c", false, true, "d e"},     {"c", true, true, "b a"},
      {"a", false, false, ""},        {"e", true, false, ""},
  };
  for (const auto& [cursor, reversed, ascending, expected] : cases) {
    // The values are the limit, the cursor, whether the cursor is reversed, and whether the order
    // is ascending. With a limit of 2 out of five files, a page can end before the list does.
    KeysetPage page{2, cursor ? std::optional(ids[cursor]) : std::nullopt, reversed, ascending};
    EXPECT_EQ(names(list_media_files(db, {}, page)), expected);
    EXPECT_EQ(names(list_session_media_files_by_class(db, ann, MediaFileClass::Image, page)), expected);
  }
  // All files were created in the same second, so they are sorted by id.
  EXPECT_EQ(names(list_media_files_for_user(db, "ann", {}, {.limit = 2, .offset = 2})), "c b");
  // Four of the five files are skipped in ascending order, so only the last one is left, and the
  // page is shorter than its limit.
  EXPECT_EQ(names(list_media_files_for_user(db, "ann", {}, {.limit = 2, .offset = 4, .sort_ascending = true})), "e");
  // An offset beyond the end gives an empty page, not an error.
  EXPECT_EQ(names(list_media_files_for_user(db, "ann", {}, {.limit = 2, .offset = 6})), "");
}

TEST_F(MediaFilesTest, UsersListTheirOwnProjectsAndFilesOfAClass) {
  const std::pair<std::string_view, mysql::Parameter> project{"media_class", "project"};
  // The file is private and must still be listed, because ann is its owner.
  insert_file("scene", {project, {"maybe_project_type", "scene_3d"}, {"creator_set_visibility", "private"}});
  insert_file("flow", {project, {"maybe_project_type", "workflow"}});
  // A project without a type: the list of projects leaves it out even when no type is asked for,
  // while the list by class contains it.
  insert_file("untyped", {project});
  // This file and the next two each break one rule: one is deleted, one is an intermediate file,
  // and one belongs to ben.
  insert_file("deleted", {project, {"maybe_project_type", "workflow"}, {"user_deleted_at", "2024-01-01"}});
  insert_file("system", {project, {"maybe_project_type", "workflow"}, {"is_intermediate_system_file", true}});
  insert_file("bens", {project, {"maybe_project_type", "workflow"}, {"maybe_creator_user_token", ben}});
  // Has a project type but is an image, so the list of projects must also check the class.
  insert_file("image", {{"maybe_project_type", "workflow"}});
  const KeysetPage page{.limit = 10};
  EXPECT_EQ(names(list_session_project_media_files(db, ann, std::nullopt, page)), "flow scene");
  EXPECT_EQ(names(list_session_project_media_files(db, ann, MediaFileProjectType::Scene3d, page)), "scene");
  EXPECT_EQ(names(list_session_media_files_by_class(db, ann, MediaFileClass::Project, page)), "untyped flow scene");
  EXPECT_EQ(names(list_session_media_files_by_class(db, ann, MediaFileClass::Image, page)), "image");
}

TEST_F(MediaFilesTest, ListsTheFilesOfABatchOrJob) {
  const BatchGenerationToken batch("batch_g_1");
  const InferenceJobToken job("jinf_1");
  // Adds the batch and the job to the given columns, so each file made this way is a candidate for
  // both kinds of list.
  auto made = [&](std::string_view name, Columns columns = {}) {
    columns.insert(columns.end(), {{"maybe_batch_token", batch}, {"maybe_source_job_token", job}});
    insert_file(name, std::move(columns));
  };
  db.insert("model_weights", {{"token", "weight_odd"}, {"weights_type", "odd"}});  // these lists don't read this type
  // The dates deliberately disagree with the ids: by id the order is a, b, c, d, but by date it is
  // b, a, c, d. This tells the lists sorted by age from those sorted by id.
  made("a", {{"created_at", "2024-01-02"}, {"maybe_origin_model_token", "weight_odd"}});
  made("b", {{"created_at", "2024-01-01"}, {"creator_set_visibility", "private"}});
  made("c", {{"created_at", "2024-01-03"}, {"maybe_creator_user_token", ben}});
  made("d", {{"created_at", "2024-01-04"}, {"is_intermediate_system_file", true}});
  made("e", {{"mod_deleted_at", "2024-01-04"}});
  // Belongs to neither the batch nor the job, so it must appear nowhere below.
  insert_file("other");

  // Returns the names and the page count in one string. The records are wrapped in a Result
  // because names() expects one.
  auto page = [&](const BatchViewer& viewer, OffsetPage page) {
    auto found = must(list_media_files_by_batch_token(db, batch, viewer, page));
    return fmt::format("{} of {}", names(Result<std::vector<MediaFileListItem>>(found.records)),
                       found.total_page_count);
  };
  // Four files are visible, including the private b and the intermediate d. The newest three fill
  // the page, and the page count is 4 / 3 + 1 = 2.
  EXPECT_EQ(page({.can_see_private = true}, {.limit = 3}), "d c a of 2");
  EXPECT_EQ(page({.maybe_user = ann}, {.limit = 3, .offset = 3}), "b of 2");
  // The four files fill two pages exactly, and the count is 4 / 2 + 1 = 3, so the page at offset 4
  // is empty.
  EXPECT_EQ(page({.maybe_user = ann}, {.limit = 2, .offset = 4}), " of 3");
  // Without a user or visitor the private file b is left out, so three files remain and the count
  // is 3 / 9 + 1 = 1.
  EXPECT_EQ(page({}, {.limit = 9, .sort_ascending = true}), "a c d of 1");
  // Ben isn't the creator of b, so he sees only d, c and a. The offset of 2 leaves a, and the
  // count is 3 / 2 + 1 = 2.
  EXPECT_EQ(page({.maybe_user = ben}, {.limit = 2, .offset = 2}), "a of 2");

  // Sorted by id, so a comes before b although b has the earlier date.
  EXPECT_EQ(names(list_batch_generated_redux_media_files(db, batch, {.maybe_user = ann}, false)), "a b c d");
  // Including deleted files adds e but doesn't lift the rule on private files: b stays out for a
  // viewer without a user.
  EXPECT_EQ(names(list_batch_generated_redux_media_files(db, batch, {}, true)), "a c d e");
  // Unlike the batch lists, this one leaves out the intermediate file d. It also leaves out the
  // deleted e and ben's file c.
  EXPECT_EQ(names(list_media_files_by_source_job(db, job, ann, 100)), "a b");
  // The limit applies after sorting by id, so the file inserted first is kept.
  EXPECT_EQ(names(list_media_files_by_source_job(db, job, ann, 1)), "a");
  EXPECT_EQ(names(list_media_files_by_source_job(db, job, ben, 100)), "c");
}

}  // namespace
}  // namespace mysql_queries
