// Measures requests of users whose session is cached, and of users whose session must first be read from the database.
// Compares them with the same queries to Redis and MariaDB, sent by as many clients that use only the client libraries.
#include <hiredis/hiredis.h>
#include <mysql.h>

#include "lib/caching/redis_caching/redis_keys.h"
#include "lib/log/log.h"
#include "lib/url_utils/service_url.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/testing/test_server.h"
#include "tests/bench/measure.h"

// Stores sessions in a test database and sends requests whose handler does nothing but
// require_user_session. The first comparison repeats session 0, so the server can answer from
// Redis; the second walks through many sessions, which makes it query MariaDB. The bare clients
// build their keys and tokens with the same session_of as the requests, so that both sides look up
// the same kind of data. The first comparison must run before the second, which reuses the cached
// value it leaves behind.
static constexpr unsigned sessions = 400'000;

static std::string session_of(unsigned number) { return fmt::format("session_{}", number % sessions); }

static std::string request_of(const TestServer& server, unsigned session) {
  auto cookie = server.session_cookie(UserSessionToken(session_of(session)));
  return fmt::format("GET / HTTP/1.1\r\nHost: localhost\r\nCookie: {}\r\n\r\n", *cookie.get("Cookie"));
}

// ---- only the client libraries ----

static auto connect_to_redis(const ServiceUrl& url) {
  // The returned command shares ownership of the connection. A failed connection shows up at the
  // first command, whose reply is then null.
  std::shared_ptr<redisContext> redis(redisConnect(url.host.c_str(), url.port), redisFree);
  auto command = [redis](const std::vector<std::string>& words) {
    std::vector<const char*> texts;
    std::vector<size_t> sizes;
    for (const auto& word : words) texts.push_back(word.data()), sizes.push_back(word.size());
    // Passes the sizes explicitly, so that a word may contain blanks or zero bytes, as a cached
    // value might. The pointers refer to words, which outlives the call.
    auto* reply =
        static_cast<redisReply*>(redisCommandArgv(redis.get(), int(words.size()), texts.data(), sizes.data()));
    check(reply && reply->type != REDIS_REPLY_ERROR, "redis");
    freeReplyObject(reply);
  };
  // Chooses the database named by the URL's path, so that the keys are looked up where that URL
  // points.
  command({"SELECT", url.path});
  return command;
}

static Ask connect_to_mysql(const ServiceUrl& url) {
  std::shared_ptr<MYSQL> client(mysql_init(nullptr), mysql_close);
  check(mysql_real_connect(client.get(), url.host.c_str(), url.user.c_str(), url.password.c_str(), url.path.c_str(),
                           url.port, nullptr, 0),
        "connect to mysql");
  constexpr std::string_view statement =
      "SELECT users.*, user_roles.* FROM user_sessions JOIN users ON users.token = user_sessions.user_token"
      " LEFT JOIN user_roles ON user_roles.slug = users.user_role_slug"
      " WHERE user_sessions.token = ? AND user_sessions.expires_at > NOW()";
  MYSQL_STMT* select = mysql_stmt_init(client.get());
  check(mysql_stmt_prepare(select, statement.data(), statement.size()) == 0, "prepare");
  return [client, select](unsigned number) {
    auto token = session_of(number);
    MYSQL_BIND parameter{};
    parameter.buffer_type = MYSQL_TYPE_STRING;
    parameter.buffer = token.data();
    parameter.buffer_length = token.size();
    // The row count is known only after mysql_stmt_store_result has fetched the whole result. No
    // columns are bound, so the row is transferred but not converted. An expired or unknown
    // session gives 0 rows and fails the check.
    check(!mysql_stmt_bind_param(select, &parameter) && !mysql_stmt_execute(select) &&
              !mysql_stmt_store_result(select) && mysql_stmt_num_rows(select) == 1,
          "select");
    // Releases the stored row before the statement is executed again.
    mysql_stmt_free_result(select);
  };
}

int main() {
  logging::set_filter("error");
  TestServer server;
  server.db.insert_many("users", 10'000, {{"token", "CONCAT('user_', seq)"}, {"user_role_slug", "'user'"}});
  // Sessions start at session_0, as session_of expects. The user numbers stay within 1 to 10,000:
  // seq 9,999 gives user_10000 and seq 10,000 gives user_1, so each user has 40 sessions.
  server.db.insert_many("user_sessions", sessions,
                        {{"token", "CONCAT('session_', seq - 1)"},
                         {"user_token", "CONCAT('user_', 1 + seq % 10000)"},
                         {"expires_at", "NOW() + INTERVAL 1 DAY"}});
  auto http_server = must(http::Server::bind({.address = "127.0.0.1:0", .workers = 4}, [&](http::Request& request) {
    auto user = require_user_session({request, *server.state});
    return user ? http::Response{} : user.error().error_response();
  }));
  std::jthread serving([&] { http_server.run(); });
  // Prepares the request texts in advance, which keeps formatting and cookie signing out of the
  // measured time.
  std::vector<std::string> one_request{request_of(server, 0)}, requests;
  for (unsigned i = 0; i < sessions; ++i) requests.push_back(request_of(server, i));

  auto redis_url = must(parse_service_url(server.redis_url, "redis", 6379));
  auto mysql_url = must(parse_service_url(server.db.url(), "mysql", 3306));
  const auto key = [](unsigned number) {
    return RedisTtlCache::cache_key(RedisCacheKeys::session_record_user(session_of(number)));
  };
  compare("signed-in requests/s, session in the cache; bare Redis", 0.6,
          Clients(0, [&] { return connect_to_server(http_server.address(), one_request); }), Clients(0, [&]() -> Ask {
            return [redis = connect_to_redis(redis_url), key](unsigned) { redis({"GET", key(0)}); };
          }));
  // Reads what the server cached for session 0 during the comparison above. The bare clients below
  // store this value, so that they write as many bytes as the server does for such a user.
  auto user = must(server.state->redis.command("GET", key(0))).string;
  // Uses each session only once.
  compare("signed-in requests/s, session read; bare Redis and MariaDB", 0.6,
          Clients(1, [&] { return connect_to_server(http_server.address(), requests); }),
          Clients(sessions / 2, [&]() -> Ask {
            // Follows the path of a cache miss: look in Redis, read from MariaDB, then store the
            // user for 60 seconds.
            return [&, redis = connect_to_redis(redis_url), select = connect_to_mysql(mysql_url)](unsigned number) {
              redis({"GET", key(number)});
              select(number);
              redis({"SETEX", key(number), "60", user});
            };
          }));
  // Must precede the end of main, where the destructor of serving waits for run() to return.
  http_server.stop();
}
