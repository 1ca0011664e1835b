/*
 * Starts the built tool as a separate program against a test database, then checks the rows it
 * left behind and the text it printed. The fixture writes the secrets file that leads the tool to
 * this database, and changes the working directory before any run. Tests add rows, call purge() or
 * run_program(), and count rows by an SQL condition. One test calls QueryPair directly instead,
 * because it needs queries that the tool doesn't have.
 */
#include <gmock/gmock.h>

#include "cli/production/purge-tool/operations/migrate_media_files_enum_values/query_pair.h"
#include "cli/production/purge-tool/operations/operations.h"
#include "lib/files/filesys/filesys.h"
#include "lib/files/scoped_temp_dir.h"
#include "tests/testing/rows.h"
#include "tests/testing/running_program.h"

namespace fs = std::filesystem;
using testing::HasSubstr;

// Runs the tool in a subfolder of the one with the secrets file.
class PurgeTool : public testing::Test {
 protected:
  TestDatabase db;
  ScopedTempDir folder = must(ScopedTempDirCreator::auto_setup().new_tempdir("purge"));
  // Initialized after `folder`, whose path it needs. The working directory is remembered here,
  // before SetUp() changes it for the whole process.
  fs::path secrets = folder.path() / ".env-purge-tool-secrets", working_directory = fs::current_path();

  void SetUp() override {
    must(filesys::file_write_bytes(secrets, fmt::format("MYSQL_PRODUCTION_URL={}\n", db.url())));
    fs::create_directory(folder.path() / "below");
    fs::current_path(folder.path() / "below");
  }
  // Leaves the temporary folder before the members are destroyed, so that it is no longer the
  // working directory when it goes away.
  void TearDown() override { fs::current_path(working_directory); }

  // Returns standard error, where the log goes. A failed run is reported, but the test continues,
  // so its later checks still show what happened to the rows.
  std::string purge(const std::vector<std::string>& arguments) {
    auto ended = run_program("purge_tool", {}, arguments);
    EXPECT_TRUE(ended.is_success()) << ended.error_output;
    return ended.error_output;
  }
  // Adds files 1 to `count`. `creator` is an SQL expression for the user's token.
  void add_files(uint64_t count, std::string_view creator) {
    // The values are SQL expressions, so plain text carries its own quotes. The remainders mix
    // uploads with other files and make every third file public, so a tool that wrongly looked at
    // these columns would give different counts.
    db.insert_many("media_files", count,
                   {{"token", "CONCAT('m_', seq)"},
                    {"maybe_creator_user_token", std::string(creator)},
                    {"media_type", "'image'"},
                    {"media_class", "'image'"},
                    {"origin_category", "'upload'"},
                    {"origin_product_category", "'unknown'"},
                    {"is_user_upload", "seq % 2"},
                    {"creator_set_visibility", "IF(seq % 3, 'private', 'public')"}});
  }
  uint64_t count_files(std::string_view condition) {
    struct Row {
      uint64_t count;
    };
    auto sql = fmt::format("SELECT COUNT(*) AS count FROM media_files WHERE {}", condition);
    return must(Transactor(db).fetch_one<Row>(sql)).count;
  }
  // Requires both the time and the moderator, so a file that was deleted in another way doesn't
  // count. The condition follows an AND without parentheses, so put an OR into parentheses of its
  // own.
  uint64_t count_purged(std::string_view condition = "TRUE") {
    return count_files(
        fmt::format("mod_deleted_at IS NOT NULL AND maybe_mod_user_token = '{}' AND {}", MOD_USER_TOKEN, condition));
  }
};

TEST_F(PurgeTool, DeletesOnlyImagesOfAnonymousUsers) {
  make_user(db, {.username = "ann"});
  add_files(150, "IF(seq > 30, 'user_ann', NULL)");  // so that the first page contains nothing to delete
  // None of these four may be purged: two have another media type, one names a creator without a
  // row in the users table, and one was already deleted by its user. Any of them would raise the
  // total above 30.
  make_media_file(db, {{"media_type", "video"}});
  make_media_file(db, {{"media_type", "png"}});
  make_media_file(db, {{"media_type", "image"}, {"maybe_creator_user_token", "user_without_a_row"}});
  make_media_file(db, {{"media_type", "image"}, {"user_deleted_at", "2001-01-01 00:00:00"}});

  // The username has no effect on this action: the files of ann stay.
  auto log = purge({"--action", "delete-all-anonymous-user-images", "--username", "ann"});
  EXPECT_EQ(count_purged(), 30u);
  // The escaped underscore stands for itself instead of any character. A length below 5 admits m_1
  // to m_99, and the missing creator narrows that to m_1 to m_30.
  EXPECT_EQ(count_purged("token LIKE 'm\\_%' AND LENGTH(token) < 5 AND maybe_creator_user_token IS NULL"), 30u);
  EXPECT_THAT(log, HasSubstr(R"(Skipping file: MediaFileToken("m_31") , which has author: UserToken("user_ann"))"));
  EXPECT_THAT(log, HasSubstr("purge_tool] Connecting to MySQL MYSQL_PRODUCTION_URL..."));
}

TEST_F(PurgeTool, DeletesEveryFileOfAUserHoweverManyPagesThereAre) {
  auto ann = make_user(db, {.username = "ann"});
  make_user(db, {.username = "ben"});
  // Files 11 to 260 belong to ann, which makes 250. The video below is the 251st, and at 100 files
  // per page, they need three pages.
  add_files(260, "IF(seq > 10, 'user_ann', 'user_ben')");
  make_media_file(db, {{"maybe_creator_user_token", ann}, {"media_type", "video"}});
  make_media_file(db, {{"maybe_creator_user_token", ann}, {"is_intermediate_system_file", true}});

  // Also covers an action given after an equals sign and a name with spaces around it, which must
  // still find the user.
  purge({"--action=delete-user-files", "--username", " ann "});
  EXPECT_EQ(count_purged(), 251u);
  // Both counts are 251, so no file of ben and no intermediate file is among the purged ones.
  EXPECT_EQ(count_purged("maybe_creator_user_token = 'user_ann' AND NOT is_intermediate_system_file"), 251u);
}

TEST_F(PurgeTool, GivesVideosTheirClass) {
  // Only this row meets both conditions of the query. Each of the other two fails one of them.
  make_media_file(db, {{"media_type", "video"}, {"media_class", "unknown"}});
  make_media_file(db, {{"media_type", "video"}, {"media_class", "image"}});
  make_media_file(db, {{"media_type", "audio"}, {"media_class", "unknown"}});
  EXPECT_THAT(purge({"--action", "migrate-media-files-enum-values"}),
              HasSubstr(R"(Running migrate query: update media_files set media_class = "video" )"
                        R"(where media_class = "unknown" and media_type = "video" limit 100000)"
                        "\n"));
  EXPECT_EQ(count_files("media_class = 'video'"), 1u);
  EXPECT_EQ(count_files("media_class = 'unknown' AND media_type = 'audio'"), 1u);
}

TEST_F(PurgeTool, MigratesInBatchesWhateverTheCountSaid) {
  add_files(3, "NULL");
  // The count claims one row, but there are three. Batches of two change 2 rows, then 1, then
  // none; trusting the count would leave a row behind after the first batch.
  QueryPair pair{"SELECT 1 AS record_count",
                 "UPDATE media_files SET media_class = 'video' WHERE media_class = 'image' LIMIT 2"};
  must(pair.run_migration(db.pool()));
  EXPECT_EQ(count_files("media_class = 'video'"), 3u);
}

TEST_F(PurgeTool, ChangesNothingIfItsArgumentsAreInvalid) {
  make_user(db, {.username = "gone", .columns = {{"user_deleted_at", "2001-01-01 00:00:00"}}});
  add_files(1, "'user_gone'");
  struct Case {
    std::vector<std::string> arguments;
    int code;
    std::string_view said;
    Settings settings = {};
  };
  // Code 2 stands for a command line that can't be parsed, and 1 for a failure after that. The
  // last two cases lack a username too, yet must report the bad setting, so the connection is set
  // up before the username is checked.
  for (const Case& c : std::vector<Case>{
           {{}, 2, "--action"},
           {{"--action", "Delete-User-Files"}, 2, "delete-user-files"},
           {{"--help"}, 0, "Delete files for a particular user"},
           {{"--action", "delete-user-files"}, 1, "Error: username is required"},
           {{"--action", "delete-user-files", "--username", " "}, 1, "Error: user not found"},
           {{"--action", "delete-user-files", "--username", "gone"}, 1, "Error: user not found"},
           {{"--action", "delete-user-files"}, 1, "at least one connection", {{"MYSQL_MAX_CONNECTIONS", "0"}}},
           {{"--action", "delete-user-files"}, 1, "URL", {{"MYSQL_PRODUCTION_URL", "redis://u:hush@h"}}},
       }) {
    auto ended = run_program("purge_tool", c.settings, c.arguments);
    EXPECT_EQ(ended.code, c.code) << c.said;
    // The text may be in either output, since help and errors go to different ones. "hush" is the
    // password in the URL above, which no message may repeat.
    EXPECT_THAT(ended.output + ended.error_output, testing::AllOf(HasSubstr(c.said), testing::Not(HasSubstr("hush"))));
  }
  EXPECT_EQ(count_purged(), 0u);

  // Comes last because the cases above need the file. Even --help fails without it, so the secrets
  // are loaded before the arguments are parsed.
  fs::remove(secrets);
  auto ended = run_program("purge_tool", {}, {"--help"});
  EXPECT_EQ(ended.code, 1);
  EXPECT_THAT(ended.error_output, HasSubstr("Error: InitError::DotEnvError"));
}
