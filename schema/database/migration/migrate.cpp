#include "schema/database/migration/migrate.h"

#include <mysqld_error.h>

#include "lib/log/log.h"
#include "lib/mysql/database_url.h"
#include "lib/mysql/mysql.h"

static constexpr int64_t longest_wait_for_others_seconds = 600;

struct Progress {
  std::string name;
  uint64_t applied_statements;
};

// The options stay.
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
  if (url.path.empty()) return fail("the database's URL names no database");
  auto connection = mysql::Pool({.url = mysql_url}).acquire();
  if (!connection && connection.error().code == ER_BAD_DB_ERROR) {
    TRY(create_database(mysql_url, url.path));
    connection = mysql::Pool({.url = mysql_url}).acquire();
  }
  return TRY(std::move(connection));
}

// A statement like CREATE TABLE can't be undone, so each is noted as soon as it is through.
static Result<void> apply(Transactor db, const Migration& migration, uint64_t applied) {
  auto statements = split_statements(migration.sql);
  if (applied >= statements.size()) return {};
  log_info("Applying {}", migration.name);
  for (; applied < statements.size(); ++applied) {
    if (auto outcome = db.execute(statements[applied]); !outcome)
      return fail(fmt::format("{}, statement {}: {}\n{}", migration.name, applied + 1, outcome.error().display(),
                              statements[applied]));
    TRY(db.execute(R"(
        INSERT INTO schema_migrations SET name = ?, applied_statements = ?
        ON DUPLICATE KEY UPDATE applied_statements = VALUES(applied_statements))",
                   migration.name, applied + 1));
  }
  return {};
}

Result<void> migrate(const std::string& mysql_url, std::span<const Migration> migrations) {
  auto connection = TRY(connect(mysql_url));
  Transactor db(connection);
  // The lock is the connection's and ends with it.
  auto locked = TRY(db.fetch_one<std::optional<bool>>("SELECT GET_LOCK(CONCAT('migrate ', MD5(DATABASE())), ?)",
                                                      longest_wait_for_others_seconds));
  if (!locked.value_or(false)) return fail("another migration of this database did not end");

  TRY(db.execute(R"(
      CREATE TABLE IF NOT EXISTS schema_migrations (
        name               VARCHAR(255) NOT NULL,
        applied_statements INT UNSIGNED NOT NULL,
        updated_at         DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP ON UPDATE CURRENT_TIMESTAMP,
        PRIMARY KEY (name)
      ) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin)"));
  std::map<std::string, uint64_t, std::less<>> applied;
  for (auto& progress : TRY(db.fetch_all<Progress>("SELECT name, applied_statements FROM schema_migrations")))
    applied[progress.name] = progress.applied_statements;
  for (const Migration& migration : migrations) {
    auto progress = applied.find(migration.name);
    TRY(apply(db, migration, progress == applied.end() ? 0 : progress->second));
  }
  return {};
}
