// Compares a route that runs one prepared SELECT by a unique key with a server that parses nothing and only runs the
// statement. For reference, also measures threads that use only the client library, which no server can match.
#include <mysql.h>

#include <thread>

#include "lib/http_server/http_server.h"
#include "lib/json/json.h"
#include "lib/url_utils/service_url.h"
#include "tests/bench/measure.h"
#include "tests/testing/test_database.h"

// Fills a test database with users and has clients ask for them by token in three ways: through a
// route with its pool and JSON writer, through a raw socket server, and directly on MySQL
// connections. The last two share connect_to_mysql and select_one, so they run the route's
// statement without its other work. All three take tokens from token_of, which must agree with the
// rows that main inserts.
static constexpr unsigned users = 10'000;
static constexpr std::string_view statement =
    "SELECT token, username, email_address, is_banned, version, created_at FROM users WHERE token = ?";

struct User {
  std::string token, username;
  std::optional<std::string> email_address;
  bool is_banned;
  int32_t version;
  DateTime created_at;
};

// Scatters consecutive numbers over the table: 1 gives user_7919 and 2 gives user_5838, from 15838
// % 10000. As 7919 and 10,000 have no common factor, the numbers 0 to 9,999 give each user exactly
// once.
static std::string token_of(unsigned number) { return fmt::format("user_{}", number * 7919 % users); }

static http::Response answer_with_user(const mysql::Pool& pool, std::string_view token) {
  auto user = Transactor(pool).fetch_one<User>(statement, token);
  if (!user) return {.status = 500, .body = user.error().display()};
  return {.headers = {{"Content-Type", "application/json"}}, .body = json::write(*user)};
}

// ---- only the client library ----

static void select_one(MYSQL_STMT* select, std::string token) {
  char texts[3][256];
  int8_t is_banned;
  int32_t version;
  MYSQL_TIME created_at;
  unsigned long lengths[6];
  // Must start zeroed, because the library also reads members that are not set here, such as
  // is_null.
  MYSQL_BIND results[6]{}, parameter{};
  auto into = [&](int column, enum_field_types type, void* place) {
    results[column].buffer_type = type;
    results[column].buffer = place;
    results[column].buffer_length = sizeof texts[0];
    results[column].length = &lengths[column];
  };
  for (int i = 0; i < 3; ++i) into(i, MYSQL_TYPE_STRING, texts[i]);
  into(3, MYSQL_TYPE_TINY, &is_banned);
  into(4, MYSQL_TYPE_LONG, &version);
  into(5, MYSQL_TYPE_DATETIME, &created_at);
  parameter.buffer_type = MYSQL_TYPE_STRING;
  parameter.buffer = token.data();
  parameter.buffer_length = token.size();
  // These calls return 0 on success, so the chain stops at the first failure; a fetch that finds
  // no row is nonzero too. The bindings point at locals of this call and must therefore be renewed
  // each time.
  check(!mysql_stmt_bind_param(select, &parameter) && !mysql_stmt_execute(select) &&
            !mysql_stmt_bind_result(select, results) && !mysql_stmt_store_result(select) && !mysql_stmt_fetch(select) &&
            token == texts[0],
        "select");
  mysql_stmt_free_result(select);
}

static Ask connect_to_mysql(const ServiceUrl& url) {
  std::shared_ptr<MYSQL> client(mysql_init(nullptr), mysql_close);
  check(mysql_real_connect(client.get(), url.host.c_str(), url.user.c_str(), url.password.c_str(), url.path.c_str(),
                           url.port, nullptr, 0),
        "connect");
  MYSQL_STMT* select = mysql_stmt_init(client.get());
  check(mysql_stmt_prepare(select, statement.data(), statement.size()) == 0, "prepare");
  // The lambda shares ownership of the connection, which stays open while a copy of the lambda
  // exists. The statement is already prepared, so a call costs one execution.
  return [client, select](unsigned number) { select_one(select, token_of(number)); };
}

// Starts a server that shows the cost of the second round trip alone, and returns its address. It has one thread per
// client, which runs the statement whenever bytes arrive and sends a fixed response.
static std::string start_bare_server(const ServiceUrl& url) {
  int listener = socket(AF_INET, SOCK_STREAM, 0);
  // Port 0 lets the system choose a free port, which getsockname then writes back into address.
  sockaddr_in address{.sin_family = AF_INET, .sin_port = 0, .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
  socklen_t size = sizeof address;
  auto* plain = reinterpret_cast<sockaddr*>(&address);
  check(
      bind(listener, plain, size) == 0 && listen(listener, SOMAXCONN) == 0 && getsockname(listener, plain, &size) == 0,
      "listen");
  auto serve = [url](int client) {
    constexpr std::string_view answer = "HTTP/1.1 200 OK\r\nContent-Length: 0\r\n\r\n";
    auto select = connect_to_mysql(url);
    char request[4096];
    // Counts from the descriptor, so that open connections start at different users. One recv
    // counts as one request, so a client must wait for its answer before it sends the next.
    for (unsigned number = client; recv(client, request, sizeof request, 0) > 0; ++number) {
      select(number);
      // Without MSG_NOSIGNAL, a client that has hung up could end the process with SIGPIPE.
      send(client, answer.data(), answer.size(), MSG_NOSIGNAL);
    }
    close(client);
  };
  std::thread([=] {
    for (int client; (client = accept(listener, nullptr, nullptr)) >= 0;) std::thread(serve, client).detach();
  }).detach();
  return fmt::format("127.0.0.1:{}", ntohs(address.sin_port));
}

int main() {
  TestDatabase db;
  // Subtracting 1 makes the tokens start at user_0, as token_of needs.
  db.insert_many("users", users, {{"token", "CONCAT('user_', seq - 1)"}, {"user_role_slug", "'user'"}});
  http::Router router;
  router.add({"GET", "/users/{token}",
              [&](http::Request& request) { return answer_with_user(db.pool(), request.path_value("token")); }});
  auto server = must(http::Server::bind({.address = "127.0.0.1:0"}, router));
  std::jthread serving([&] { server.run(); });
  std::vector<std::string> requests;
  for (unsigned i = 0; i < users; ++i)
    requests.push_back(fmt::format("GET /users/{} HTTP/1.1\r\nHost: localhost\r\n\r\n", token_of(i)));

  auto url = must(parse_service_url(db.url(), "mysql", 3306));
  auto asking = [&](std::string address) {
    // Copies address, a parameter that ends with this call, but refers to requests, which main
    // keeps.
    return Clients(0, [&, address] { return connect_to_server(address, requests); });
  };
  auto route = asking(server.address());
  compare("requests/s with one SELECT; a server that only passes it on", 0.7, route, asking(start_bare_server(url)));
  compare("the same; bare connections, which have one round trip less", std::nullopt, route,
          Clients(0, [&] { return connect_to_mysql(url); }));
  // Lets run() return; otherwise the destructor of serving would wait for it forever.
  server.stop();
}
