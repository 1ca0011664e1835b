/*
 * Runs migrations against real database servers and compares the rows that they leave. The first
 * tests use small migrations of their own to check the lock, the records in schema_migrations and
 * how a run continues after a failure or an interruption. The later ones apply the real migrations
 * up to a chosen one, insert rows as they may exist in old databases, and then apply the rest.
 * Plain INSERT statements reveal repeated work, because a second run of one leaves a second row.
 */
#include "schema/database/migration/migrate.h"

#include <gmock/gmock.h>

#include <thread>

#include "lib/hashing/hashing.h"
#include "lib/mysql/first_connection.h"
#include "tests/testing/lock_waits.h"
#include "tests/testing/running_program.h"
#include "tests/testing/test_database.h"
#include "tests/testing/test_service.h"

using testing::ElementsAre;
using testing::HasSubstr;

// The semicolons in the comment and in the value 'a;b' must not split a statement. The INSERT
// isn't idempotent, so applying it twice would show as two rows.
static constexpr Migration things{"0001_things.sql", R"(
    -- A thing; or two.
    CREATE TABLE things (id INT NOT NULL AUTO_INCREMENT, name VARCHAR(20), PRIMARY KEY (id));
    INSERT INTO things (name) VALUES ('a;b');)"};

// The order by id is the order of insertion, so the tests can compare the whole list, including
// duplicates.
static std::vector<std::string> things_in(const std::string& url) {
  mysql::Pool pool({.url = url});
  return must(Transactor(pool).fetch_all<std::string>("SELECT name FROM things ORDER BY id"));
}

TEST(SplitStatements, SemicolonsInTextsAndCommentsDoNotEndAStatement) {
  // Comments before a statement are dropped, but one inside it stays, and so does the blank before
  // the semicolon in the last statement. Both ways to write a quote in a text are covered: \' and
  // ''. The comment at the end must not yield an empty statement.
  EXPECT_THAT(
      split_statements("-- one; two\n SELECT ';', \"it's;\", `;` /* ; */ FROM t;\n\n/* ; */ SELECT 'a\\';', '''' ;\n"
                       "-- the end;\n"),
      ElementsAre("SELECT ';', \"it's;\", `;` /* ; */ FROM t", "SELECT 'a\\';', '''' "));
}

TEST(Migrate, ConcurrentRunsApplyEachMigrationOnce) {
  auto url = url_of_missing_database();
  {
    // The threads are joined at the end of this scope, so the rows are read only after all eight
    // runs have ended.
    std::vector<std::jthread> runs;
    for (int i = 0; i < 8; ++i) runs.emplace_back([&] { EXPECT_TRUE(migrate(url, {&things, 1})); });
  }
  EXPECT_THAT(things_in(url), ElementsAre("a;b"));

  // The first run applies only 0002, because 0001 is on record. The second one must find nothing
  // to do, or 'c' would appear twice.
  const Migration later[] = {things, {"0002_more.sql", "INSERT INTO things (name) VALUES ('c');"}};
  must(migrate(url, later));
  must(migrate(url, later));
  EXPECT_THAT(things_in(url), ElementsAre("a;b", "c"));
}

TEST(Migrate, WaitsForARunOfAnOlderVersion) {
  auto url = url_of_missing_database();
  // With no migrations, this still creates the database and the table schema_migrations, so that
  // the pool below can connect.
  must(migrate(url, {}));
  mysql::Pool pool({.url = url});
  auto older = must(pool.acquire());
  auto database = must(Transactor(older).fetch_one<std::string>("SELECT DATABASE()"));
  // Spells out the name of the lock instead of sharing it with migrate(). If the name changed
  // there, runs of different versions would no longer exclude each other, and this test is meant
  // to notice.
  ASSERT_TRUE(must(Transactor(older).fetch_one<bool>("SELECT GET_LOCK(?, 0)", "migrate " + md5_hash_bytes(database))));
  std::jthread newer([&] { EXPECT_TRUE(migrate(url, {&things, 1})); });
  // The lock must not be released before the new run waits for it. Otherwise the test could pass
  // without any waiting.
  wait_for_blocked_statement(pool);
  must(Transactor(older).execute("DO RELEASE_ALL_LOCKS()"));
  newer.join();
  EXPECT_THAT(things_in(url), ElementsAre("a;b"));
}

TEST(MigrateDatabase, HelpChangesNothing) {
  auto url = url_of_missing_database();
  for (const char* argument : {"-h", "--help"}) {
    auto ended = run_program("migrate_database", {{"MYSQL_URL", url}}, {argument});
    EXPECT_EQ(ended.code, 0);
    EXPECT_THAT(ended.output, HasSubstr("MYSQL_URL"));
  }
  // The connection fails because the database is still missing: the program ended before it
  // created one.
  EXPECT_FALSE(mysql::connect({.url = url}));
  EXPECT_EQ(run_program("migrate_database", {{"MYSQL_URL", url}}, {"now"}).code, 0);
  EXPECT_TRUE(mysql::connect({.url = url}));
}

TEST(Migrate, CreatesTheDatabaseOfAUrlWithOptions) {
  auto url = url_of_missing_database();
  must(migrate(url + "?ssl-ca=/dev/null&ssl-mode=DISABLED", {&things, 1}));
  EXPECT_THAT(things_in(url), ElementsAre("a;b"));
}

TEST(Migrate, ContinuesWithTheStatementThatFailed) {
  auto url = url_of_missing_database();
  const Migration broken[] = {
      things,
      {"0002_more.sql", "INSERT INTO things (name) VALUES ('c'); INSERT INTO nothing VALUES (1);"},
      {"0003_never.sql", "INSERT INTO things (name) VALUES ('d');"},
  };
  // The first statement of 0002 is committed with a count of 1, then the second one fails. The
  // error names the count plus one, and 0003 isn't started.
  auto outcome = migrate(url, broken);
  ASSERT_FALSE(outcome);
  EXPECT_THAT(outcome.error().message(), HasSubstr("0002_more.sql, statement 2: "));
  EXPECT_THAT(outcome.error().message(), HasSubstr("INSERT INTO nothing VALUES (1)"));
  EXPECT_THAT(things_in(url), ElementsAre("a;b", "c"));

  // Only the failed statement differs. The run continues behind the recorded count of 1, so 'c'
  // isn't inserted again.
  const Migration mended[] = {
      things, {"0002_more.sql", "INSERT INTO things (name) VALUES ('c'); INSERT INTO things (name) VALUES ('e');"}};
  must(migrate(url, mended));
  EXPECT_THAT(things_in(url), ElementsAre("a;b", "c", "e"));
}

TEST(Migrate, WaitsOnlyBrieflyForAForgottenTransaction) {
  const Migration both[] = {things, {"0002_more.sql", R"(
      INSERT INTO things (name) VALUES ('c');
      ALTER TABLE things ADD COLUMN size INT;
      INSERT INTO things (name, size) VALUES ('d', 1);)"}};
  auto url = url_of_missing_database();
  must(migrate(url, {&things, 1}));
  mysql::Pool pool({.url = url});
  auto forgotten = must(pool.begin());
  // Even a SELECT keeps a metadata lock on the table until its transaction ends. That lock lets
  // the INSERT of 0002 pass but blocks its ALTER TABLE, which gives up after 5 seconds.
  EXPECT_EQ(must(Transactor(forgotten).fetch_one<int64_t>("SELECT COUNT(*) FROM things")), 1);
  auto outcome = migrate(url, both);
  ASSERT_FALSE(outcome);
  EXPECT_THAT(outcome.error().message(), HasSubstr("0002_more.sql, statement 2: "));
  EXPECT_THAT(outcome.error().message(), HasSubstr("run this again"));
  // The one open transaction is the forgotten one. The failed run must not leave another behind.
  EXPECT_EQ(must(Transactor(pool).fetch_one<int64_t>(fmt::format(R"(
      SELECT COUNT(*)
      FROM information_schema.innodb_trx AS open
      JOIN {} AS connection ON connection.id = open.trx_mysql_thread_id
      WHERE connection.db = DATABASE())",
                                                                 processlist))),
            1);
  EXPECT_THAT(things_in(url), ElementsAre("a;b", "c"));

  // The commit releases the metadata lock, so the next run can continue with the ALTER TABLE.
  must(forgotten.commit());
  must(migrate(url, both));
  EXPECT_THAT(things_in(url), ElementsAre("a;b", "c", "d"));
}

// The statements cover the two kinds of progress: row changes, which are committed together with
// their record, and schema changes, which commit by themselves and may therefore be met again when
// they are already done.
TEST(Migrate, AppliesEachStatementOnceWhereverItIsInterrupted) {
  const Migration both[] = {things, {"0002_many.sql", R"(
      ALTER TABLE things ADD COLUMN size INT, ADD KEY by_size (size);
      UPDATE things SET size = COALESCE(size, 0) + 1;
      INSERT INTO things (name) VALUES ('c');
      ALTER TABLE things CHANGE size weight INT;
      ALTER TABLE things DROP KEY by_size, ADD CONSTRAINT light CHECK (weight < 9);
      CREATE TABLE more (id INT, PRIMARY KEY (id));
      ALTER TABLE things ADD COLUMN more INT, ADD CONSTRAINT of_more FOREIGN KEY (more) REFERENCES more (id);
      ALTER TABLE things DROP FOREIGN KEY of_more;
      ALTER TABLE things DROP CONSTRAINT light;
      RENAME TABLE more TO others;
      DROP TABLE others;)"}};
  auto url = url_of_missing_database();
  must(migrate(url, {&things, 1}));
  mysql::Pool pool({.url = url});
  Transactor db(pool);
  // The bound must equal the number of statements in 0002, so that each of them is cut off once.
  for (size_t cut = 1; cut <= 11; ++cut) {  // fails just before this number of statements is recorded
    must(db.execute(fmt::format(R"(
        ALTER TABLE schema_migrations
        ADD CONSTRAINT interruption CHECK (name != '0002_many.sql' OR applied_statements != {}))",
                                cut)));
    // In round 1, the ALTER takes effect but its record is refused, so the count stays 0. In round
    // 2, the same ALTER fails because the column exists, which counts as done. The UPDATE follows,
    // but the count of 2 is refused, so its change isn't committed either. Round 3 runs it again.
    auto outcome = migrate(url, both);
    must(db.execute("ALTER TABLE schema_migrations DROP CONSTRAINT interruption"));
    ASSERT_FALSE(outcome);
    EXPECT_THAT(outcome.error().display(), HasSubstr("interruption")) << cut;
  }
  must(migrate(url, both));
  // A weight of 1 proves that the UPDATE took effect once; twice would give 2. The row 'c' was
  // inserted after it, so its weight is NULL.
  EXPECT_THAT(must(db.fetch_all<std::string>("SELECT CONCAT(name, COALESCE(weight, '')) FROM things ORDER BY id")),
              ElementsAre("a;b1", "c"));
}

// The server reports a foreign key whose name is taken with a general error code, so migrate()
// looks for a part of the message that isn't translated. German messages put that to the test.
TEST(Migrate, RecognizesAnExistingForeignKeyInAllLanguages) {
  TestService service("mariadb", {"--lc-messages=de_DE"});
  const Migration both[] = {things, {"0002_parts.sql", R"(
      CREATE TABLE parts (thing INT);
      ALTER TABLE parts ADD CONSTRAINT of_thing FOREIGN KEY (thing) REFERENCES things (id);)"}};
  must(migrate(service.url(), both));
  mysql::Pool pool({.url = service.url()});
  // A finished migration keeps is_under_way = 1. With the count set back from 2 to 1, it looks as
  // if the run had been interrupted just before it recorded the second statement.
  must(Transactor(pool).execute("UPDATE schema_migrations SET applied_statements = 1 WHERE name = '0002_parts.sql'"));
  must(migrate(service.url(), both));
}

// The column "name" exists, so the statement fails with an error that would count as done after an
// interruption, yet "size" was never added. A failure therefore records is_under_way = 0. The
// second and third runs check that this record is read and written again.
TEST(Migrate, DoesNotTreatAFailedStatementAsDone) {
  const Migration both[] = {things, {"0002_more.sql", "ALTER TABLE things ADD COLUMN name INT, ADD COLUMN size INT;"}};
  auto url = url_of_missing_database();
  for (int run = 0; run < 3; ++run) EXPECT_FALSE(migrate(url, both)) << run;
}

TEST(Migrate, ContinuesWhereAnOlderVersionWasInterrupted) {
  // The older version either recorded a count of 0 or had no record yet. In both cases the table
  // things exists already.
  for (auto unnoted : {"UPDATE schema_migrations SET applied_statements = 0", "DELETE FROM schema_migrations"}) {
    auto url = url_of_missing_database();
    must(migrate(url, {&things, 1}));
    mysql::Pool pool({.url = url});
    // Without the column is_under_way, migrate() takes the table for an older one and adds the
    // column with a default of 1. The CREATE TABLE then counts as done, and the INSERT restores
    // the deleted row.
    for (auto change : {"ALTER TABLE schema_migrations DROP COLUMN is_under_way", "DELETE FROM things", unnoted})
      must(Transactor(pool).execute(change));
    must(migrate(url, {&things, 1}));
    EXPECT_THAT(things_in(url), ElementsAre("a;b")) << unnoted;
  }
}

// Creates a database without this migration and all later ones.
static std::string database_before(std::string_view migration) {
  auto url = url_of_missing_database();
  const auto all = all_migrations();
  // The distance from the start is the number of earlier migrations. An unknown name would give
  // the full list, and the calling test would have nothing left to migrate.
  must(migrate(url, all.first(std::ranges::find(all, migration, &Migration::name) - all.begin())));
  return url;
}

TEST(Migrate, RecountsTheFilesOfExistingTags) {
  auto url = database_before("0011_large_libraries.sql");
  mysql::Pool pool({.url = url});
  Transactor db(pool);
  // With IGNORE, a row may lack required values.
  must(db.execute(R"(
      INSERT IGNORE INTO tags (token, tag_value_lowercase, use_count) VALUES ('tag_1', 'a', 7), ('tag_2', 'b', 7))"));
  // All three files get tag_1, but m_3 is deleted by a moderator and must not count. So the wrong
  // counts of 7 become 2 for tag_1 and 0 for tag_2.
  must(db.execute(R"(
      INSERT IGNORE INTO media_files (token, mod_deleted_at) VALUES ('m_1', NULL), ('m_2', NULL), ('m_3', NOW()))"));
  must(db.execute(R"(
      INSERT IGNORE INTO media_file_tags (media_file_token, tag_token) SELECT token, 'tag_1' FROM media_files)"));
  // The two SELECT statements change nothing and only label a failure. The DELETE removes the
  // record, so 0011 runs again from its first statement. Without a record, an object that exists
  // already is an error, so the migration itself must tolerate a repetition.
  for (auto before :
       {"SELECT 'the first time'", "SELECT 'again'", "DELETE FROM schema_migrations WHERE name LIKE '0011%'"}) {
    must(db.execute(before));
    must(migrate(url, all_migrations()));
    EXPECT_THAT(must(db.fetch_all<uint32_t>("SELECT use_count FROM tags ORDER BY token")), ElementsAre(2, 0)) << before;
  }
}

TEST(Migrate, SpendsTheTokensOfExistingJobs) {
  auto url = database_before("0013_tokens_of_older_jobs.sql");
  mysql::Pool pool({.url = url});
  Transactor db(pool);
  // The three jobs cover a new token, a token that is spent already except for a trailing blank,
  // and a job type whose token isn't taken over.
  must(db.execute(R"(
      INSERT IGNORE INTO generic_inference_jobs (token, uuid_idempotency_token, job_type)
      VALUES ('jinf_1', 'a', 'convert_fbx_gltf'), ('jinf_2', 'b ', 'sad_talker'), ('jinf_3', 'c', 'fal_queue'))"));
  must(db.execute("INSERT INTO idempotency_tokens SET idempotency_value = 'b'"));
  must(migrate(url, all_migrations()));
  auto spent = [&] {
    return must(db.fetch_all<std::string>("SELECT idempotency_value FROM idempotency_tokens ORDER BY 1"));
  };
  EXPECT_THAT(spent(), ElementsAre("a", "b"));

  // An old server that is still running may insert such a job. Operators then run the statement again.
  must(db.execute("UPDATE generic_inference_jobs SET uuid_idempotency_token = 'd' WHERE token = 'jinf_1'"));
  // The iterator outlives the temporary span, because it points to the migrations themselves and
  // not into the span.
  auto migration = std::ranges::find(all_migrations(), "0013_tokens_of_older_jobs.sql", &Migration::name);
  // The tokens "a" and "b" are present by now, so the statement has to skip them and add only "d".
  must(db.execute(split_statements(migration->sql).front()));
  EXPECT_THAT(spent(), ElementsAre("a", "b", "d"));
}

TEST(Migrate, StoresAddressesAsLookupsSpellThem) {
  auto url = database_before("0016_addresses_as_they_are.sql");
  mysql::Pool pool({.url = url});
  Transactor db(pool);
  const struct {
    std::string before, after;
    bool stays_confirmed = true;
  } cases[] = {
      {"Ann@Example.COM", "ann@example.com"},
      {"\u202a ben@example.com \u202c", "ben@example.com", false},
      {"c\u200bai@exam\u00adple.com", "cai@example.com", false},
      {" dan@example.com", " dan@example.com"},
      {"dan@example.com", "dan@example.com"},
      {"\teve@example.com", "eve@example.com"},
      {" eve@example.com", " eve@example.com"},
      {"fay@example.com  ", "fay@example.com"},
  };
  for (const auto& c : cases)
    must(db.execute(R"(
        INSERT IGNORE INTO users
        SET token = UUID_SHORT(), username = token, email_address = ?, email_confirmed = TRUE)",
                    c.before));
  must(migrate(url, all_migrations()));
  auto stored = must(db.fetch_all<std::string>("SELECT CONCAT(email_address, email_confirmed) FROM users ORDER BY id"));
  ASSERT_EQ(stored.size(), std::size(cases));
  // The format {:d} writes a bool as 1 or 0, like CONCAT does with the column.
  for (size_t i = 0; i < stored.size(); ++i)
    EXPECT_EQ(stored[i], fmt::format("{}{:d}", cases[i].after, cases[i].stays_confirmed));
  auto other =
      db.execute("INSERT IGNORE INTO users SET token = 'a', username = 'a', email_address = 'a\u200bnn@example.com'");
  EXPECT_EQ(must(other).rows_affected, 1);
}

TEST(Migrate, AcceptsAddressesThatDifferOnlyInTheirBlanks) {
  auto url = database_before("0016_addresses_as_they_are.sql");
  mysql::Pool pool({.url = url});
  Transactor db(pool);
  // With these collations, trailing blanks make a difference. On MySQL, the column has its collation already.
  must(db.execute(R"(
      ALTER TABLE users MODIFY email_address VARCHAR(255) NOT NULL
        /*M!101000 COLLATE utf8mb4_uca1400_nopad_as_ci */ /*!80000 COLLATE utf8mb4_0900_as_ci */)"));
  // The rows differ only in blanks. If the column still ignored trailing ones, IGNORE would
  // silently drop some of them.
  for (auto address : {"a@x", "a@x ", "a@x  ", "b@x", " b@x", "b@x ", "c@x ", "c@x  "})
    must(db.execute("INSERT IGNORE INTO users SET token = UUID_SHORT(), username = token, email_address = ?", address));
  must(migrate(url, all_migrations()));
  // Trailing blanks move to the front if the bare address is taken: "a@x " becomes " a@x". For
  // "b@x " that form is taken as well, so it gets more blanks, and the test leaves open how many.
  // No row with "c@x" exists, so "c@x " simply loses its blank.
  EXPECT_THAT(must(db.fetch_all<std::string>("SELECT email_address FROM users ORDER BY id")),
              ElementsAre("a@x", " a@x", "  a@x", "b@x", " b@x", testing::EndsWith("  b@x"), "c@x", "  c@x"));
}
