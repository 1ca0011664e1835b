#include "lib/mysql/mysql.h"

#include <gtest/gtest.h>

#include "lib/json/json.h"
#include "tests/testing/support.h"

using namespace std::chrono_literals;
using testing_support::on_loop_and_thread;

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

mysql::Pool pool(size_t connections = 4) {
  const char* url = std::getenv("MYSQL_URL");
  if (!url) throw std::runtime_error("MYSQL_URL is not set");
  return mysql::Pool({.url = url, .max_connections = connections, .acquire_timeout = 5s});
}

TEST(Mysql, ReadsEveryKindOfColumnIntoItsField) {
  on_loop_and_thread([] {
    auto db = pool();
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

}  // namespace
