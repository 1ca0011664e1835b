// mysql_selects [connections] [loops]: a SELECT by unique key through lib/mysql on event loops, against the same
// statement run by as many threads with nothing but the client library.
#include <mysql.h>
#include <sys/resource.h>
#include <unistd.h>

#include <thread>

#include "lib/mysql/mysql.h"
#include "lib/url/service_url.h"

using namespace std::chrono_literals;

// Must equal the number of rows that main() takes from seq_0_to_9999, because token_of() wraps at
// it. With a larger value, some tokens would have no row, and the check after the SELECT would end
// the program.
static constexpr int rows = 10'000;
static constexpr auto duration = 3s;
static constexpr std::string_view statement =
    "SELECT token, username, email_address, is_banned, version, created_at FROM people WHERE token = ?";

struct Person {
  std::string token, username;
  std::optional<std::string> email_address;
  bool is_banned;
  int32_t version;
  DateTime created_at;
};

// Pads to 20 digits as LPAD does in the INSERT, so 15838 wraps to 5838 and gives
// user_00000000000000005838. Callers step by 7919, which shares no factor with 10,000, so they
// visit all rows before they repeat one, unless the unsigned number wraps.
static std::string token_of(unsigned number) { return fmt::format("user_{:020}", number % rows); }

static std::atomic<bool> is_over;
static std::atomic<uint64_t> selects;

// This is a function and not an assert, so the calls passed as its condition also run in release
// builds.
static void must(bool good, const char* what) {
  if (good) return;
  fmt::print(stderr, "failed: {}\n", what);
  std::exit(1);
}

static void ask_through_library(Transactor db, unsigned number) {
  uint64_t count = 0;
  for (; !is_over; ++count) {
    // The argument advances the number, so the check below compares with the token just asked for.
    // The result has two layers: the outer one is empty on an error, the inner one if no row
    // matched.
    auto person = db.fetch_optional<Person>(statement, token_of(number += 7919));
    must(person && *person && (*person)->token == token_of(number), "select");
  }
  selects += count;
}

static void ask_bare(const ServiceUrl& url, unsigned number) {
  MYSQL* client = mysql_init(nullptr);
  must(mysql_real_connect(client, url.host.c_str(), url.user.c_str(), url.password.c_str(), url.path.c_str(), url.port,
                          nullptr, 0),
       "connect");
  MYSQL_STMT* select = mysql_stmt_init(client);
  must(mysql_stmt_prepare(select, statement.data(), statement.size()) == 0, "prepare");
  // The longest column has 255 characters, which leaves one byte for the terminating zero. The
  // comparison of the token with texts[0] relies on that zero.
  char texts[3][256];
  int8_t is_banned;
  int32_t version;
  MYSQL_TIME created_at;
  unsigned long lengths[6];
  // The braces zero the members that aren't set below. The client library then uses its own
  // storage for the null and error flags.
  MYSQL_BIND results[6]{}, parameter{};
  for (int i = 0; i < 6; ++i) {
    results[i].buffer_type = MYSQL_TYPE_STRING;
    results[i].buffer = i < 3    ? static_cast<void*>(texts[i])
                        : i == 3 ? &is_banned
                        : i == 4 ? &version
                                 : static_cast<void*>(&created_at);
    // Matters for the three texts only. The last three columns get types of fixed size below, for
    // which the library ignores this length.
    results[i].buffer_length = sizeof texts[0];
    results[i].length = &lengths[i];
  }
  results[3].buffer_type = MYSQL_TYPE_TINY;
  results[4].buffer_type = MYSQL_TYPE_LONG;
  results[5].buffer_type = MYSQL_TYPE_DATETIME;
  parameter.buffer_type = MYSQL_TYPE_STRING;
  uint64_t count = 0;
  for (; !is_over; ++count) {
    auto token = token_of(number += 7919);
    // Each token is a new string, and the library copies the binding, so the parameter must be
    // bound again before each execution.
    parameter.buffer = token.data();
    parameter.buffer_length = token.size();
    must(!mysql_stmt_bind_param(select, &parameter) && !mysql_stmt_execute(select) &&
             !mysql_stmt_bind_result(select, results) && !mysql_stmt_store_result(select) &&
             !mysql_stmt_fetch(select) && token == texts[0],
         "select");
    mysql_stmt_free_result(select);
  }
  selects += count;
  mysql_stmt_close(select);
  mysql_close(client);
}

// Of the whole process, in microseconds.
static double processor_time() {
  rusage usage;
  getrusage(RUSAGE_SELF, &usage);
  return 1e6 * (usage.ru_utime.tv_sec + usage.ru_stime.tv_sec) + usage.ru_utime.tv_usec + usage.ru_stime.tv_usec;
}

static double measure(const char* name, const std::function<void(std::vector<std::thread>&)>& start) {
  is_over = false;
  selects = 0;
  double before = processor_time();
  std::vector<std::thread> threads;
  start(threads);
  std::this_thread::sleep_for(duration);
  is_over = true;
  // The workers add their counts only when they leave their loops, so `selects` is complete only
  // after these joins.
  for (auto& thread : threads) thread.join();
  double rate = selects / std::chrono::duration<double>(duration).count();
  fmt::print("{:<28}{:>10.0f} selects/s{:>8.1f} us of processor time each\n", name, rate,
             (processor_time() - before) / selects);
  return rate;
}

int main(int argc, char** argv) {
  unsigned connections = argc > 1 ? std::atoi(argv[1]) : 32, loops = argc > 2 ? std::atoi(argv[2]) : 4;
  const char* server_url = std::getenv("MYSQL_URL");
  must(server_url, "MYSQL_URL is not set");
  mysql::Pool server({.url = server_url});
  auto name = fmt::format("mysql_bench_{}", getpid());
  must(Transactor(server).execute("CREATE DATABASE " + name).has_value(), "create database");
  std::string url = server_url;
  url = url.substr(0, url.rfind('/') + 1) + name;
  mysql::Pool pool({.url = url, .max_connections = connections});
  Transactor db(pool);
  must(db.execute("CREATE TABLE people (id BIGINT AUTO_INCREMENT PRIMARY KEY, token VARCHAR(32) NOT NULL UNIQUE,"
                  " username VARCHAR(40) NOT NULL, email_address VARCHAR(255) NULL, is_banned TINYINT(1) NOT NULL,"
                  " version INT NOT NULL, created_at DATETIME NOT NULL)")
           .has_value(),
       "create table");
  must(db.execute("INSERT INTO people (token, username, email_address, is_banned, version, created_at)"
                  " SELECT CONCAT('user_', LPAD(seq, 20, '0')), CONCAT('name', seq), IF(seq % 2, "
                  "'someone@example.com', NULL),"
                  " 0, 1, NOW() FROM seq_0_to_9999")
           .has_value(),
       "insert");

  for (int round = 0; round < 2; ++round) {
    double bare = measure("client library, threads", [&](auto& threads) {
      for (unsigned i = 0; i < connections; ++i)
        threads.emplace_back([i, parsed = *parse_service_url(url, "mysql", 3306)] { ask_bare(parsed, i); });
    });
    double ours = measure("lib/mysql, event loops", [&](auto& threads) {
      for (unsigned i = 0; i < loops; ++i)
        threads.emplace_back([&, i] {
          runtime::Loop loop;
          // Deals the tasks out in turn. With 32 connections and 4 loops, loop 1 gets tasks 1, 5,
          // 9 and so on up to 29, which also serve as different starting numbers.
          for (unsigned task = i; task < connections; task += loops)
            loop.spawn([&, task] { ask_through_library(pool, task); });
          loop.stop();
          loop.run();
        });
    });
    // Above 1, the library made more selects per second than the bare client.
    fmt::print("{:<28}{:>10.2f}\n", "ratio", ours / bare);
  }
  must(Transactor(server).execute("DROP DATABASE " + name).has_value(), "drop database");
}
