/*
 * Tests the pool against real servers. Most tests run their body through on_loop_and_thread,
 * because the pool serves tasks over a shared connection and threads over sessions of their own.
 * Tests that reconfigure, pause or restart a server start a TestService instead of using the
 * common one.
 */
#include "lib/redis/redis.h"

#include <gmock/gmock.h>

#include <thread>

#include "lib/runtime/runtime.h"
#include "tests/testing/eventually.h"
#include "tests/testing/support.h"
#include "tests/testing/test_redis.h"
#include "tests/testing/test_service.h"
#include "tests/testing/two_addresses.h"

using namespace std::chrono_literals;
using redis::RedisError;

TEST(Redis, RepliesKeepTheirKindAndBytes) {
  on_loop_and_thread([] {
    auto redis = test_redis();
    // The explicit length keeps the zero byte and what follows it in the key. The value exceeds
    // the 16 KiB that a session reads at once, so its reply must be put together from at least
    // seven pieces.
    std::string key("redis\0test\r\n", 12), value(100'000, '\xff');
    ASSERT_TRUE(redis.command("SET", key, value, "EX", "60"));
    EXPECT_EQ(redis.command("GET", key)->string, value);
    // A missing key gives no text at all, unlike the empty text that ECHO returns below.
    EXPECT_EQ(std::move(*redis.command("GET", "redis_test_missing")).text(), std::nullopt);
    auto replies = redis.pipeline({{"DEL", key}, {"ECHO", ""}, {"CONFIG", "GET", "maxmemory"}});
    ASSERT_TRUE(replies) << replies.error().display();
    EXPECT_EQ((*replies)[0].integer, 1);
    EXPECT_EQ(std::move((*replies)[1]).text(), "");
    EXPECT_EQ((*replies)[2].list[0].string, "maxmemory");
    EXPECT_TRUE(redis.pipeline({})->empty());
    // GET without a key is an error of the command, not of the connection.
    auto refused = redis.command("GET");
    ASSERT_FALSE(refused);
    EXPECT_EQ(refused.error().kind, RedisError::Kind::Refused);
  });
}

TEST(Redis, SignsInAsTheUserOfItsUrl) {
  auto url = test_redis_url();
  ASSERT_TRUE(redis::Pool({.url = url}).command("ACL", "SETUSER", "ann", "on", ">p/w", "~*", "+@all"));
  auto with = [&](std::string_view user) { return std::string(url).insert(url.find("//") + 2, user); };
  // The slash in the password is written as %2F in the URL and must be decoded before signing in.
  EXPECT_EQ(redis::Pool({.url = with("ann:p%2Fw@")}).command("ACL", "WHOAMI")->string, "ann");
}

TEST(Redis, ARejectedClientGetsAConnectionError) {
  TestService service("redis");
  auto with = [&](std::string_view user) { return std::string(service.url()).insert(strlen("redis://"), user); };
  auto expect_no_connection = [](const std::string& url, const char* reason) {
    on_loop_and_thread([&] {
      auto answer = redis::Pool({.url = url}).command("GET", "key");
      ASSERT_FALSE(answer) << url;
      EXPECT_EQ(answer.error().kind, RedisError::Kind::Connection) << url;
      EXPECT_THAT(answer.error().message, testing::HasSubstr(reason));
    });
  };
  // This pool connects while no password is needed, so its open connection can still change
  // settings after one is required.
  redis::Pool connected({.url = service.url()});
  ASSERT_TRUE(connected.command("CONFIG", "SET", "requirepass", "new"));
  expect_no_connection(with(":old@"), "WRONGPASS");
  expect_no_connection(with("ann:new@"), "WRONGPASS");
  // Without a password in the URL, nothing is sent to sign in, and the refusal only arrives as the
  // reply to GET.
  expect_no_connection(with(""), "NOAUTH");
  expect_no_connection(with(":new@") + "/5000", "out of range");
  ASSERT_TRUE(connected.command("CONFIG", "SET", "maxclients", "1"));
  expect_no_connection(with(""), "");  // the server may close the connection before the reason is read
}

TEST(Redis, AClosedOrSilentConnectionIsReplaced) {
  on_loop_and_thread([] {
    // BLPOP below waits up to five seconds, far longer than this command_timeout, so the
    // connection seems silent.
    redis::Pool redis({.url = test_redis_url(), .max_connections = 1, .acquire_timeout = 5s, .command_timeout = 50ms});
    auto id = redis.command("CLIENT", "ID")->integer;
    ASSERT_TRUE(test_redis().command("CLIENT", "KILL", "ID", std::to_string(id)));
    // The first command after the kill must succeed already, without an error for the caller.
    auto new_id = redis.command("CLIENT", "ID");
    ASSERT_TRUE(new_id) << new_id.error().display();
    EXPECT_NE(new_id->integer, id);

    runtime::Parker done;
    runtime::spawn([redis, done]() mutable {
      auto late = redis.command("BLPOP", "redis_test_missing", "5");
      EXPECT_EQ(late.error().kind, RedisError::Kind::Connection);
      done.unpark();
    });
    // Gives the other task time to send BLPOP first.
    runtime::sleep_for(10ms);
    // A thread waits here for the only connection. A task shares the other one's connection, and fails with it.
    (void)redis.command("PING");
    done.park();
    // The timeout has started a pause of a second in which commands fail at once, so PING may need
    // several attempts.
    EXPECT_TRUE(eventually([&] { return redis.command("PING").has_value(); }));
  });
}

TEST(Redis, ReachesAServerWhoseFirstAddressIsDead) {
  auto url = test_redis_url();
  DeadAddress first(url);
  on_loop_and_thread([&] {
    // The two seconds are for both addresses together, so the dead one must not use them up.
    auto answer = redis::Pool({.url = with_two_addresses(url), .acquire_timeout = 2s}).command("PING");
    EXPECT_TRUE(answer) << answer.error().display();
  });
}

TEST(Redis, FewCommandsWaitForASilentServer) {
  TestService service("redis");
  on_loop_and_thread([&] {
    redis::Pool redis({.url = service.url(), .command_timeout = 300ms});
    ASSERT_TRUE(redis.command("CLIENT", "PAUSE", "2000"));
    // Counts the attempts that lasted the whole timeout, and all attempts.
    int waited = 0, asked = 0;
    EXPECT_TRUE(eventually([&] {
      auto start = runtime::Clock::now();
      bool is_answered = redis.command("PING").has_value();
      waited += runtime::Clock::now() - start >= 300ms;
      ++asked;
      return is_answered;
    }));
    // The first PING fails after 0.3 seconds and the next is sent at about 1.3, which fails at
    // 1.6. The one at about 2.6 comes after the server's pause of two seconds, so two attempts
    // wait.
    EXPECT_LE(waited, 2);
    // The attempts between those fail immediately, which allows many of them.
    EXPECT_GT(asked, 20);
    EXPECT_TRUE(redis.command("PING")) << "all commands work again";
  });
}

TEST(Redis, ReconnectsIfTheServerHasBecomeAReplica) {
  TestService service("redis");
  on_loop_and_thread([&] {
    redis::Pool redis({.url = service.url()}), operators({.url = service.url()});
    auto before = redis.command("CLIENT", "ID")->integer;
    ASSERT_TRUE(operators.command("REPLICAOF", "127.0.0.1", "1"));
    auto refused = redis.command("SET", "a", "b");
    // Undone before the checks, because a failed ASSERT leaves the body and the server would
    // remain a replica.
    ASSERT_TRUE(operators.command("REPLICAOF", "NO", "ONE"));
    ASSERT_FALSE(refused);
    EXPECT_EQ(refused.error().kind, RedisError::Kind::Connection) << refused.error().display();
    auto after = redis.command("CLIENT", "ID");
    ASSERT_TRUE(after) << after.error().display();
    // A different ID proves that the pool opened a new connection.
    EXPECT_NE(after->integer, before);
  });
}

TEST(Redis, TasksGetTheirOwnRepliesFromASharedConnection) {
  // All tasks run on one loop and therefore share one connection, where a mistake in the order of
  // replies would give a task another one's text.
  runtime::Loop loop;
  auto redis = test_redis();
  std::atomic<int> right = 0;
  for (int task = 0; task < 100; ++task)
    loop.spawn([&, task] {
      for (int step = 0; step < 20; ++step) {
        // Sometimes, this is more than the socket accepts at once.
        std::string text(task % 10 == 0 && step % 5 == 0 ? 1'000'000 : 10, static_cast<char>('a' + (task + step) % 26));
        auto replies = redis.pipeline({{"ECHO", text}, {"ECHO", std::to_string(task)}});
        // Each of the 100 tasks adds one in each of its 20 steps if both replies are its own,
        // hence 2000 at the end.
        right += replies && (*replies)[0].string == text && (*replies)[1].string == std::to_string(task);
        if (step % 7 == 0) right -= redis.command("GET").has_value();  // fails, which must not affect other tasks
      }
    });
  loop.stop();
  loop.run();
  EXPECT_EQ(right, 2000);
}

TEST(Redis, ReconnectsAfterTheServerWasRestarted) {
  TestService service("redis");
  redis::Pool redis({.url = service.url(), .max_connections = 4});
  ask_through_a_restart(service, [&] {
    auto answer = redis.command("PING");
    // While the server is down, only errors of the connection are acceptable.
    EXPECT_TRUE(answer || answer.error().kind == RedisError::Kind::Connection) << answer.error().display();
    return answer.has_value();
  });
}
