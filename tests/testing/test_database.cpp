#include "tests/testing/test_database.h"

#include <unistd.h>

#include <mutex>
#include <thread>

static std::string migrated_url() {
  const char* url = std::getenv("MYSQL_URL");
  if (!url) throw std::runtime_error("MYSQL_URL is not set; ./dev test and ./dev exec set it");
  return url;
}

// The names of databases that are dropped when this program ends.
class Names {
 public:
  static std::string next() {
    static Names names{migrated_url()};
    std::lock_guard lock(names.mutex_);
    return names.all_.emplace_back(fmt::format("test_{}_{}", getpid(), names.all_.size()));
  }
  // Uses another thread, because a query needs thread-local values, and those of this thread are already destroyed.
  ~Names() {
    std::thread([this] { drop_all(); }).join();
  }

 private:
  // Connects once, because OpenSSL must be initialized before this object exists. Otherwise, it would clean up before
  // the destructor connects, and that connection may use TLS.
  explicit Names(std::string url) : url_(std::move(url)) { (void)mysql::Pool({.url = url_}).acquire(); }
  void drop_all() const {
    mysql::Pool server({.url = url_});
    for (const auto& name : all_) (void)Transactor(server).execute(fmt::format("DROP DATABASE IF EXISTS {}", name));
  }

  std::string url_;
  std::mutex mutex_;
  std::vector<std::string> all_;
};

static std::string url_of(const std::string& name) {
  auto url = migrated_url();
  return url.substr(0, url.rfind('/') + 1) + name;
}

std::string url_of_missing_database() { return url_of(Names::next()); }

struct TestDatabase::Database {
  std::string url;
  std::vector<std::string> tables;
  mysql::Pool pool;

  static std::unique_ptr<Database> create();
  void empty() const;
  void insert_seed_rows() const;
};

std::unique_ptr<TestDatabase::Database> TestDatabase::Database::create() {
  auto name = Names::next();
  mysql::Pool migrated({.url = migrated_url()});
  Transactor db(migrated);
  must(db.execute(fmt::format("CREATE DATABASE {} CHARACTER SET utf8mb4 COLLATE utf8mb4_bin", name)));
  auto tables = must(
      db.fetch_all<std::string>("SELECT table_name FROM information_schema.tables WHERE table_schema = DATABASE()"));
  if (tables.empty()) throw std::runtime_error("the database of MYSQL_URL has not been migrated");
  for (const auto& table : tables) must(db.execute(fmt::format("CREATE TABLE {}.{} LIKE {}", name, table, table)));
  auto url = url_of(name);
  return std::make_unique<Database>(
      Database{url, std::move(tables), mysql::Pool({.url = url, .max_connections = 100})});
}

void TestDatabase::Database::empty() const {
  for (const auto& table : tables) must(Transactor(pool).execute("DELETE FROM " + table));
}

void TestDatabase::Database::insert_seed_rows() const {
  auto migrated_name = migrated_url().substr(migrated_url().rfind('/') + 1);
  must(Transactor(pool).execute(fmt::format("INSERT INTO user_roles SELECT * FROM {}.user_roles", migrated_name)));
}

static std::mutex unused_mutex;

static auto& unused_databases() {
  static std::vector<std::unique_ptr<TestDatabase::Database>> databases;
  return databases;
}

TestDatabase::TestDatabase() {
  {
    std::lock_guard lock(unused_mutex);
    if (!unused_databases().empty()) {
      database_ = std::move(unused_databases().back());
      unused_databases().pop_back();
    }
  }
  if (database_) database_->empty();
  else database_ = Database::create();
  database_->insert_seed_rows();
}

TestDatabase::~TestDatabase() {
  std::lock_guard lock(unused_mutex);
  unused_databases().push_back(std::move(database_));
}

const std::string& TestDatabase::url() const { return database_->url; }
const mysql::Pool& TestDatabase::pool() const { return database_->pool; }

struct Column {
  std::string name, type;
};

// Returns a different value for each row, because the column may be unique.
static mysql::Parameter any_value(std::string_view type) {
  static std::atomic<uint64_t> last{1000};
  if (type == "datetime" || type == "date")
    return std::chrono::floor<std::chrono::seconds>(std::chrono::system_clock::now());
  if (type.ends_with("int")) return 0;
  return fmt::format("any {}", ++last);
}

// Returns the columns that need a value and don't get one from the caller.
template <class Given>
static std::vector<Column> missing_columns(Transactor db, std::string_view table, const Given& given) {
  auto columns = must(db.fetch_all<Column>(R"(
      SELECT column_name AS name, data_type AS type
      FROM information_schema.columns
      WHERE table_schema = DATABASE()
        AND table_name = ?
        AND is_nullable = 'NO'
        AND column_default IS NULL
        AND extra NOT LIKE '%auto_increment%')",
                                           table));
  std::erase_if(columns, [&](const Column& column) {
    return std::ranges::find(given, column.name, [](const auto& pair) { return pair.first; }) != given.end();
  });
  return columns;
}

uint64_t TestDatabase::insert(std::string_view table,
                              std::vector<std::pair<std::string_view, mysql::Parameter>> columns) const {
  auto missing = missing_columns(pool(), table, columns);
  for (const Column& column : missing) columns.emplace_back(column.name, any_value(column.type));

  std::string names;
  mysql::Parameters values;
  for (auto& [name, value] : columns) {
    names += fmt::format("{}{}", names.empty() ? "" : ", ", name);
    values.push_back(std::move(value));
  }
  auto statement = fmt::format("INSERT INTO {} ({}) VALUES ({})", table, names, mysql::placeholders(values.size()));
  return must(Transactor(pool()).execute(statement, values)).last_insert_id;
}

void TestDatabase::insert_many(std::string_view table, uint64_t count,
                               std::vector<std::pair<std::string_view, std::string>> columns) const {
  auto missing = missing_columns(pool(), table, columns);
  for (const auto& [name, type] : missing)
    columns.emplace_back(name, type.starts_with("date") ? "NOW()"
                               : type.ends_with("int")  ? "0"
                                                        : "CONCAT('any ', seq)");

  std::string names, values;
  for (const auto& [name, value] : columns) {
    names += fmt::format("{}{}", names.empty() ? "" : ", ", name);
    values += fmt::format("{}{}", values.empty() ? "" : ", ", value);
  }
  must(Transactor(pool()).execute(fmt::format(R"(
      INSERT INTO {} ({})
      SELECT {}
      FROM JSON_TABLE(CONCAT('[0', REPEAT(',0', {} - 1), ']'), '$[*]' COLUMNS (seq FOR ORDINALITY)) AS numbers)",
                                              table, names, values, count)));
}
