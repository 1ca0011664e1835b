#include "schema/database/migration/migrate.h"

#include <mysqld_error.h>
#include <re2/re2.h>

#include "lib/hashing/hashing.h"
#include "lib/log/log.h"
#include "lib/mysql/database_url.h"
#include "lib/mysql/mysql.h"

static constexpr int64_t longest_wait_for_other_runs_seconds = 600;
// The longest wait for a table that an open transaction has used. It is short, because all new queries for that table
// have to wait during that time, too.
static constexpr int64_t longest_wait_for_a_table_seconds = 5;

namespace {

struct Progress {
  std::string name;
  uint64_t applied_statements = 0;
  bool is_under_way = false;  // the next statement may have started, or even finished without a record
};

}  // namespace

// Removes the name of the database from the URL, but keeps the options.
static std::string without_database(std::string mysql_url) {
  size_t path = mysql_url.find('/', std::string_view("mysql://").size());
  return mysql_url.erase(path, mysql_url.find('?') - path);
}

static Result<void> create_database(const std::string& mysql_url, std::string name) {
  for (size_t i = 0; (i = name.find('`', i)) != name.npos; i += 2) name.insert(i, 1, '`');
  mysql::Pool server({.url = without_database(mysql_url)});
  TRY(Transactor(server).execute(
      fmt::format("CREATE DATABASE IF NOT EXISTS `{}` CHARACTER SET utf8mb4 COLLATE utf8mb4_bin", name)));
  return {};
}

static Result<mysql::Connection> connect(const std::string& mysql_url) {
  auto url = TRY(mysql::parse_database_url(mysql_url)).server;
  if (url.path.empty()) return fail("the database URL has no database name");
  auto connection = mysql::Pool({.url = mysql_url}).acquire();
  if (!connection && connection.error().code == ER_BAD_DB_ERROR) {
    TRY(create_database(mysql_url, url.path));
    connection = mysql::Pool({.url = mysql_url}).acquire();
  }
  return TRY(std::move(connection));
}

// Records the first migration that has no record yet. It may have started, because older versions recorded a migration
// only after its first statement had finished.
static Result<void, DatabaseError> note_what_may_have_begun(Transactor db, std::span<const Migration> migrations) {
  for (const Migration& migration : migrations) {
    auto noted =
        TRY(db.execute("INSERT IGNORE INTO schema_migrations SET name = ?, applied_statements = 0", migration.name));
    if (noted.rows_affected > 0) break;
  }
  return {};
}

static Result<void, DatabaseError> create_progress_table(Transactor db, std::span<const Migration> migrations) {
  TRY(db.execute(R"(
      CREATE TABLE IF NOT EXISTS schema_migrations (
        name               VARCHAR(255) NOT NULL,
        applied_statements INT UNSIGNED NOT NULL,
        updated_at         DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP ON UPDATE CURRENT_TIMESTAMP,
        PRIMARY KEY (name)
      ) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin)"));
  bool is_complete = TRY(db.fetch_one<bool>(R"(
      SELECT COUNT(*) > 0
      FROM information_schema.columns
      WHERE table_schema = DATABASE() AND table_name = 'schema_migrations' AND column_name = 'is_under_way')"));
  if (is_complete) return {};
  TRY(note_what_may_have_begun(db, migrations));
  TRY(db.execute("ALTER TABLE schema_migrations ADD COLUMN is_under_way TINYINT(1) NOT NULL DEFAULT 1"));
  return {};
}

// Records the progress and commits it, together with the rows that the previous statement changed.
static Result<void, DatabaseError> note(Transactor db, const Progress& progress) {
  TRY(db.execute(R"(
      INSERT INTO schema_migrations SET name = ?, applied_statements = ?, is_under_way = ?
      ON DUPLICATE KEY UPDATE applied_statements = VALUES(applied_statements), is_under_way = VALUES(is_under_way))",
                 progress.name, progress.applied_statements, progress.is_under_way));
  TRY(db.execute("COMMIT"));
  return {};
}

// Returns true if the names that the statement creates exist already, or if those that it removes are gone.
static bool is_done_already(std::string_view statement, const DatabaseError& error) {
  static const RE2 changes_the_schema("(?i)^(CREATE|ALTER|DROP|RENAME)\\b");
  // MariaDB's header doesn't define these codes of MySQL.
  constexpr unsigned check_constraint_exists = 3822, constraint_does_not_exist = 3940;
  static constexpr unsigned error_codes[] = {
      ER_TABLE_EXISTS_ERROR,     ER_DUP_FIELDNAME,       ER_DUP_KEYNAME,
      ER_MULTIPLE_PRI_KEY,       ER_DUP_CONSTRAINT_NAME, ER_SAME_NAME_PARTITION,
      ER_TRG_ALREADY_EXISTS,     ER_SP_ALREADY_EXISTS,   ER_EVENT_ALREADY_EXISTS,
      ER_BAD_TABLE_ERROR,        ER_NO_SUCH_TABLE,       ER_BAD_FIELD_ERROR,
      ER_CANT_DROP_FIELD_OR_KEY, ER_KEY_DOES_NOT_EXISTS, ER_PARTITION_DOES_NOT_EXIST,
      ER_TRG_DOES_NOT_EXIST,     ER_SP_DOES_NOT_EXIST,   ER_EVENT_DOES_NOT_EXIST,
      ER_UNKNOWN_VIEW,           ER_UNKNOWN_SEQUENCES,   check_constraint_exists,
      constraint_does_not_exist};
  bool is_taken_foreign_key = error.message.contains("121 \"Duplicate key");  // in all languages
  return RE2::PartialMatch({statement.data(), statement.size()}, changes_the_schema) &&
         (is_taken_foreign_key || std::ranges::find(error_codes, error.code) != std::end(error_codes));
}

static std::string_view advice_on(const DatabaseError& error) {
  if (error.code != ER_LOCK_WAIT_TIMEOUT) return "";
  return "\nAn open transaction has used the table. Wait until it ends, or KILL its connection, which "
         "information_schema.innodb_trx lists. Then run this again: it continues with this statement.";
}

// A statement that changes rows is committed together with the record of its progress. A statement like CREATE TABLE
// commits by itself, either completely or not at all, just before it is recorded. If an earlier run was interrupted in
// between, the statement runs again.
static Result<void> apply(Transactor db, const Migration& migration, Progress progress) {
  auto statements = split_statements(migration.sql);
  if (progress.applied_statements >= statements.size()) return {};
  log_info("Applying {}", migration.name);
  bool may_be_done = std::exchange(progress.is_under_way, true);
  TRY(note(db, progress));
  for (auto statement : std::span(statements).subspan(progress.applied_statements)) {
    auto outcome = db.execute(statement);
    if (!outcome && !(may_be_done && is_done_already(statement, outcome.error()))) {
      progress.is_under_way = false;
      (void)note(db, progress);  // fails if the connection is lost, and then the statement may have finished
      return fail(fmt::format("{}, statement {}: {}\n{}{}", migration.name, progress.applied_statements + 1,
                              outcome.error().display(), statement, advice_on(outcome.error())));
    }
    ++progress.applied_statements;
    TRY(note(db, progress));
    may_be_done = false;
  }
  return {};
}

Result<void> migrate(const std::string& mysql_url, std::span<const Migration> migrations) {
  auto connection = TRY(connect(mysql_url));
  Transactor db(connection);
  // The lock belongs to the connection and ends with it. Its name must be the same in all versions of this program. The
  // hash is computed here because newer versions of MySQL have no function MD5().
  auto lock = "migrate " + md5_hash_bytes(TRY(db.fetch_one<std::string>("SELECT DATABASE()")));
  auto locked =
      TRY(db.fetch_one<std::optional<bool>>("SELECT GET_LOCK(?, ?)", lock, longest_wait_for_other_runs_seconds));
  if (!locked.value_or(false))
    return fail("another migration of this database is still running: try again when it has ended");

  TRY(db.execute(fmt::format("SET lock_wait_timeout = {}", longest_wait_for_a_table_seconds)));
  TRY(create_progress_table(db, migrations));
  TRY(db.execute("SET autocommit = 0"));
  std::map<std::string, Progress, std::less<>> begun;
  for (auto& progress :
       TRY(db.fetch_all<Progress>("SELECT name, applied_statements, is_under_way FROM schema_migrations")))
    begun[progress.name] = progress;
  for (const Migration& migration : migrations) {
    auto progress = begun.find(migration.name);
    TRY(apply(db, migration,
              progress == begun.end() ? Progress{.name = std::string(migration.name)} : progress->second));
  }
  return {};
}
