#include "lib/mysql/mysql.h"

#include <gmock/gmock.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <thread>

#include "lib/files/scoped_temp_dir.h"
#include "lib/json/json.h"
#include "lib/url_utils/service_url.h"
#include "tests/testing/blocking_value.h"
#include "tests/testing/support.h"
#include "tests/testing/test_service.h"
#include "tests/testing/two_addresses.h"

using namespace std::chrono_literals;
using testing::HasSubstr;

namespace {

enum class Colour : uint8_t { Red, Green };
constexpr auto words_of(Colour) { return words("red", "green"); }
using ThingToken = Token<"ThingToken", "thing_", 8>;

struct Sizes {
  uint8_t small;
  int64_t large;
};
struct Everything {
  ThingToken token;
  std::string text;
  std::string digest;
  Colour colour;
  std::optional<Colour> maybe_colour;
  bool flag;
  std::optional<bool> maybe_flag;
  Sizes sizes;
  int32_t total;
  double ratio;
  float share;
  DateTime created_at;
  std::optional<DateTime> maybe_deleted_at;
  Date day;
  json::Raw payload;
  reflect::Defaulted<int> not_selected = 7;
};

std::string server_url() {
  const char* url = std::getenv("MYSQL_URL");
  if (!url) throw std::runtime_error("MYSQL_URL is not set");
  return url;
}

mysql::Pool server(size_t connections = 4) {
  return mysql::Pool({.url = server_url(), .max_connections = connections, .acquire_timeout = 5s});
}

bool is_mariadb() {
  return Transactor(server()).fetch_one<std::string>("SELECT VERSION()").value().contains("MariaDB");
}

// A database with one small table.
class Accounts {
 public:
  Accounts() : name_(fmt::format("mysql_test_{}", getpid())) {
    auto url = server_url();
    EXPECT_TRUE(Transactor(server_).execute("CREATE DATABASE " + name_));
    db = mysql::Pool({.url = url.substr(0, url.rfind('/') + 1) + name_, .max_connections = 4, .acquire_timeout = 5s});
    EXPECT_TRUE(Transactor(db).execute(
        "CREATE TABLE accounts (id INT PRIMARY KEY, name VARCHAR(40) UNIQUE, balance INT UNSIGNED NOT NULL)"));
    EXPECT_TRUE(Transactor(db).execute("INSERT INTO accounts VALUES (1, 'ann', 10), (2, 'bob', 10)"));
  }
  ~Accounts() { EXPECT_TRUE(Transactor(server_).execute("DROP DATABASE " + name_)); }
  auto balance(int id) { return Transactor(db).fetch_one<int>("SELECT balance FROM accounts WHERE id = ?", id); }

 private:
  mysql::Pool server_ = server();
  std::string name_;

 public:
  mysql::Pool db = server_;
};

Result<std::string, DatabaseError> session_status(Transactor db, std::string_view name) {
  struct Variable {
    std::string Value;  // the column's name
  };
  return TRY(db.fetch_one<Variable>(fmt::format("SHOW SESSION STATUS LIKE '{}'", name))).Value;
}

Result<mysql::Outcome, DatabaseError> add(Transactor db, int id, int amount) {
  return db.execute("UPDATE accounts SET balance = balance + ? WHERE id = ?", amount, id);
}

TEST(Mysql, ReadsEveryKindOfColumnIntoItsField) {
  on_loop_and_thread([] {
    auto db = server();
    std::string digest = "\xff\xfe" + std::string("\0\x80", 2), long_text(300'000, 'x');
    DateTime time = std::chrono::sys_days(std::chrono::year(2024) / 2 / 29) + 13h + 5s;
    auto row = Transactor(db).fetch_one<Everything>(
        "SELECT ? AS token, ? AS text, ? AS digest, 'green' AS colour, NULL AS maybe_colour, TRUE AS flag,"
        " 2 AS maybe_flag, -9223372036854775808 AS large, 255 AS small, SUM(n) AS total, AVG(n) AS ratio,"
        " CAST(0.5 AS FLOAT) AS share, ? AS created_at, CAST(? AS DATETIME) AS maybe_deleted_at, DATE(?) AS day,"
        " '{\"a\": [1, 2]}' AS payload, 'unused' AS nobody"
        " FROM (SELECT 1 AS n UNION SELECT 2) AS numbers",
        ThingToken("thing_1"), long_text, digest, time, std::optional(time), time);
    ASSERT_TRUE(row) << row.error().display();
    EXPECT_EQ(row->token.text, "thing_1");
    EXPECT_EQ(row->text, long_text);
    EXPECT_EQ(row->digest, digest);
    EXPECT_EQ(row->colour, Colour::Green);
    EXPECT_EQ(row->maybe_colour, std::nullopt);
    EXPECT_TRUE(row->flag);
    EXPECT_EQ(row->maybe_flag, true);
    EXPECT_EQ(row->sizes.small, 255);
    EXPECT_EQ(row->sizes.large, INT64_MIN);
    EXPECT_EQ(row->total, 3);
    EXPECT_EQ(row->ratio, 1.5);
    EXPECT_EQ(row->share, 0.5f);
    EXPECT_EQ(row->created_at, time);
    EXPECT_EQ(row->maybe_deleted_at, time);
    EXPECT_EQ(row->day, Date(std::chrono::year(2024) / 2 / 29));
    EXPECT_EQ(row->payload.text, "{\"a\": [1, 2]}");
    EXPECT_EQ(row->not_selected.value, 7);
  });
}

TEST(Mysql, OtherTasksRunWhileManyOrLargeRowsAreRead) {
  size_t count = 0;
  EXPECT_TRUE(other_tasks_run_during([&] {
    auto rows = Transactor(server()).fetch_all<BlockingValue>(
        "SELECT * FROM JSON_TABLE(CONCAT('[0', REPEAT(',0', 1999), ']'), '$[*]' COLUMNS (n TEXT PATH '$')) AS numbers");
    if (rows) count = rows->size();
  }));
  EXPECT_EQ(count, 2000);

  struct LargeRow {
    std::string text;
    BlockingValue value;
  };
  EXPECT_TRUE(other_tasks_run_during([&] {
    auto rows = Transactor(server()).fetch_all<LargeRow>("SELECT REPEAT('x', 3000000) AS text, '0' AS value");
    if (rows) count = rows->front().text.size();
  }));
  EXPECT_EQ(count, 3'000'000);
}

TEST(Mysql, InsertsARecordAsARow) {
  struct Note {
    std::string text;
    std::vector<int> numbers;
  };
  struct Row {
    ThingToken token;
    std::optional<Colour> maybe_colour;
    Sizes sizes;
    double ratio;
    bool flag;
    DateTime created_at;
    std::optional<std::string> maybe_text;
    std::optional<Note> maybe_note;
    reflect::IfReadable<Note> older_note;
  };
  auto pool = server(1);  // a temporary table belongs to its connection
  Transactor db = pool;
  ASSERT_TRUE(
      db.execute("CREATE TEMPORARY TABLE things (id INT AUTO_INCREMENT PRIMARY KEY, token TEXT, maybe_colour TEXT,"
                 " small INT, large BIGINT, ratio DOUBLE, flag BOOL, created_at DATETIME, maybe_text TEXT,"
                 " maybe_note TEXT, older_note TEXT) AUTO_INCREMENT = 7"));
  Row row{ThingToken("t"),  Colour::Green, {200, INT64_MIN}, 0.5,          true,
          DateTime(86400s), std::nullopt,  Note{"a\"", {1}}, Note{"b", {}}};
  auto inserted = db.insert("things", row);
  ASSERT_TRUE(inserted) << inserted.error().display();
  EXPECT_EQ(inserted->last_insert_id, 7);
  auto read = db.fetch_one<Row>("SELECT * FROM things");
  ASSERT_TRUE(read) << read.error().display();
  EXPECT_EQ(debug(*read), debug(row));

  ASSERT_TRUE(db.execute("UPDATE things SET older_note = '{\"text\"'"));
  EXPECT_EQ(db.fetch_one<Row>("SELECT * FROM things")->older_note, std::nullopt);
  ASSERT_TRUE(db.execute("UPDATE things SET maybe_note = '{}'"));
  EXPECT_EQ(db.fetch_one<Row>("SELECT * FROM things").error().message,
            "column \"maybe_note\": missing field `text` at line 1 column 2");
}

template <class T>
std::string error_of(Transactor db, std::string_view sql) {
  auto value = db.fetch_one<T>(sql);
  if (value) return "none";
  EXPECT_EQ(value.error().kind, DatabaseError::Kind::ColumnDecode);
  return value.error().display();
}

TEST(Mysql, ValuesThatDoNotFitTheirFieldAreErrors) {
  auto db = server();
  EXPECT_EQ(error_of<int>(db, "SELECT NULL AS n"), "column \"n\": unexpected NULL");
  EXPECT_EQ(error_of<uint8_t>(db, "SELECT 256 AS n"), "column \"n\": the number is out of range");
  EXPECT_EQ(error_of<uint64_t>(db, "SELECT -1 AS n"), "column \"n\": the number is out of range");
  EXPECT_EQ(error_of<int8_t>(db, "SELECT -129 AS n"), "column \"n\": the number is out of range");
  EXPECT_EQ(error_of<int8_t>(db, "SELECT -128 AS n"), "none");
  EXPECT_EQ(error_of<int64_t>(db, "SELECT CAST(18446744073709551615 AS UNSIGNED) AS n"),
            "column \"n\": the number is out of range");
  EXPECT_EQ(error_of<int>(db, "SELECT 1.5 AS n"), "column \"n\": not a whole number, or out of range");
  EXPECT_EQ(error_of<std::string>(db, "SELECT 1 AS n"), "column \"n\": not a text value");
  EXPECT_EQ(error_of<std::optional<Colour>>(db, "SELECT 'blue' AS c"), "column \"c\": invalid value: \"blue\"");
  EXPECT_EQ(error_of<Sizes>(db, "SELECT 1 AS small, 2 AS big"), "the query returned no column for Sizes.large");
  EXPECT_EQ(Transactor(db).fetch_one<int>("SELECT 1 FROM DUAL WHERE FALSE").error().kind,
            DatabaseError::Kind::RowNotFound);
}

TEST(Mysql, SessionsAreStrictInUtcAndCountMatchedRows) {
  on_loop_and_thread([] {
    Accounts accounts;
    Transactor db = accounts.db;
    EXPECT_EQ(db.execute("UPDATE accounts SET balance = 10")->rows_affected, 2);
    EXPECT_EQ(db.fetch_one<std::string>("SELECT CONCAT(@@time_zone, @@character_set_client)"), "+00:00utf8mb4");
    EXPECT_EQ(db.fetch_one<std::string>("SELECT \"text\""), "text");
    EXPECT_EQ(db.fetch_one<bool>("SELECT 'text' = 'text '"), true);
    auto refused = db.execute("UPDATE accounts SET name = ?", std::string(41, 'x'));
    ASSERT_FALSE(refused);
    EXPECT_EQ(refused.error().sql_state, "22001");
    EXPECT_FALSE(refused.error().duplicate_key());
    EXPECT_EQ(add(db, 1, 1)->rows_affected, 1);  // the connection still works after an error
  });
}

TEST(Mysql, SessionsDoNotUseTheDefaultsOfTheServer) {
  // MySQL ignores the second option, because it always uses the client's character set.
  TestService service("mariadb",
                      {"--autocommit=0", "--loose-skip-character-set-client-handshake", "--character-set-server=latin1",
                       "--collation-server=latin1_bin", "--default-time-zone=+05:30", "--sql-mode=ANSI_QUOTES"});
  mysql::Pool writer({.url = service.url()}), reader({.url = service.url()});
  ASSERT_TRUE(Transactor(writer).execute("CREATE TABLE notes (text TEXT) CHARACTER SET utf8mb4"));
  EXPECT_TRUE(Transactor(writer).execute("INSERT INTO notes VALUES (?)", "\U0001F600"));
  EXPECT_EQ(Transactor(reader).fetch_one<std::string>("SELECT text FROM notes"), "\U0001F600");
  EXPECT_EQ(Transactor(reader).fetch_one<bool>("SELECT NOW() = UTC_TIMESTAMP()"), true);
  EXPECT_EQ(Transactor(reader).fetch_one<std::string>("SELECT \"text\""), "text");
  EXPECT_FALSE(Transactor(writer).execute("INSERT INTO notes VALUES (REPEAT('x', 65536))")) << "it doesn't fit";
}

TEST(Mysql, NamesTheKeyOfADuplicateWithoutItsTableInAllLanguages) {
  Accounts accounts;
  auto connection = accounts.db.acquire();
  Transactor db(*connection);
  auto insert = [&] { return db.execute("INSERT INTO accounts VALUES (3, ?, 1)", "x' for key 'users.id'"); };
  ASSERT_TRUE(insert());
  for (auto language : {"en_US", "de_DE", "hu_HU", "ja_JP"}) {
    ASSERT_TRUE(db.execute(fmt::format("SET lc_messages = '{}'", language)));
    ASSERT_TRUE(db.execute("UPDATE accounts SET id = id + 1 WHERE id >= 3"));
    auto taken = insert();
    ASSERT_FALSE(taken);
    EXPECT_EQ(taken.error().duplicate_key(), "name") << taken.error().message;
  }
  auto refused = db.execute("INSERT INTO accounts VALUES (3, 'x', NULL)");
  ASSERT_FALSE(refused);
  EXPECT_EQ(refused.error().duplicate_key(), std::nullopt);
}

TEST(Mysql, OnlyACommittedTransactionLeavesATrace) {
  on_loop_and_thread([] {
    Accounts accounts;
    {
      auto forgotten = accounts.db.begin();
      ASSERT_TRUE(add(*forgotten, 1, 5));
      EXPECT_EQ(Transactor(*forgotten).fetch_one<int>("SELECT balance FROM accounts WHERE id = 1"), 15);
    }
    EXPECT_EQ(accounts.balance(1), 10);
    auto failed = accounts.db.transaction([](mysql::Transaction& transaction) -> Result<void> {
      TRY(add(transaction, 1, 5));
      return fail("changed my mind");
    });
    EXPECT_EQ(failed.error().message(), "changed my mind");
    EXPECT_EQ(accounts.balance(1), 10);
    auto done = accounts.db.transaction([](mysql::Transaction& transaction) { return add(transaction, 1, 5); });
    EXPECT_EQ(done->rows_affected, 1);
    EXPECT_EQ(accounts.balance(1), 15);
  });
}

TEST(Mysql, ATransactionRunsAgainAfterADeadlock) {
  on_loop_and_thread([] {
    Accounts accounts;
    std::atomic<int> runs = 0, inside = 0;
    runtime::Parker ended[2];
    auto transfer = [&](int from, int to) {
      return accounts.db.transaction([&, from, to](mysql::Transaction& transaction) -> Result<void, DatabaseError> {
        ++runs;
        TRY(add(transaction, from, -1));
        for (++inside; inside < 2;) runtime::sleep_for(1ms);  // then each holds the row that the other one needs
        auto second = add(transaction, to, 1);
        if (!second) {
          EXPECT_TRUE(transaction.is_deadlocked());
          EXPECT_TRUE(add(transaction, from, 100).error().is_deadlock());  // nothing may run outside the transaction
          EXPECT_TRUE(transaction.commit().error().is_deadlock());
        }
        TRY(std::move(second));
        return {};
      });
    };
    runtime::spawn([&] {
      EXPECT_TRUE(transfer(1, 2));
      ended[0].unpark();
    });
    runtime::spawn([&] {
      EXPECT_TRUE(transfer(2, 1));
      ended[1].unpark();
    });
    ended[0].park();
    ended[1].park();
    EXPECT_EQ(runs, 3);
    EXPECT_EQ(accounts.balance(1), 10);
    EXPECT_EQ(accounts.balance(2), 10);
  });
}

TEST(Mysql, ThePoolServesInOrderAndTimesOut) {
  on_loop_and_thread([] {
    mysql::Pool db({.url = server_url(), .max_connections = 1, .acquire_timeout = 200ms});
    std::vector<int> order;
    runtime::Parker ended;
    {
      auto held = db.acquire();
      ASSERT_TRUE(held);
      for (int i = 0; i < 3; ++i) {
        runtime::spawn([&, i] {
          auto connection = db.acquire();
          order.push_back(i);
          if (i == 2) ended.unpark();
        });
        runtime::sleep_for(10ms);
      }
    }
    ended.park();
    EXPECT_EQ(order, (std::vector{0, 1, 2}));
    auto held = db.acquire();
    EXPECT_EQ(Transactor(db).execute("DO 1").error().kind, DatabaseError::Kind::PoolTimedOut);
    EXPECT_TRUE(Transactor(*held).execute("DO SLEEP(0.01)")) << "the time limit is only for getting a connection";
  });
}

TEST(Mysql, AKilledConnectionIsReplaced) {
  on_loop_and_thread([] {
    mysql::Pool db({.url = server_url(), .max_connections = 1});
    auto other = server();
    auto id = Transactor(db).fetch_one<int>("SELECT CONNECTION_ID()");
    ASSERT_TRUE(Transactor(other).execute(fmt::format("KILL {}", *id)));
    EXPECT_NE(Transactor(db).fetch_one<int>("SELECT CONNECTION_ID()").value_or(*id), *id);

    auto connection = db.acquire();
    id = Transactor(*connection).fetch_one<int>("SELECT CONNECTION_ID()");
    ASSERT_TRUE(Transactor(other).execute(fmt::format("KILL {}", *id)));
    EXPECT_EQ(Transactor(*connection).execute("DO 1").error().kind, DatabaseError::Kind::Connection);
  });
}

// Creates a procedure that fails with the given error code. This needs another client, because a Transactor prepares
// each statement, and MySQL can't prepare this one.
void create_procedure_fail_with(Transactor db) {
  auto command = fmt::format(
      R"(mariadb --no-defaults --socket="$MARIADB_SOCKET" --user=lumora --password=lumora {} --execute="
          CREATE PROCEDURE fail_with (code INT) SIGNAL SQLSTATE 'HY000' SET MYSQL_ERRNO = code")",
      db.fetch_one<std::string>("SELECT DATABASE()").value());
  EXPECT_EQ(std::system(command.c_str()), 0);
}

TEST(Mysql, ReconnectsIfTheServerHasBecomeReadOnly) {
  on_loop_and_thread([] {
    Accounts accounts;
    create_procedure_fail_with(accounts.db);
    for (int code : {1047, 1290, 1792, 1836}) {
      auto connection_id = [&] { return Transactor(accounts.db).fetch_one<int>("SELECT CONNECTION_ID()"); };
      auto transaction = accounts.db.begin();
      int idle = *connection_id();
      ASSERT_TRUE(add(*transaction, 1, 5));
      auto refused = Transactor(*transaction).execute("CALL fail_with(?)", code);
      EXPECT_EQ(refused.error().kind, DatabaseError::Kind::Connection) << debug(refused.error());
      EXPECT_FALSE(transaction->commit());
      EXPECT_NE(connection_id().value_or(idle), idle);
    }
    EXPECT_EQ(accounts.balance(1), 10);
  });
}

// A server that only accepts connections. The test sends its responses.
struct Listener {
  int descriptor = socket(AF_INET, SOCK_STREAM, 0);
  std::string url;

  Listener() {
    sockaddr_in address{.sin_family = AF_INET, .sin_port = 0, .sin_addr = {htonl(INADDR_ANY)}, .sin_zero = {}};
    socklen_t size = sizeof address;
    EXPECT_EQ(bind(descriptor, reinterpret_cast<sockaddr*>(&address), size), 0);
    EXPECT_EQ(listen(descriptor, 5), 0);
    getsockname(descriptor, reinterpret_cast<sockaddr*>(&address), &size);
    url = fmt::format("mysql://u:p@127.0.0.1:{}/d", ntohs(address.sin_port));
  }
  ~Listener() { close(descriptor); }

  // Sends the greeting of a MySQL server to the next client, and returns the connection to it.
  int greet(bool offers_tls) const {
    std::string greeting = "\n8.0.0";
    greeting.append(14, '\0').append({'\xff', offers_tls ? '\xff' : '\xf7'}).append(29, '\0');
    greeting.insert(0, {static_cast<char>(greeting.size()), 0, 0, 0});
    int client = accept(descriptor, nullptr, nullptr);
    send(client, greeting.data(), greeting.size(), MSG_NOSIGNAL);
    return client;
  }
};

uint16_t port_of(const std::string& url) { return parse_service_url(url, "mysql", 0).value().port; }

// Forwards connections to a server. It can log in again while its clients keep their connections.
class Proxy {
 public:
  explicit Proxy(const std::string& server_url) : server_port_(port_of(server_url)) {}
  ~Proxy() {
    thread_ = {};
    for (const pollfd& socket : std::span(sockets_).subspan(2)) close(socket.fd);
  }
  // Gives each client the server's side of a new connection.
  void log_in_again() {
    auto before = sockets();
    for (size_t server = 3; server < before.size(); server += 2) {
      if (before[server].fd < 0) continue;  // the client has disconnected
      auto newcomer = mysql::Pool({.url = url}).acquire();
      ASSERT_TRUE(newcomer);
      std::lock_guard lock(mutex_);
      std::swap(sockets_[server].fd, sockets_.back().fd);
    }
  }

 private:
  std::vector<pollfd> sockets() {
    std::lock_guard lock(mutex_);
    return sockets_;
  }
  void run(const std::stop_token& stop) {
    while (!stop.stop_requested()) {
      auto ready = sockets();
      poll(ready.data(), ready.size(), 10);
      std::lock_guard lock(mutex_);
      if (ready[0].revents) accept_client();
      for (size_t i = 2; i < ready.size(); ++i)
        if (ready[i].revents) forward(sockets_[i].fd, sockets_[i ^ 1].fd);
    }
  }
  void accept_client() {
    sockaddr_in address{
        .sin_family = AF_INET, .sin_port = htons(server_port_), .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
    int server = socket(AF_INET, SOCK_STREAM, 0), no_delay = 1;
    setsockopt(server, IPPROTO_TCP, TCP_NODELAY, &no_delay, sizeof no_delay);
    EXPECT_EQ(connect(server, reinterpret_cast<sockaddr*>(&address), sizeof address), 0);
    sockets_.push_back({accept(listener_.descriptor, nullptr, nullptr), POLLIN, 0});
    sockets_.push_back({server, POLLIN, 0});
  }
  static void forward(int& from, int& to) {
    char bytes[4096];
    ssize_t size = recv(from, bytes, sizeof bytes, MSG_DONTWAIT);
    if (size > 0) send(to, bytes, size, MSG_NOSIGNAL);
    if (size > 0 || (size < 0 && errno == EAGAIN)) return;
    close(std::exchange(from, -1));
    close(std::exchange(to, -1));
  }

  Listener listener_;
  uint16_t server_port_;
  std::mutex mutex_;
  // The listener and an unused place, and then the client's and the server's socket of each connection.
  std::vector<pollfd> sockets_{{listener_.descriptor, POLLIN, 0}, {-1, 0, 0}};
  std::jthread thread_{[this](const std::stop_token& stop) { run(stop); }};

 public:
  const std::string url =
      fmt::format("mysql://lumora:lumora@127.0.0.1:{}/lumora?ssl-mode=DISABLED", port_of(listener_.url));
};

struct MysqlProxy : testing::Test {
  // With a cache, MariaDB would continue to number the statements where a closed connection has stopped.
  TestService service{"mariadb", {"--thread-cache-size=0"}};
  Proxy proxy{service.url()};
  mysql::Pool db{{.url = proxy.url}};

  // Runs a statement that returns the number. Returns -1 if it fails.
  static int select(Transactor db, int number) {
    return db.fetch_one<int>(fmt::format("SELECT {}", number)).value_or(-1);
  }
};

TEST_F(MysqlProxy, MayLogInAgainWithoutMixingUpStatements) {
  on_loop_and_thread([&] {
    auto select_on_two_connections = [&] {
      auto first = db.acquire(), second = db.acquire();
      EXPECT_EQ(select(*first, 1), 1);
      EXPECT_EQ(select(*second, 1), 1);
    };
    for (int number : {1, 2}) {  // a statement that the connection has prepared, and a new one
      select_on_two_connections();
      proxy.log_in_again();
      EXPECT_EQ(select(db, number), -1);
      select_on_two_connections();
    }
  });
}

TEST_F(MysqlProxy, MayReuseTheNumbersOfClosedStatements) {
  std::string too_long_to_be_kept = fmt::format("SELECT {:5000}", 1);
  EXPECT_EQ(Transactor(db).fetch_one<int>(too_long_to_be_kept), 1);
  proxy.log_in_again();
  EXPECT_EQ(select(db, 2), 2);
}

TEST_F(MysqlProxy, MayLogInAgainWithoutSplittingATransaction) {
  mysql::Pool direct({.url = service.url()});
  ASSERT_TRUE(Transactor(direct).execute("CREATE TABLE accounts (id INT PRIMARY KEY, balance INT)"));
  ASSERT_TRUE(Transactor(direct).execute("INSERT INTO accounts VALUES (1, 0), (2, 0)"));
  auto add_with_new_statement = [](Transactor db, int id, int amount) {
    return db.execute("UPDATE accounts SET balance = ? + balance WHERE id = ?", amount, id);
  };
  for (auto* add_more : {&add, +add_with_new_statement}) {
    for (int i = 0; i < 100; ++i) EXPECT_EQ(select(db, i), i);  // more statements than a connection keeps
    auto transaction = db.begin();
    ASSERT_TRUE(add(*transaction, 1, 5));
    proxy.log_in_again();
    EXPECT_FALSE(add_more(*transaction, 2, 5));
    EXPECT_FALSE(transaction->commit());
    EXPECT_EQ(Transactor(direct).fetch_one<int>("SELECT SUM(balance) FROM accounts"), 0);
  }
}

TEST(Mysql, ConnectingToASilentServerTimesOut) {
  Listener listener;
  on_loop_and_thread([&] {
    mysql::Pool db({.url = listener.url, .acquire_timeout = 50ms});
    auto start = runtime::Clock::now();
    auto answer = Transactor(db).execute("DO 1");
    ASSERT_FALSE(answer);
    EXPECT_EQ(answer.error().kind, DatabaseError::Kind::Connection);
    EXPECT_LT(runtime::Clock::now() - start, 2s);
  });
}

TEST(Mysql, ReachesAServerWhoseFirstAddressIsDead) {
  DeadAddress first(server_url());
  on_loop_and_thread([] {
    auto connection = mysql::Pool({.url = with_two_addresses(server_url()), .acquire_timeout = 4s}).acquire();
    EXPECT_TRUE(connection) << connection.error().display();
  });
}

TEST(Mysql, AServerThatHasAcceptedTheConnectionMayUseAllOfTheTime) {
  Listener listener;
  auto start = runtime::Clock::now();
  std::jthread server([&] {
    int client = accept(listener.descriptor, nullptr, nullptr);
    char byte;
    EXPECT_EQ(recv(client, &byte, 1, 0), 0);
    EXPECT_GE(runtime::Clock::now() - start, 400ms);
    close(client);
  });
  EXPECT_FALSE(mysql::Pool({.url = with_two_addresses(listener.url), .acquire_timeout = 400ms}).acquire());
}

TEST(MysqlTls, SendsNoCredentialsToAServerWithoutTls) {
  for (const char* mode : {"REQUIRED", "VERIFY_CA", "VERIFY_IDENTITY"}) {
    Listener listener;
    std::jthread server([&] {
      int client = listener.greet(false);
      char byte;
      EXPECT_EQ(recv(client, &byte, 1, 0), 0) << mode;
      close(client);
    });
    auto connection = mysql::Pool({.url = listener.url + "?ssl-mode=" + mode}).acquire();
    ASSERT_FALSE(connection);
    EXPECT_THAT(connection.error().message, HasSubstr("SSL is required"));
  }
}

TEST(MysqlTls, AStalledHandshakeBlocksNoOtherTaskAndTimesOut) {
  Listener listener;
  runtime::Loop loop;
  std::atomic<bool> has_timed_out = false;
  loop.spawn([&] { has_timed_out = !mysql::Pool({.url = listener.url, .acquire_timeout = 3s}).acquire(); });
  std::thread loop_thread([&] { loop.run(); });
  int client = listener.greet(true);
  char request_and_first_of_tls[37] = {};
  recv(client, request_and_first_of_tls, sizeof request_and_first_of_tls, MSG_WAITALL);
  EXPECT_EQ(request_and_first_of_tls[36], '\x16');
  loop.spawn([&] { EXPECT_FALSE(has_timed_out); });
  loop.stop();
  loop_thread.join();
  EXPECT_TRUE(has_timed_out);
  close(client);
}

// Creates a self-signed certificate for localhost, and returns its file.
std::string make_certificate(const std::filesystem::path& folder, std::string_view name) {
  std::string file = folder / name;
  auto command = fmt::format(
      "openssl req -x509 -newkey ec -pkeyopt ec_paramgen_curve:P-256 -noenc -subj /CN={} -days 2 "
      "-addext subjectAltName=DNS:localhost -out {} -keyout {}.key 2>/dev/null",
      name, file, file);
  EXPECT_EQ(std::system(command.c_str()), 0);
  return file;
}

// Returns "encrypted", "plain" or the error message.
std::string mode_of(const std::string& url) {
  mysql::Pool db({.url = url});
  auto cipher = session_status(db, "Ssl_cipher");
  if (!cipher) return cipher.error().message;
  return cipher->empty() ? "plain" : "encrypted";
}

struct MysqlTlsServer : testing::Test {
  ScopedTempDir folder = ScopedTempDirCreator::auto_setup().new_tempdir("certificates").value();
  std::string own = make_certificate(folder.path(), "own"), other = make_certificate(folder.path(), "other");
  TestService service{"mariadb", {"--ssl-cert=" + own, "--ssl-key=" + own + ".key"}};
};

TEST_F(MysqlTlsServer, MustMeetTheRequirementsOfTheUrl) {
  const auto& by_address = service.url();
  auto by_name = std::string(by_address).replace(by_address.find("127.0.0.1"), 9, "localhost");
  std::pair<std::string, const char*> cases[] = {
      {by_address, "encrypted"},
      {by_address + "?ssl-mode=DISABLED", "plain"},
      {by_address + "?ssl-mode=PREFERRED", "encrypted"},
      {by_address + "?ssl-mode=required", "encrypted"},
      {by_address + "?ssl-mode=REQUIRED&ssl-ca=" + other, "self-signed certificate"},
      {by_address + "?ssl-mode=VERIFY_CA&ssl-ca=" + own, "encrypted"},
      {by_address + "?ssl-mode=VERIFY_CA&ssl-ca=" + other, "self-signed certificate"},
      {by_address + "?ssl-mode=VERIFY_CA", "self-signed certificate"},
      {by_address + "?ssl-mode=VERIFY_IDENTITY&ssl-ca=" + own, "IP address mismatch"},
      {by_name + "?ssl-mode=VERIFY_IDENTITY&ssl-ca=" + own, "encrypted"},
      {by_name + "?ssl-mode=VERIFY_IDENTITY&ssl-ca=" + other, "self-signed certificate"},
      {by_name + "?ssl-mode=VERIFY_IDENTITY", "self-signed certificate"},
      {by_name + "?ssl-mode=VERIFY_IDENTITY&ssl-ca=/dev/null", "TLS/SSL error"},
      {by_name + "?ssl-mode=VERIFY_IDENTITY&ssl-ca=/nowhere", "can't read the file that the URL's ssl-ca names"},
      {by_name + "?ssl-mode=ON", "ssl-mode must be"},
      {by_name + "?charset=utf8", "other than ssl-mode and ssl-ca"},
  };
  on_loop_and_thread([&] {
    for (const auto& [url, expected] : cases) {
      auto mode = mode_of(url);
      // Newer versions of the client only say that a certificate is wrong, but not why.
      if (mode.ends_with("certificate verify failed")) {
        EXPECT_THAT(expected, testing::ContainsRegex("certificate|mismatch")) << url;
      } else {
        EXPECT_THAT(mode, HasSubstr(expected)) << url;
      }
    }
  });

  if (is_mariadb()) { EXPECT_EQ(mode_of(TestService("mariadb", {"--skip-ssl"}).url()), "plain"); }

  mysql::Pool db({.url = by_address});
  ASSERT_TRUE(Transactor(db).execute("SET GLOBAL require_secure_transport = ON"));
  EXPECT_EQ(mode_of(by_address), "encrypted");
  EXPECT_THAT(mode_of(by_address + "?ssl-mode=DISABLED"), testing::AnyOf(HasSubstr("denied"), HasSubstr("insecure")));
}

TEST_F(MysqlTlsServer, AWaitingStatementBlocksNoOtherTask) {
  on_loop_and_thread([&] {
    mysql::Pool db({.url = service.url() + "?ssl-mode=REQUIRED"});
    auto holder = db.acquire(), waiter = db.acquire();
    ASSERT_EQ(Transactor(*holder).fetch_one<int>("SELECT GET_LOCK('turn', 30)"), 1);
    runtime::Parker ended;
    runtime::spawn([&] {
      runtime::sleep_for(100ms);
      EXPECT_TRUE(Transactor(*holder).execute("DO RELEASE_LOCK('turn')"));
      ended.unpark();
    });
    EXPECT_EQ(Transactor(*waiter).fetch_one<int>("SELECT GET_LOCK('turn', 30)"), 1);
    ended.park();
  });
}

TEST_F(MysqlTlsServer, AConnectionSurvivesFailuresOfOthersAndThePoolARestart) {
  mysql::Pool db({.url = service.url() + "?ssl-mode=REQUIRED", .max_connections = 4, .acquire_timeout = 5s});
  on_loop_and_thread([&] {
    auto connection = db.acquire(), killed = db.acquire();
    auto id = Transactor(*killed).fetch_one<int>("SELECT CONNECTION_ID()");
    ASSERT_TRUE(Transactor(*connection).execute(fmt::format("KILL {}", *id)));
    EXPECT_FALSE(Transactor(*killed).execute("DO 1"));
    std::string long_text(3'000'000, 'x');
    EXPECT_TRUE(
        Transactor(*connection).fetch_one<std::string>("SELECT ? FROM (SELECT SLEEP(0.05)) AS pause", long_text) ==
        long_text);
  });
  ask_through_a_restart(service, [&] { return Transactor(db).fetch_one<int>("SELECT 1").has_value(); });
}

TEST(Mysql, AParameterMayChangeItsType) {
  mysql::Pool db({.url = server_url(), .max_connections = 1});
  auto echo = [&]<class T>(const T& value) { return Transactor(db).fetch_one<T>("SELECT ? AS value", value); };
  // Once the parameter was a time, MySQL converts all later values to times.
  for (int i = 0; i < (is_mariadb() ? 2 : 1); ++i) {
    EXPECT_EQ(echo(std::string("text")), "text");
    EXPECT_EQ(echo(-5), -5);
    EXPECT_EQ(echo(UINT64_MAX), UINT64_MAX);
    EXPECT_EQ(echo(0.25), 0.25);
    EXPECT_EQ(echo(DateTime(100s)), DateTime(100s));
    EXPECT_EQ(echo(std::optional<int>()), std::nullopt);
  }
}

TEST(Mysql, FreesStatementsWhenTheServerAcceptsNoMore) {
  TestService service("mariadb", {"--max-prepared-stmt-count=100"});
  auto prepare = [](Transactor db, int count) {
    for (int i = 0; i < count; ++i) ASSERT_EQ(db.fetch_one<int>(fmt::format("SELECT {}", i)), i);
  };
  mysql::Pool other_program({.url = service.url()});
  prepare(other_program, 100);  // it keeps 64 of them open
  on_loop_and_thread([&] {
    mysql::Pool db({.url = service.url(), .max_connections = 2});
    auto transaction = db.begin();
    prepare(db, 36);  // the rest of the 100, on a connection that is idle afterwards
    prepare(*transaction, 100);
    EXPECT_TRUE(transaction->commit());
    EXPECT_TRUE(db.acquire());
  });
  ASSERT_TRUE(Transactor(other_program).execute("SET GLOBAL max_prepared_stmt_count = 0"));
  EXPECT_EQ(Transactor(other_program).execute("DO 1").error().code, 1461);
}

TEST(Mysql, StatementsForLongListsAreNotKept) {
  mysql::Pool db({.url = server_url(), .max_connections = 1});
  auto count_closed = [&] { return session_status(db, "Com_stmt_close").value(); };
  for (size_t length : {100, 10'000}) {
    EXPECT_EQ(count_closed(), "0");
    EXPECT_EQ(Transactor(db).fetch_one<int>(fmt::format("SELECT 7 IN ({})", mysql::placeholders(length)),
                                            mysql::Parameters(length, 7)),
              1);
  }
  EXPECT_EQ(count_closed(), "1");
}

TEST(Mysql, ReconnectsAfterTheServerWasRestarted) {
  TestService service("mariadb");
  mysql::Pool db({.url = service.url(), .max_connections = 4, .acquire_timeout = 5s});
  ask_through_a_restart(service, [&] {
    auto answer = Transactor(db).fetch_one<int>("SELECT 1");
    EXPECT_TRUE(answer || answer.error().kind == DatabaseError::Kind::Connection) << debug(answer.error());
    return answer.has_value();
  });
}

}  // namespace
