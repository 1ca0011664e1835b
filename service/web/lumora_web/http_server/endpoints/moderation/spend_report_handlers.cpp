// Reports on what users have paid. The events and the top spenders are always up to date. The other reports show the
// totals that spend_rollup_job last computed.
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/user_daily_spends/user_daily_spends.h"
#include "schema/database/mysql_queries/queries/user_spend_events/user_spend_events.h"
#include "schema/database/mysql_queries/queries/user_spend_summaries/user_spend_summaries.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::log_failure;
using enum LogLevel;

namespace {

// A missing namespace means Zentile, but an unknown one is an error rather than a fallback, so
// that a misspelt name cannot return the totals of another namespace.
Result<PaymentsNamespace, CommonWebError> resolve_payments_namespace(const std::optional<std::string>& text) {
  if (!text) return PaymentsNamespace::Zentile;
  if (auto found = find_str<PaymentsNamespace>(*text)) return *found;
  return fail(CommonWebError::bad_input("invalid payments_namespace"));
}

// Parameters shared by the paged reports. Reports with parameters of their own embed this struct
// as Flattened, which keeps offset and payments_namespace at the same level as the others.
struct SpendReportParams {
  std::optional<uint64_t> offset;
  std::optional<std::string> payments_namespace;
};

// Turns the page size and the requested offset into the values for a query. Build it before the
// query, then give maybe_next_offset the number of rows that came back.
struct SpendReportPage {
  int64_t limit, offset;

  // The requested offset is unsigned but the stored one is signed. Without the cap, an offset of
  // 2^63 would turn negative; with it, the offset becomes INT64_MAX.
  SpendReportPage(uint32_t size, const SpendReportParams& params)
      : limit(size), offset(std::min<uint64_t>(params.offset.value_or(0), INT64_MAX)) {}
  // Returns the offset of the next page after each full page, even if nothing follows.
  std::optional<uint64_t> maybe_next_offset(size_t rows) const {
    // With a limit of 200 and an offset of 400, 200 rows give 600 and 199 rows give nothing.
    // cmp_equal compares the unsigned count with the signed limit by value.
    return std::cmp_equal(rows, limit) ? std::optional(offset + rows) : std::nullopt;
  }
};

// ---- Reports on events. Any text is accepted as a namespace, and a missing one means all. ----

enum class TopSpendersWindow : uint8_t { Hours24, Days7, Days14, Days30, Days60, Days90, Days180, Days365 };
// The words stand in the order of the enumerators, and so do the numbers in length_of. A new
// window needs an entry at the same position in both.
constexpr auto words_of(TopSpendersWindow) { return words("24h", "7d", "14d", "30d", "60d", "90d", "180d", "365d"); }

std::chrono::days length_of(TopSpendersWindow window) {
  // The value of the enumerator is the index: Days30 has the value 3, and days[3] is 30.
  constexpr int days[] = {1, 7, 14, 30, 60, 90, 180, 365};
  return std::chrono::days(days[static_cast<size_t>(window)]);
}

struct ModeratorListTopSpendersQueryParams {
  std::optional<TopSpendersWindow> window;
  reflect::Flattened<SpendReportParams> report;
};

struct ModeratorListTopSpendersResponse {
  bool success = true;
  TopSpendersWindow window;
  std::vector<mysql_queries::TopSpenderForWindow> spenders;
  std::optional<uint64_t> maybe_next_offset;
};

// The window slides with the clock: it reaches back from the current moment, so 24h means the last
// 24 hours and not the current day.
Result<ModeratorListTopSpendersResponse, CommonWebError> moderator_list_top_spenders(
    Call& call, Query<ModeratorListTopSpendersQueryParams> query) {
  TRY(require_moderator(call));
  SpendReportPage page(100, query->report);
  // The response carries the window that was used, so a caller who gave none can see that it was
  // 30 days.
  ModeratorListTopSpendersResponse response{.window = query->window.value_or(TopSpendersWindow::Days30)};
  response.spenders = TRY(log_failure(
      Warn, "Failed to list top spenders",
      mysql_queries::list_top_spenders_for_window(call.server.mysql, utc_now() - length_of(response.window),
                                                  query->report.payments_namespace, page.limit, page.offset)));
  response.maybe_next_offset = page.maybe_next_offset(response.spenders.size());
  return response;
}

struct ModeratorListUserSpendEventsResponse {
  bool success = true;
  std::vector<mysql_queries::UserSpendEventListItem> events;
  std::optional<uint64_t> maybe_next_offset;
};

// The namespace goes to the query as it was given, without resolve_payments_namespace, so an
// unknown name causes no bad input error here.
Result<ModeratorListUserSpendEventsResponse, CommonWebError> moderator_list_user_spend_events(
    Call& call, Query<SpendReportParams> query) {
  TRY(require_moderator(call));
  SpendReportPage page(200, *query);
  ModeratorListUserSpendEventsResponse response;
  response.events = TRY(log_failure(Warn, "Failed to list user spend events",
                                    mysql_queries::list_user_spend_events_for_moderation(
                                        call.server.mysql, query->payments_namespace, page.limit, page.offset)));
  response.maybe_next_offset = page.maybe_next_offset(response.events.size());
  return response;
}

// ---- Reports on the totals of one namespace ----

struct ModeratorUserDailySpendsQueryParams {
  // Among these reports, only this one lets the caller choose the page size.
  std::optional<uint32_t> limit;
  reflect::Flattened<SpendReportParams> report;
};

struct ModeratorUserDailySpendsResponse {
  bool success = true;
  UserToken user_token;
  std::vector<mysql_queries::UserDailySpendRow> records;
  std::optional<uint64_t> maybe_next_offset;
};

// The user token from the path goes straight to the query and into the response. No check is made
// here that such an account exists.
Result<ModeratorUserDailySpendsResponse, CommonWebError> moderator_user_daily_spends(
    Call& call, PathToken<UserToken> user, Query<ModeratorUserDailySpendsQueryParams> query) {
  TRY(require_moderator(call));
  // This comes after the moderator check, so only staff are told that a namespace is invalid.
  auto payments_namespace = TRY(resolve_payments_namespace(query->report.payments_namespace));
  // A missing limit gives 200 rows, and a limit of 9000 is cut to 5000. The page keeps the reduced
  // limit, so a full page of 5000 is still recognised as full.
  SpendReportPage page(std::min(query->limit.value_or(200), 5000U), query->report);
  ModeratorUserDailySpendsResponse response{.user_token = user};
  response.records = TRY(log_failure(
      Warn, "Failed to list user daily spends",
      mysql_queries::list_user_daily_spends(call.server.mysql, user, payments_namespace, page.limit, page.offset)));
  response.maybe_next_offset = page.maybe_next_offset(response.records.size());
  return response;
}

// Unlike TopSpendersWindow, these windows are not turned into a start time. The query receives the
// word itself, such as "1y" for ThisYear, so changing a word changes both the public parameter and
// what the query is asked for.
enum class TopUsersWindow : uint8_t { Days7, Days14, Days30, Days60, Days90, ThisYear, Lifetime };
constexpr auto words_of(TopUsersWindow) { return words("7d", "14d", "30d", "60d", "90d", "1y", "lifetime"); }

struct ModeratorTopUsersListQueryParams {
  std::optional<TopUsersWindow> window;
  reflect::Flattened<SpendReportParams> report;
};

struct ModeratorTopUsersListResponse {
  bool success = true;
  TopUsersWindow window;
  std::vector<mysql_queries::TopUserByNetSpend> users;
  std::optional<uint64_t> maybe_next_offset;
};

Result<ModeratorTopUsersListResponse, CommonWebError> moderator_top_users_list(
    Call& call, Query<ModeratorTopUsersListQueryParams> query) {
  TRY(require_moderator(call));
  auto payments_namespace = TRY(resolve_payments_namespace(query->report.payments_namespace));
  SpendReportPage page(200, query->report);
  // Without a window the report covers the whole lifetime, whereas the top spenders default to 30
  // days.
  ModeratorTopUsersListResponse response{.window = query->window.value_or(TopUsersWindow::Lifetime)};
  response.users =
      TRY(log_failure(Warn, "Failed to list top users by net spend",
                      mysql_queries::list_top_users_by_net_spend(call.server.mysql, payments_namespace,
                                                                 to_str(response.window), page.limit, page.offset)));
  response.maybe_next_offset = page.maybe_next_offset(response.users.size());
  return response;
}

struct ModeratorReengagementListResponse {
  bool success = true;
  std::vector<mysql_queries::ReengagementCandidate> candidates;
  std::optional<uint64_t> maybe_next_offset;
};

// Follows the same steps as the top users, but has no window: check the moderator, resolve the
// namespace, read up to 200 rows, then derive the next offset from their number.
Result<ModeratorReengagementListResponse, CommonWebError> moderator_reengagement_list(Call& call,
                                                                                      Query<SpendReportParams> query) {
  TRY(require_moderator(call));
  auto payments_namespace = TRY(resolve_payments_namespace(query->payments_namespace));
  SpendReportPage page(200, *query);
  ModeratorReengagementListResponse response;
  response.candidates = TRY(log_failure(
      Warn, "Failed to list reengagement candidates",
      mysql_queries::list_reengagement_candidates(call.server.mysql, payments_namespace, page.limit, page.offset)));
  response.maybe_next_offset = page.maybe_next_offset(response.candidates.size());
  return response;
}

// The answer is a single record, so there is no offset and SpendReportParams is not used.
struct ModeratorGetUserSpendSummaryQueryParams {
  std::optional<std::string> payments_namespace;
};

struct ModeratorGetUserSpendSummaryResponse {
  bool success = true;
  // Null if there is no summary for the user in this namespace. That is a success and not a 404.
  std::optional<mysql_queries::UserSpendSummaryRecord> maybe_summary;
};

Result<ModeratorGetUserSpendSummaryResponse, CommonWebError> moderator_get_user_spend_summary(
    Call& call, PathToken<UserToken> user, Query<ModeratorGetUserSpendSummaryQueryParams> query) {
  TRY(require_moderator(call));
  auto payments_namespace = TRY(resolve_payments_namespace(query->payments_namespace));
  // log_failure writes the warning, and TRY then ends the request with the error, so a failed
  // query is not mistaken for a missing summary.
  auto summary = TRY(log_failure(Warn, "Failed to get user spend summary",
                                 mysql_queries::get_user_spend_summary(call.server.mysql, payments_namespace, user)));
  return ModeratorGetUserSpendSummaryResponse{.maybe_summary = std::move(summary)};
}

}  // namespace

// The functions below are the entry points visible outside this file. answer has to build the path
// and query parameters before it can call a report, so these are read before the report checks for
// a moderator.
http::Response moderator_list_top_spenders_handler(Call& call) { return answer(call, moderator_list_top_spenders); }
http::Response moderator_list_user_spend_events_handler(Call& call) {
  return answer(call, moderator_list_user_spend_events);
}
http::Response moderator_user_daily_spends_handler(Call& call) { return answer(call, moderator_user_daily_spends); }
http::Response moderator_top_users_list_handler(Call& call) { return answer(call, moderator_top_users_list); }
http::Response moderator_reengagement_list_handler(Call& call) { return answer(call, moderator_reengagement_list); }
http::Response moderator_get_user_spend_summary_handler(Call& call) {
  return answer(call, moderator_get_user_spend_summary);
}
