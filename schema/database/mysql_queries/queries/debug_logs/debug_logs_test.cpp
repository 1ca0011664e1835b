/*
 * Checks how log entries are shortened when stored, and how the three lists filter, order and page
 * them. The tests mostly write through the fixture's `log` and compare only the messages, whose
 * order shows which rows came back and in what sequence.
 */
#include "schema/database/mysql_queries/queries/debug_logs/debug_logs.h"

#include <gmock/gmock.h>

#include "tests/testing/rows.h"

namespace mysql_queries {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

std::vector<std::string> messages(const std::vector<DebugLogRow>& rows) {
  std::vector<std::string> messages;
  for (const auto& row : rows) messages.push_back(row.message);
  return messages;
}

class DebugLogsTest : public testing::Test {
 protected:
  // The defaults put entries under one user and one event, so a test spells out only what sets a
  // row apart.
  void log(std::string message, std::optional<DebugLogLevel> level = {}, const char* creator = "user_ann",
           const char* event = "dbg_1") {
    must(insert_debug_log(db, {.maybe_event_token = DebugLogEventToken(event),
                               .debug_log_type = DebugLogType::FalRequest,
                               .maybe_log_level = level,
                               .maybe_creator_user_token = UserToken(creator),
                               .message = std::move(message)}));
  }
  TestDatabase db;
};

TEST_F(DebugLogsTest, LongTextsAreTruncated) {
  make_user(db, {.username = "ann"});
  // The message is one byte short of the 65536 that are kept, and each "é" takes two bytes in
  // UTF-8. The limit therefore falls in the middle of the first "é" appended below, which must be
  // dropped whole, leaving just the x's.
  std::string address, message((64 << 10) - 1, 'x');
  for (int i = 0; i < 300; ++i) address += "é";
  must(insert_debug_log(db, {.debug_log_type = DebugLogType::HttpRequest,
                             .maybe_log_level = DebugLogLevel::Warn,
                             .maybe_creator_user_token = UserToken("user_ann"),
                             .maybe_ip_address = address,
                             .maybe_url = address,
                             .message = message + address}));
  auto row = must(list_all_debug_logs(db, {}, {}, 10)).rows.at(0);
  // No event token was given, so this one was generated.
  EXPECT_THAT(row.event_token.text, testing::StartsWith("dbg_"));
  EXPECT_EQ(row.debug_log_type, DebugLogType::HttpRequest);
  EXPECT_EQ(row.maybe_log_level, DebugLogLevel::Warn);
  // These limits count characters, not bytes: 40 times "é" is 80 bytes, and 255 times is 510.
  EXPECT_EQ(row.maybe_ip_address, address.substr(0, 2 * 40));
  EXPECT_EQ(row.maybe_url, address.substr(0, 2 * 255));
  EXPECT_EQ(row.message, message);
  EXPECT_EQ(row.maybe_user_username, "ann");
  EXPECT_EQ(row.maybe_user_display_name, "Ms ann");
  EXPECT_EQ(row.maybe_user_gravatar_hash, "hash_ann");
}

TEST_F(DebugLogsTest, LastPageHasNoCursor) {
  for (auto message : {"1", "2", "3", "4", "5"}) log(message);
  log("somebody else's", {}, "user_ben");
  // Follows the cursors from the newest page until a page has none, and collects the messages of
  // each page.
  auto pages = [&](auto&& list) {
    std::vector<std::vector<std::string>> pages;
    std::optional<uint64_t> cursor;
    do {
      auto page = must(list(cursor));
      pages.push_back(messages(page.rows));
      cursor = page.maybe_next_cursor;
    } while (cursor);
    return pages;
  };
  // Six rows fill exactly two pages of three. The second page is full but must not have a cursor,
  // or an empty third page would follow.
  EXPECT_THAT(pages([&](auto cursor) { return list_all_debug_logs(db, cursor, {}, 3); }),
              ElementsAre(ElementsAre("somebody else's", "5", "4"), ElementsAre("3", "2", "1")));
  // Without the other user's row, five are left, so the last page is only partly filled.
  EXPECT_THAT(pages([&](auto cursor) { return list_debug_logs_for_user(db, UserToken("user_ann"), cursor, 3); }),
              ElementsAre(ElementsAre("5", "4", "3"), ElementsAre("2", "1")));
  EXPECT_THAT(must(list_all_debug_logs(db, {}, {}, 0)).rows, IsEmpty());
}

TEST_F(DebugLogsTest, ListsByLevelNewestFirstAndByEventOldestFirst) {
  log("error", DebugLogLevel::Error);
  // This row differs in three ways: it has no level, its creator has no row in `users`, and it
  // belongs to another event.
  log("no level", {}, "user_gone", "dbg_2");
  log("info", DebugLogLevel::Info);
  log("warn", DebugLogLevel::Warn);
  auto of_levels = [&](std::vector<DebugLogLevel> levels) {
    return messages(must(list_all_debug_logs(db, {}, levels, 10)).rows);
  };
  EXPECT_THAT(of_levels({DebugLogLevel::Error, DebugLogLevel::Warn}), ElementsAre("warn", "error"));
  // Without a level filter, the row that has no level is listed, too, although its creator doesn't
  // exist.
  EXPECT_THAT(of_levels({}), ElementsAre("warn", "info", "no level", "error"));
  // Three rows belong to the event. The limit of 2 keeps the oldest ones and cuts off "warn".
  EXPECT_THAT(messages(must(list_debug_logs_for_token(db, DebugLogEventToken("dbg_1"), 2))),
              ElementsAre("error", "info"));
}

TEST_F(DebugLogsTest, UnknownStoredTypeFailsTheList) {
  log("fine");
  // Written directly, because `DebugLogType` can't express an unknown type. One such row makes the
  // whole call fail, although "fine" could be read.
  db.insert("debug_logs", {{"debug_log_type", "odd"}});
  EXPECT_EQ(list_all_debug_logs(db, {}, {}, 10).error().kind, DatabaseError::Kind::ColumnDecode);
}

}  // namespace
}  // namespace mysql_queries
