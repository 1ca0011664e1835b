// signed_in_requests [connections]: requests of users whose session is in the cache, and of others whose session must
// be read from the database first, against the same questions to Redis and MariaDB by as many threads with nothing but
// the client libraries.
#include <arpa/inet.h>
#include <hiredis/hiredis.h>
#include <mysql.h>
#include <netinet/tcp.h>
#include <sys/resource.h>
#include <unistd.h>

#include <latch>
#include <thread>

#include "lib/caching/redis_caching/redis_keys.h"
#include "lib/url/service_url.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/testing/test_server.h"

using Clock = std::chrono::steady_clock;
static constexpr unsigned sessions = 400'000;

static std::string session_of(unsigned number) { return fmt::format("session_{}", number % sessions); }

static void check(bool good, const char* what) {
  if (good) return;
  fmt::print(stderr, "failed: {}\n", what);
  std::_Exit(1);
}

using Ask = std::function<void(unsigned number)>;
using Connect = std::function<Ask()>;

struct Measured {
  double rate;                   // answers a second
  double client_time, own_time;  // processor time for each, in microseconds: of the asking threads, and of all others
};

static double processor_time(int of) {
  rusage usage;
  getrusage(of, &usage);
  return 1e6 * (usage.ru_utime.tv_sec + usage.ru_stime.tv_sec) + usage.ru_utime.tv_usec + usage.ru_stime.tv_usec;
}

// Each connection asks as soon as it has its answer.
static Measured measure(unsigned connections, unsigned& last_number, const Connect& connect) {
  std::atomic<bool> is_over = false;
  std::atomic<unsigned> number = last_number;
  std::atomic<double> client_time = 0;
  std::latch connected(connections + 1);
  std::vector<std::jthread> threads;
  for (unsigned i = 0; i < connections; ++i)
    threads.emplace_back([&] {
      auto ask = connect();
      connected.arrive_and_wait();
      double before = processor_time(RUSAGE_THREAD);
      while (!is_over) ask(++number);
      client_time += processor_time(RUSAGE_THREAD) - before;
    });
  connected.arrive_and_wait();
  double before = processor_time(RUSAGE_SELF);
  auto start = Clock::now();
  std::this_thread::sleep_for(std::chrono::milliseconds(500));
  is_over = true;
  threads.clear();
  double count = number - std::exchange(last_number, number);
  double all_time = processor_time(RUSAGE_SELF) - before;
  return {count / std::chrono::duration<double>(Clock::now() - start).count(), client_time / count,
          (all_time - client_time) / count};
}

// In turns, since other work on the machine comes and goes.
static void compare(const char* name, unsigned connections, const Connect& through_server, const Connect& bare) {
  std::vector<Measured> ours, others;
  std::vector<double> ratios;
  unsigned our_number = 0, bare_number = sessions / 2;  // a session is asked for once
  for (int round = 0; round < 9; ++round) {
    ours.push_back(measure(connections, our_number, through_server));
    others.push_back(measure(connections, bare_number, bare));
    ratios.push_back(ours.back().rate / others.back().rate);
  }
  auto median = [](auto& values, auto of) {
    std::ranges::sort(values, {}, of);
    return std::invoke(of, values[values.size() / 2]);
  };
  fmt::print("{:<24}{:>8.0f}/s, {:.1f} us in the server; bare {:.0f}/s, {:.1f} us in the client; ratio {:.2f}\n", name,
             median(ours, &Measured::rate), median(ours, &Measured::own_time), median(others, &Measured::rate),
             median(others, &Measured::client_time), median(ratios, std::identity()));
}

// ---- through the server ----

static Ask connect_to_server(const std::string& address, const std::vector<std::string>& requests) {
  int client = socket(AF_INET, SOCK_STREAM, 0), on = 1;
  sockaddr_in to{.sin_family = AF_INET,
                 .sin_port = htons(std::stoi(address.substr(address.rfind(':') + 1))),
                 .sin_addr = {htonl(INADDR_LOOPBACK)}};
  check(connect(client, reinterpret_cast<sockaddr*>(&to), sizeof to) == 0, "connect");
  setsockopt(client, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
  std::shared_ptr<void> open(nullptr, [client](void*) { close(client); });
  return [client, open, &requests](unsigned number) {
    const auto& request = requests[number % requests.size()];
    char answer[1024];
    check(send(client, request.data(), request.size(), 0) == ssize_t(request.size()), "send");
    auto got = recv(client, answer, sizeof answer, 0);
    check(got > 0 && std::string_view(answer, got).starts_with("HTTP/1.1 200"), "request");
  };
}

static std::string request_of(const TestServer& server, unsigned session) {
  auto cookie = server.session_cookie(UserSessionToken(session_of(session)));
  return fmt::format("GET / HTTP/1.1\r\nHost: localhost\r\nCookie: {}\r\n\r\n", *cookie.get("Cookie"));
}

// ---- with nothing but the client libraries ----

static auto connect_to_redis(const ServiceUrl& url) {
  std::shared_ptr<redisContext> redis(redisConnect(url.host.c_str(), url.port), redisFree);
  auto command = [redis](const std::vector<std::string>& words) {
    std::vector<const char*> texts;
    std::vector<size_t> sizes;
    for (const auto& word : words) texts.push_back(word.data()), sizes.push_back(word.size());
    auto* reply =
        static_cast<redisReply*>(redisCommandArgv(redis.get(), int(words.size()), texts.data(), sizes.data()));
    check(reply && reply->type != REDIS_REPLY_ERROR, "redis");
    freeReplyObject(reply);
  };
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
    check(!mysql_stmt_bind_param(select, &parameter) && !mysql_stmt_execute(select) &&
              !mysql_stmt_store_result(select) && mysql_stmt_num_rows(select) == 1,
          "select");
    mysql_stmt_free_result(select);
  };
}

int main(int argc, char** argv) {
  unsigned connections = argc > 1 ? std::atoi(argv[1]) : 64;
  TestServer server;
  server.db.insert_many("users", 10'000, {{"token", "CONCAT('user_', seq)"}, {"user_role_slug", "'user'"}});
  server.db.insert_many("user_sessions", sessions,
                        {{"token", "CONCAT('session_', seq - 1)"},
                         {"user_token", "CONCAT('user_', 1 + seq % 10000)"},
                         {"expires_at", "NOW() + INTERVAL 1 DAY"}});
  auto http_server = must(http::Server::bind({.address = "127.0.0.1:0", .workers = 4}, [&](http::Request& request) {
    auto user = require_user_session({request, *server.state});
    return user ? http::Response{} : user.error().error_response();
  }));
  std::jthread serving([&] { http_server.run(); });
  std::vector<std::string> one_request{request_of(server, 0)}, requests;
  for (unsigned i = 0; i < sessions; ++i) requests.push_back(request_of(server, i));

  auto redis_url = must(parse_service_url(server.redis_url, "redis", 6379));
  auto mysql_url = must(parse_service_url(server.db.url(), "mysql", 3306));
  const auto key = [](unsigned number) {
    return RedisTtlCache::cache_key(RedisCacheKeys::session_record_user(session_of(number)));
  };
  compare(
      "session in the cache", connections, [&] { return connect_to_server(http_server.address(), one_request); },
      [&]() -> Ask { return [redis = connect_to_redis(redis_url), key](unsigned) {
                       redis({"GET", key(0)});
                     }; });
  auto user = must(server.state->redis.command("GET", key(0))).string;
  compare(
      "session read from MySQL", connections, [&] { return connect_to_server(http_server.address(), requests); },
      [&]() -> Ask {
        return [&, redis = connect_to_redis(redis_url), select = connect_to_mysql(mysql_url)](unsigned number) {
          redis({"GET", key(number)});
          select(number);
          redis({"SETEX", key(number), "60", user});
        };
      });
  http_server.stop();
}
