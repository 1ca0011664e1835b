#pragma once
// A database for one test, with the schema's tables and only their seed rows:
//
//   TestDatabase db;
//   db.insert("users", {{"token", "user_ann"}, {"username", "ann"}});
//   EXPECT_EQ(must(find_user(db, "ann"))->token.text, "user_ann");
//
// The tables are copied from the database in MYSQL_URL, which `./dev test` has migrated.
#include <stdexcept>

#include "lib/mysql/mysql.h"

class TestDatabase {
 public:
  TestDatabase();
  ~TestDatabase();  // the next test reuses it, emptied
  TestDatabase(const TestDatabase&) = delete;

  const std::string& url() const;
  const mysql::Pool& pool() const;  // has up to 100 connections
  operator Transactor() const { return pool(); }

  // Inserts a row and returns its id. Columns that are omitted here but need a value are filled with anything valid.
  uint64_t insert(std::string_view table, std::vector<std::pair<std::string_view, mysql::Parameter>> columns) const;

  // Inserts `count` rows. The values are SQL expressions, in which `seq` is the row's number, counted from 1:
  //
  //   db.insert_many("users", 100, {{"username", "CONCAT('user', seq)"}});
  void insert_many(std::string_view table, uint64_t count,
                   std::vector<std::pair<std::string_view, std::string>> columns) const;

  struct Database;

 private:
  std::unique_ptr<Database> database_;
};

// Returns the URL of a database that doesn't exist. If the test creates it, it is dropped when the program ends.
std::string url_of_missing_database();

// Returns the value of a result, and throws if it is an error.
template <class T, class E>
T must(Result<T, E> result) {
  if (!result) throw std::runtime_error(result.error().display());
  if constexpr (!std::is_void_v<T>) return *std::move(result);
}
