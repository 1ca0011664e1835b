#pragma once
// A database for one test at a time, with the schema's tables and nothing but the seed rows:
//
//   TestDatabase db;
//   db.insert("users", {{"token", "user_ann"}, {"username", "ann"}});
//   EXPECT_EQ(must(find_user(db, "ann"))->token.text, "user_ann");
//
// The tables are copied from the database that MYSQL_URL names, which `./dev test` has migrated.
#include <stdexcept>

#include "lib/mysql/mysql.h"

class TestDatabase {
 public:
  TestDatabase();
  ~TestDatabase();  // the next test takes it over, emptied
  TestDatabase(const TestDatabase&) = delete;

  const std::string& url() const;
  const mysql::Pool& pool() const;  // of 100 connections
  operator Transactor() const { return pool(); }

  // Columns that need a value and get none here are filled with something. Gives the row's id.
  uint64_t insert(std::string_view table, std::vector<std::pair<std::string_view, mysql::Parameter>> columns) const;

  // Rows 1 to `count`, their values given as SQL: {"username", "CONCAT('user', seq)"}.
  void insert_many(std::string_view table, uint64_t count,
                   std::vector<std::pair<std::string_view, std::string>> columns) const;

  struct Database;

 private:
  std::unique_ptr<Database> database_;
};

// The URL of a database that doesn't exist. It is dropped at the end of the program.
std::string url_of_missing_database();

// The value of a result that a test counts on.
template <class T, class E>
T must(Result<T, E> result) {
  if (!result) throw std::runtime_error(result.error().display());
  if constexpr (!std::is_void_v<T>) return *std::move(result);
}
