#include "lib/mysql/first_connection.h"

#include <gtest/gtest.h>

#include <thread>

#include "tests/testing/test_service.h"

using namespace std::chrono_literals;

TEST(MysqlFirstConnection, WaitsForAServerThatStartsButNotForAWrongPassword) {
  TestService mariadb("mariadb");
  mariadb.stop();
  std::thread later([&] {
    std::this_thread::sleep_for(200ms);
    mariadb.start();
  });
  auto opened = mysql::open_first_connection(mysql::Pool({.url = mariadb.url()}));
  EXPECT_TRUE(opened) << opened.error().display();
  later.join();

  auto url = mariadb.url();
  auto start = runtime::Clock::now();
  EXPECT_FALSE(mysql::open_first_connection(mysql::Pool({.url = url.replace(url.find("://") + 3, 0, "wrong")})));
  EXPECT_LT(runtime::Clock::now() - start, 10s);
}
