// query_reads: compares the number of rows that queries read from large tables with the number that they return. It
// covers the queries that users wait for and those that workers repeat. If a query reads many more, it lacks an index
// or the database server didn't use it, and the program fails.
#include <iterator>

#include "lib/time/time.h"
#include "schema/database/mysql_queries/queries/api_keys/api_keys.h"
#include "schema/database/mysql_queries/queries/characters/characters.h"
#include "schema/database/mysql_queries/queries/comments/comments.h"
#include "schema/database/mysql_queries/queries/debug_logs/debug_logs.h"
#include "schema/database/mysql_queries/queries/folders/folder_media_files.h"
#include "schema/database/mysql_queries/queries/folders/folders.h"
#include "schema/database/mysql_queries/queries/generic_inference/find_jobs.h"
#include "schema/database/mysql_queries/queries/generic_inference/first_party_jobs.h"
#include "schema/database/mysql_queries/queries/generic_inference/job_status.h"
#include "schema/database/mysql_queries/queries/generic_inference/mark_jobs.h"
#include "schema/database/mysql_queries/queries/generic_inference/pending_provider_jobs.h"
#include "schema/database/mysql_queries/queries/mail_dispatch_jobs/dispatching.h"
#include "schema/database/mysql_queries/queries/mcp_sessions/mcp_sessions.h"
#include "schema/database/mysql_queries/queries/media_files/film_lengths.h"
#include "schema/database/mysql_queries/queries/media_files/get_media_files.h"
#include "schema/database/mysql_queries/queries/media_files/list_media_files.h"
#include "schema/database/mysql_queries/queries/media_files/thumbnails.h"
#include "schema/database/mysql_queries/queries/model_weight_usage_counts/model_weight_usage_counts.h"
#include "schema/database/mysql_queries/queries/model_weights/model_weights.h"
#include "schema/database/mysql_queries/queries/prompt_context_items/prompt_context_items.h"
#include "schema/database/mysql_queries/queries/public_event_feed/public_event_feed.h"
#include "schema/database/mysql_queries/queries/staff_audit_logs/staff_audit_logs.h"
#include "schema/database/mysql_queries/queries/tags/list_media_files_by_tag.h"
#include "schema/database/mysql_queries/queries/tags/tags.h"
#include "schema/database/mysql_queries/queries/user_daily_spends/user_daily_spends.h"
#include "schema/database/mysql_queries/queries/user_impersonation_requests/user_impersonation_requests.h"
#include "schema/database/mysql_queries/queries/user_referrals/user_referrals.h"
#include "schema/database/mysql_queries/queries/user_spend_events/user_spend_events.h"
#include "schema/database/mysql_queries/queries/users/user/users.h"
#include "schema/database/mysql_queries/queries/users/user_bookmarks/user_bookmarks.h"
#include "schema/database/mysql_queries/queries/users/user_email_changes/user_email_changes.h"
#include "schema/database/mysql_queries/queries/users/user_sessions/user_sessions.h"
#include "schema/database/mysql_queries/queries/users/user_subscriptions/user_subscriptions.h"
#include "schema/database/mysql_queries/queries/wallet_ledger_entries/wallet_ledger_entries.h"
#include "schema/database/mysql_queries/queries/wallets/wallets.h"
#include "tests/bench/measure.h"
#include "tests/testing/test_database.h"

using namespace mysql_queries;
using Clock = std::chrono::steady_clock;
using std::chrono::days;

// Uses a steady clock, so a change of the system's time during a long insertion can't distort the
// result.
static double seconds_since(Clock::time_point start) {
  return std::chrono::duration<double>(Clock::now() - start).count();
}

// ---- rows ----

// Every tenth row belongs to the busiest user, "user_1". "user_2" was equally busy once, but stopped long ago.
static std::string user_of(std::string_view is_long_ago) {
  // The last branch gives numbers from 3 to 99999, so it can't add rows to user_1 or user_2. Row
  // 13, for example, gets 13 * 7919 % 99997 = 2950 and thus user_2953. The argument is an SQL
  // condition on seq. Where it is false, the rows that user_2 would have had go to these other
  // users.
  return fmt::format(
      "CASE WHEN seq % 10 = 0 THEN 'user_1' WHEN seq % 10 = 1 AND {} THEN 'user_2'"
      " ELSE CONCAT('user_', 3 + seq * 7919 % 99997) END",
      is_long_ago);
}

// The queries read all files of these lists, because they order them by the files' ids, which the lists don't contain.
static constexpr uint64_t featured_files = 2'000, files_in_folder = 1'000, files_tagged_long_ago = 5'000;
// The queries first count up to this many links, to find out whether a list is too long for that.
static constexpr uint64_t most_links_counted = 20'000;
// The thumbnail worker searches these files for the lowest id.
static constexpr uint64_t files_of_four_hours = 240, files_of_three_days = 4'320;
// The bookmarks of a page are also counted, and four tables must be checked for whether the bookmarked item is private.
static constexpr uint64_t looks_at_marked_things = 100;

// The queries below name tokens, such as m_1234 or folder_10, that follow from the formulas here.
// Whoever changes a formula or a number of rows must check which rows those queries then find, and
// the constants above, which are derived from the same numbers.
static void fill(const TestDatabase& db, bool shows_tables) {
  auto table = [&](std::string_view name, uint64_t rows,
                   std::vector<std::pair<std::string_view, std::string>> columns) {
    auto start = Clock::now();
    db.insert_many(name, rows, std::move(columns));
    if (shows_tables) fmt::print(stderr, "{:<28}{:>10} rows{:>8.1f} s\n", name, rows, seconds_since(start));
  };
  // The first spreads rows evenly over the 100,000 users, so a table of 300,000 rows has three for
  // each. The second marks one row in 50 as deleted: 7, 57, 107 and so on. Their numbers end in 7,
  // so no file of user_1 or user_2 is among them.
  const std::string any_user = "CONCAT('user_', 1 + seq % 100000)", rarely_deleted = "IF(seq % 50 = 7, NOW(), NULL)";
  table("users", 100'000, {{"token", "CONCAT('user_', seq)"}, {"user_role_slug", "'user'"}});
  table("user_sessions", 300'000,
        {{"token", "CONCAT('session_', seq)"}, {"user_token", any_user}, {"expires_at", "NOW() + INTERVAL 1 DAY"}});
  // The column holds the hash, but the query is given the plain "key 1234". It finds row 1234 only
  // if it hashes its argument in the same way. The MCP sessions below work alike.
  table("api_keys", 100'000, {{"api_key", "SHA2(CONCAT('key ', seq), 256)"}, {"owner_user_token", any_user}});
  table("mcp_sessions", 100'000,
        {{"private_session_token", "SHA2(CONCAT('session ', seq), 256)"},
         {"user_token", any_user},
         {"expires_at", "NOW() + INTERVAL 1 DAY"}});
  // Files are a minute apart and the last one is from now, so four hours hold 240 of them and
  // three days 4,320. Rows divisible by 1,000 are projects, and as their numbers end in 0, all
  // 1,000 belong to user_1 and none to user_2. Videos are the rows with seq % 3 = 1. They lack a
  // thumbnail version before row 100,000 and after row 999,990, so the few new ones stand against
  // tens of thousands of old ones, which the thumbnail worker's query shouldn't read. The last
  // 100,000 files share one batch, while earlier batches have about four.
  table("media_files", 1'000'000,
        {{"token", "CONCAT('m_', seq)"},
         {"media_class", "IF(seq % 1000 = 0, 'project', ELT(1 + seq % 3, 'image', 'video', 'mesh'))"},
         {"media_type", "ELT(1 + seq % 3, 'png', 'mp4', 'glb')"},
         {"maybe_project_type", "IF(seq % 1000 = 0, 'scene_3d', NULL)"},
         {"maybe_engine_category", "IF(seq % 1000 = 3, 'skybox', NULL)"},
         {"is_user_upload", "seq % 4 = 0"},
         {"is_intermediate_system_file", "seq % 30 = 9"},
         {"origin_category", "'inference'"},
         {"origin_product_category", "'image_gen'"},
         {"maybe_batch_token", "IF(seq > 900000, 'batch_g_large', CONCAT('batch_g_', seq DIV 4))"},
         {"maybe_source_job_token", "CONCAT('jinf_', seq DIV 4)"},
         {"maybe_prompt_token", "CONCAT('prompt_', seq DIV 4)"},
         {"maybe_scene_source_media_file_token", "IF(seq % 1000 = 0, CONCAT('m_', seq - 1), NULL)"},
         {"maybe_cover_image_media_file_token", "CONCAT('m_', seq - 1)"},
         {"maybe_thumbnail_version", "IF(seq % 3 = 1 AND seq BETWEEN 100000 AND 999990, 2, NULL)"},
         {"maybe_creator_user_token", user_of("seq < 500000")},
         {"creator_set_visibility", "IF(seq % 7 = 0, 'private', 'public')"},
         {"user_deleted_at", rarely_deleted},
         {"created_at", "NOW() - INTERVAL 1000000 - seq MINUTE"}});
  table("prompts", 250'000, {{"token", "CONCAT('prompt_', seq)"}});
  table("entity_stats", 100'000, {{"entity_type", "'media_file'"}, {"entity_token", "CONCAT('m_', seq * 10)"}});
  // Takes files m_499, m_998 and so on up to m_998000, so the featured files are spread over
  // nearly the whole table instead of lying together at one end.
  table("featured_items", featured_files,
        {{"entity_type", "'media_file'"}, {"entity_token", "CONCAT('m_', seq * 499)"}});
  // Jobs are 30 seconds apart. The last 10,000 are pending, and one in 20 of these is a
  // zentile_minimax_h3_turbo job, which leaves 500 to claim, and another 500 belong to grok_api.
  // Rows that end in 5 have no user and share the visitor avt_1, who so gets 200,000 jobs. The
  // numbers in the queries fit this: job 1230 is one of user_1's, and job 1235 went to fal,
  // whereas jobs 1224 and 1227 didn't.
  table("generic_inference_jobs", 2'000'000,
        {{"token", "CONCAT('jinf_', seq)"},
         {"uuid_idempotency_token", "CONCAT('uuid_', seq)"},
         {"job_type", "IF(seq % 20 = 4, 'zentile_minimax_h3_turbo', 'fal_queue')"},
         {"maybe_external_third_party", "CASE seq % 20 WHEN 4 THEN NULL WHEN 7 THEN 'grok_api' ELSE 'fal' END"},
         {"maybe_external_third_party_id", "IF(seq % 20 = 4, NULL, CONCAT('request_', seq))"},
         {"inference_category", "'image_generation'"},
         {"creator_set_visibility", "'public'"},
         {"maybe_creator_user_token", fmt::format("IF(seq % 10 = 5, NULL, {})", user_of("seq < 1000000"))},
         {"maybe_creator_anonymous_visitor_token", "CONCAT('avt_', IF(seq % 10 = 5, 1, seq % 100000))"},
         {"status", "IF(seq > 1990000, 'pending', IF(seq % 9, 'complete_success', 'complete_failure'))"},
         {"on_success_result_entity_type", "'media_file'"},
         {"on_success_result_entity_token", "CONCAT('m_', seq DIV 2)"},
         {"created_at", "NOW() - INTERVAL (2000000 - seq) * 30 SECOND"}});
  // Only the last ten of 200,000 emails are pending, as many as the query for waiting emails asks
  // for. Reading through the finished ones to find them would exceed the limit by far.
  table("mail_dispatch_jobs", 200'000,
        {{"status", "IF(seq > 199990, 'pending', 'complete_success')"}, {"email_category", "'password_reset'"}});
  // wallet_1 gets the rows divisible by 1,000 and ten others, 1,010 in all, and wallet_77 gets
  // ten. Row 1,000 refers to jinf_2000, so the query for that payment has exactly one entry to
  // find among the 1,010.
  table("wallet_ledger_entries", 1'000'000,
        {{"wallet_token", "CONCAT('wallet_', IF(seq % 1000 = 0, 1, seq % 100000))"},
         {"entry_type", "'deduct_banked'"},
         {"maybe_entity_ref", "CONCAT('jinf_', seq * 2)"}});
  table("wallets", 100'000, {{"owner_user_token", any_user}, {"wallet_namespace", "'zentile'"}});
  // One plan in four is yearly. Its period began 40 days ago, which is more than a month, and ends
  // tomorrow, so it is still running.
  table("user_subscriptions", 100'000,
        {{"user_token", any_user},
         {"subscription_namespace", "'zentile'"},
         {"maybe_stripe_customer_id", "CONCAT('cus_', seq)"},
         {"maybe_stripe_product_id", "'prod_1'"},
         {"maybe_stripe_subscription_id", "CONCAT('sub_', seq)"},
         {"maybe_stripe_recurring_interval", "IF(seq % 4 = 0, 'year', 'month')"},
         {"maybe_stripe_subscription_status", "'active'"},
         {"maybe_stripe_invoice_is_paid", "1"},
         {"current_billing_period_start_at", "NOW() - INTERVAL 40 DAY"},
         {"current_billing_period_end_at", "NOW() + INTERVAL 1 DAY"},
         {"subscription_expires_at", "NOW() + INTERVAL 1 DAY"}});
  // Here the first row is the most recent, so the order by id is the reverse of the order by time.
  // The payments are a minute apart, which makes 1,440 a day over about 208 days. All are in one
  // namespace, so a query for the distinct namespaces gives one row and may not read all 300,000.
  table("user_spend_events", 300'000,
        {{"payments_namespace", "'zentile'"},
         {"maybe_user_token", any_user},
         {"event_type", "'credit_pack_purchase'"},
         {"amount_usd_cents", "1000"},
         {"is_production", "seq % 101 > 0"},
         {"payment_occurred_at", "NOW() - INTERVAL seq MINUTE"}});
  // The database server skips through an index only if it knows how few distinct values that has. In production, it
  // collects these statistics by itself.
  must(Transactor(db).execute("ANALYZE TABLE user_spend_events"));
  // Gives a prompt two files: prompt_1234 has m_2468 and m_2469.
  table("prompt_context_items", 500'000,
        {{"prompt_token", "CONCAT('prompt_', seq DIV 2)"},
         {"media_token", "CONCAT('m_', seq)"},
         {"context_semantic_type", "'imgref'"}});
  // Only 100 of the 100,000 weights are of the type comfy_ui. Without an index on the type, a
  // search for 25 of them would read about 25,000 rows.
  table("model_weights", 100'000,
        {{"token", "CONCAT('weight_', seq)"},
         {"weights_type", "IF(seq % 1000 = 0, 'comfy_ui', 'tt2')"},
         {"weights_category", "'text_to_speech'"},
         {"creator_user_token", user_of("seq < 50000")},
         {"creator_set_visibility", "'public'"}});
  // Dividing by ten gives the model and the remainder gives the day, so no pair of model and day
  // occurs twice. A model's total needs its ten rows, which stays below the 15 reads that report()
  // allows for a returned row.
  table("model_weight_usage_counts", 1'000'000,
        {{"token", "CONCAT('weight_', seq DIV 10)"}, {"on_date", "CURDATE() - INTERVAL seq % 10 DAY"}});
  // An event has three logs: dbg_1234 has rows 3702 to 3704. There are 30 errors, just enough to
  // fill a page of 25, and they are 10,000 rows apart, so the page can't be found cheaply by
  // reading the newest logs.
  table("debug_logs", 300'000,
        {{"event_token", "CONCAT('dbg_', seq DIV 3)"},
         {"debug_log_type", "'http_request'"},
         {"maybe_log_level", "IF(seq % 10000 = 0, 'error', 'info')"},
         {"maybe_creator_user_token", user_of("seq < 100000")}});
  table("staff_audit_logs", 100'000,
        {{"maybe_entity_type", "'user'"}, {"maybe_entity_token", any_user}, {"staff_user_token", "'user_1'"}});
  table("user_referrals", 100'000, {{"invited_user_token", any_user}, {"referrer_user_token", user_of("seq < 50000")}});
  table("user_impersonation_requests", 100'000,
        {{"impersonated_user_token", any_user}, {"impersonator_user_token", "'user_1'"}});
  table("user_email_changes", 100'000, {{"user_token", user_of("seq < 50000")}});
  // Every twentieth folder lies in folder_10, which makes 5,000 subfolders. Their numbers end in
  // 0, so they belong to user_1, as folder_10 itself does. The query for subfolders asks on behalf
  // of that user.
  table("folders", 100'000,
        {{"token", "CONCAT('folder_', seq)"},
         {"owner_user_token", user_of("seq < 50000")},
         {"maybe_parent_folder_token", "IF(seq % 20 = 0, 'folder_10', NULL)"}});
  // The first 1,000 links go to folder_10 and the next 30,000 to folder_11. The rest are spread
  // out and add two more to each of them, such as rows 100010 and 200010 to folder_10. As the
  // files are the multiples of 3 up to 900,000, the newest files are in no folder.
  table("folder_media_files", 300'000,
        {{"folder_token",
          fmt::format("CONCAT('folder_', CASE WHEN seq <= {} THEN 10 WHEN seq <= {} THEN 11 ELSE seq % 100000 END)",
                      files_in_folder, files_in_folder + 30'000)},
         {"media_file_token", "CONCAT('m_', seq * 3)"}});
  table("tags", 100'000, {{"token", "CONCAT('tag_', seq)"}, {"creator_user_token", user_of("seq < 50000")}});
  // These are the files m_11 to m_50001, whose numbers end in 1, so they are old files of user_2.
  // Their 5,000 links are fewer than most_links_counted, which lets the queries for the idle user
  // count them all.
  table("media_file_tags", files_tagged_long_ago,
        {{"media_file_token", "CONCAT('m_', seq * 10 + 1)"}, {"tag_token", "'tag_11'"}, {"user_token", "'user_2'"}});
  // Tags every second file of user_1, up to the newest. These 50,000 links exceed
  // most_links_counted, so the queries for the busiest user meet the other case, a list too long
  // to be counted.
  table("media_file_tags", 50'000,
        {{"media_file_token", "CONCAT('m_', seq * 20)"}, {"tag_token", "'tag_10'"}, {"user_token", "'user_1'"}});
  table("characters", 100'000,
        {{"character_type", "'vezero_seedance'"},
         {"maybe_creator_user_token", user_of("seq < 50000")},
         {"is_active", "seq % 3 > 0"}});
  // Odd rows all comment on m_1, which gets 50,000 comments. The others have a file of their own.
  table("comments", 100'000,
        {{"user_token", any_user},
         {"entity_type", "'media_file'"},
         {"entity_token", "CONCAT('m_', IF(seq % 2, 1, seq))"}});
  table("firehose_entries", 300'000, {{"maybe_target_user_token", any_user}});
  // Multiples of 3 again, so the query for the bookmarks of m_3 finds row 1 alone, while user_77
  // has the three rows 76, 100076 and 200076.
  table("user_bookmarks", 300'000,
        {{"user_token", any_user}, {"entity_type", "'media_file'"}, {"entity_token", "CONCAT('m_', seq * 3)"}});
}

// ---- queries ----

template <class T>
static size_t count(const std::vector<T>& rows) {
  // The overloads of count() let the constructor of Query treat all results alike. A query with
  // another type of result needs an overload or, as the one for bookmarks does, must return a
  // number itself.
  return rows.size();
}
template <class T>
static size_t count(const std::optional<T>& row) {
  // Converts to 1 or 0, so a search that finds nothing counts as no rows.
  return row.has_value();
}
template <class T>
static size_t count(const NewestFirstPage<T>& page) {
  return page.rows.size();
}
// For queries that return a count or change rows. The number itself stands for the rows, so a
// count of 100,000 may read 15 times as many.
static size_t count(uint64_t number) { return number; }

struct Query {
  const char* name;
  std::function<size_t(const mysql::Pool&)> run;  // returns the number of rows
  size_t looks_through;                           // additional rows that must be read, whatever the index

  // Wraps a callable that may return any result with a fitting count(), so that queries of
  // different types fit in one array. The inner lambda copies the parameter `run`, which hides the
  // member of that name. must() unwraps the result before the rows are counted.
  template <class Run>
  Query(const char* name, Run run, size_t looks_through = 0)
      : name(name), run([run](auto& db) { return count(must(run(db))); }), looks_through(looks_through) {}
};

static Result<std::optional<PendingFirstPartyMinimaxH3Job>, DatabaseError> claim_first_party_job(
    const mysql::Pool& db) {
  // Selecting and marking share a transaction, so the row selected for update stays locked until
  // it is marked. No commit follows, since the claim isn't meant to last: report() runs the query
  // twice, and both runs should find the same situation.
  auto transaction = TRY(db.begin());
  auto job = TRY(select_pending_first_party_minimax_h3_job_for_update(transaction, FirstPartyMinimaxH3Model::Turbo));
  if (job) TRY(mark_first_party_minimax_h3_job_started(transaction, job->job_token, "worker", std::nullopt));
  return job;
}
// Finds the four previews of a folder of 30,000 files, which were added before nearly all other links.
static Result<uint64_t, DatabaseError> renew_previews(const mysql::Pool& db) {
  // File m_30000 is in link 10,000, which belongs to folder_11. The call gives no number of rows,
  // so the 4 previews are returned as a constant. That allows 15 * (4 + 1) = 75 reads, so looking
  // through the folder's 30,000 links would fail.
  auto transaction = TRY(db.begin());
  TRY(renew_folder_previews(transaction, MediaFileToken("m_30000")));
  return 4;
}
static Result<uint64_t, DatabaseError> queue_length(const mysql::Pool& db) {
  // Up to 10,000 jobs are pending. Since the result is their number and not 1, an index that leads
  // to just these jobs passes, although it reads each of them.
  return TRY(get_pending_inference_job_count(db)).pending_job_count;
}

// They stand for three cases. A scan from the newest row soon meets rows of user_1 but must pass
// about half of a table before it meets any of user_2, so only an index that starts with the user
// suits both. user_77 has just a few rows in most tables.
static const UserToken busiest("user_1"), idle("user_2"), ordinary("user_77");
static const MediaFileFilters any_file{.viewer_scope = ViewerScope::Privileged};
static const MediaFileFilters skyboxes{.engine_categories = {MediaFileEngineCategory::Skybox}};
// The cursor lies near the oldest of a million files. A query that started at the newest and
// skipped rows until it reached the cursor would read nearly the whole table.
static const KeysetPage newest{.limit = 25}, old_page{.limit = 25, .maybe_cursor_id = 1000};

// The optional last value of an entry is its allowance for reads that the number of returned rows
// doesn't explain. For the featured files it is 4 * 2,000 = 8,000. Set it only where the query
// can't do without these reads, because a generous value would hide a missing index.
static const Query queries[] = {
    {"web session", [](auto& db) { return get_user_session_by_token(db, "session_1234"); }},
    {"API caller's web session",
     [](auto& db) { return get_api_or_web_session_user_by_session_token(db, "session_1234"); }},
    {"API key", [](auto& db) { return get_api_or_web_session_user_by_api_key(db, "key 1234"); }},
    {"MCP session",
     [](auto& db) { return get_api_or_web_session_user_by_mcp_private_session_token(db, "session 1234"); }},
    {"owner of a program's credential", [](auto& db) { return get_session_user(db, ordinary); }},

    {"primary wallet",
     [](auto& db) { return find_primary_wallet_token_for_owner(db, ordinary, PaymentsNamespace::Zentile); }},
    {"credits or payments", [](auto& db) { return has_credits_or_payments(db, ordinary); }},
    {"subscription",
     [](auto& db) { return find_subscription_for_owner_user(db, ordinary, PaymentsNamespace::Zentile); }},

    {"job status", [](auto& db) { return get_inference_job_status(db, InferenceJobToken("jinf_1234")); }},
    {"status of three jobs",
     [](auto& db) {
       // These are jobs from the start, the end and the middle of the table, one of them pending.
       // A query that read the range between them instead of looking up each would read nearly two
       // million rows.
       return batch_get_inference_job_status(
           db, {InferenceJobToken("jinf_5"), InferenceJobToken("jinf_1999999"), InferenceJobToken("jinf_600000")});
     }},
    {"session jobs, busiest user", [](auto& db) { return list_session_jobs(db, busiest, {}); }},
    {"session jobs, idle user", [](auto& db) { return list_session_jobs(db, idle, {}); }},
    {"session jobs, visitor",
     [](auto& db) { return list_session_jobs(db, AnonymousVisitorTrackingToken("avt_1"), {}); }},
    {"job by fal's id", [](auto& db) { return get_inference_job_by_fal_id(db, "request_1235"); }},
    {"job of a repeated order", [](auto& db) { return find_user_job_by_idempotency_token(db, busiest, "uuid_1230"); }},
    {"job claim", claim_first_party_job},
    {"queue length", queue_length},
    {"a user's jobs, for staff", [](auto& db) { return list_user_jobs_for_moderation(db, ordinary); }},

    {"media file", [](auto& db) { return get_media_file(db, MediaFileToken("m_1234"), false); }},
    {"creators of private files",
     [](auto& db) {
       // m_7 is private and deleted, m_700000 is only private, and m_6000 is neither, since 6000 %
       // 7 = 1 and 6000 % 50 = 0. The result thus has fewer rows than were asked for.
       return find_private_or_deleted_files(
           db, {MediaFileToken("m_7"), MediaFileToken("m_6000"), MediaFileToken("m_700000")});
     }},
    {"lengths of films", [](auto& db) { return batch_get_film_lengths(db, {MediaFileToken("m_1234")}); }},
    {"private ones of three files",
     [](auto& db) {
       // Here m_8 is the file that is neither private nor deleted, between two private ones.
       return filter_private_or_deleted_media_files(
           db, {MediaFileToken("m_7"), MediaFileToken("m_8"), MediaFileToken("m_700000")}, false);
     }},
    {"everybody's files", [](auto& db) { return list_media_files(db, any_file, newest); }},
    {"everybody's files, old page", [](auto& db) { return list_media_files(db, {}, old_page); }},
    {"everybody's skyboxes", [](auto& db) { return list_media_files(db, skyboxes, newest); }},
    {"featured files", [](auto& db) { return list_featured_media_files(db, {}, newest); }, 4 * featured_files},
    {"featured files, old page", [](auto& db) { return list_featured_media_files(db, {}, old_page); },
     4 * featured_files},
    {"library, busiest user", [](auto& db) { return list_media_files_for_user(db, "any 1", any_file, {.limit = 25}); }},
    {"library, idle user", [](auto& db) { return list_media_files_for_user(db, "any 2", any_file, {.limit = 25}); }},
    {"library, seen by others", [](auto& db) { return list_media_files_for_user(db, "any 1", {}, {.limit = 25}); }},
    {"library, count", [](auto& db) { return count_media_files_for_user(db, "any 1", any_file); }},
    {"library, count, idle user", [](auto& db) { return count_media_files_for_user(db, "any 2", any_file); }},
    {"own images, busiest user",
     [](auto& db) { return list_session_media_files_by_class(db, busiest, MediaFileClass::Image, newest); }},
    {"own images, idle user",
     [](auto& db) { return list_session_media_files_by_class(db, idle, MediaFileClass::Image, newest); }},
    {"own projects, busiest user",
     [](auto& db) { return list_session_project_media_files(db, busiest, std::nullopt, newest); }},
    {"own projects, old page",
     [](auto& db) {
       // All projects are of this type, so the filter removes none. About 100 projects lie before
       // the cursor, which is enough for a full page of 25.
       return list_session_project_media_files(db, busiest, MediaFileProjectType::Scene3d,
                                               {.limit = 25, .maybe_cursor_id = 100'000});
     }},
    {"own projects, idle user",
     [](auto& db) { return list_session_project_media_files(db, idle, std::nullopt, newest); }},
    {"batch",
     [](auto& db) {
       // This batch consists of files m_4936 to m_4939. None of them is private, deleted or an
       // intermediate file.
       return list_batch_generated_redux_media_files(db, BatchGenerationToken("batch_g_1234"), {}, false);
     }},
    {"creator of a large batch",
     [](auto& db) { return find_creator_of_batch(db, BatchGenerationToken("batch_g_large")); }},
    {"files of a job",
     [](auto& db) { return list_media_files_by_source_job(db, InferenceJobToken("jinf_10"), busiest, 100); }},
    {"folder's files", [](auto& db) { return list_folder_media_files(db, FolderToken("folder_10"), std::nullopt, 25); },
     4 * files_in_folder},
    {"previews of a large folder", renew_previews},
    {"files without folder",
     [](auto& db) { return list_media_files_without_folder(db, busiest, std::nullopt, std::nullopt, 25); }},
    {"projects without folder",
     [](auto& db) { return list_media_files_without_folder(db, busiest, MediaFileClass::Project, std::nullopt, 25); }},
    {"files without folder, idle user",
     [](auto& db) { return list_media_files_without_folder(db, idle, std::nullopt, std::nullopt, 25); }},
    {"files with a tag",
     [](auto& db) { return list_media_files_with_tag_for_user(db, TagToken("tag_10"), busiest, std::nullopt, 25); },
     most_links_counted},
    {"files with a tag, idle user",
     [](auto& db) { return list_media_files_with_tag_for_user(db, TagToken("tag_11"), idle, std::nullopt, 25); },
     6 * files_tagged_long_ago},
    {"tagged files", [](auto& db) { return list_tagged_media_files_for_user(db, busiest, std::nullopt, 25); },
     most_links_counted},
    {"tagged files, idle user", [](auto& db) { return list_tagged_media_files_for_user(db, idle, std::nullopt, 25); },
     6 * files_tagged_long_ago},
    {"untagged files", [](auto& db) { return list_untagged_media_files_for_user(db, busiest, std::nullopt, 25); }},
    {"untagged files, idle user",
     [](auto& db) { return list_untagged_media_files_for_user(db, idle, std::nullopt, 25); }},
    {"folders", [](auto& db) { return list_folders_for_user(db, busiest, std::nullopt, 25); }},
    {"folders, idle user", [](auto& db) { return list_folders_for_user(db, idle, std::nullopt, 25); }},
    {"subfolders", [](auto& db) { return list_subfolders(db, FolderToken("folder_10"), busiest, std::nullopt, 25); }},
    {"tags", [](auto& db) { return list_tags_for_user(db, busiest, std::nullopt, 25); }},
    {"tags, idle user", [](auto& db) { return list_tags_for_user(db, idle, std::nullopt, 25); }},
    {"prompt's files", [](auto& db) { return list_prompt_context_items(db, PromptToken("prompt_1234")); }},
    {"model weights", [](auto& db) { return list_available_weights(db, {}, newest); }},
    {"model weights of a type",
     [](auto& db) { return list_available_weights(db, {.maybe_weights_type = WeightsType::ComfyUi}, newest); }},
    {"bookmarks",
     [](auto& db) -> Result<uint64_t, DatabaseError> {
       // The rows are inside a larger result, for which there is no count(), so their number is
       // taken here. The return type must be written out because the lambda returns both a plain
       // number and, through TRY, an error.
       return TRY(list_user_bookmarks_by_maybe_entity_type(db, {.maybe_username = "any 77"})).bookmarks.size();
     },
     looks_at_marked_things},
    {"bookmarks of a file",
     [](auto& db) { return list_user_bookmarks_for_entity(db, {UserBookmarkEntityType::MediaFile, "m_3"}); }},
    {"characters", [](auto& db) { return list_active_characters_for_user(db, busiest, std::nullopt); }},
    {"characters, idle user", [](auto& db) { return list_active_characters_for_user(db, idle, std::nullopt); }},
    {"comments", [](auto& db) { return list_comments_for_entity(db, {CommentEntityType::MediaFile, "m_1"}); }},
    {"event feed", [](auto& db) { return list_public_event_feed_items(db); }},

    {"wallet's entries", [](auto& db) { return list_wallet_ledger_entries_by_wallet(db, WalletToken("wallet_77")); }},
    {"a payment in a wallet's ledger",
     [](auto& db) { return wallet_ledger_names(db, WalletToken("wallet_1"), "jinf_2000"); }},
    {"months of yearly plans", [](auto& db) { return list_due_months_of_yearly_plans(db); }},
    {"payments", [](auto& db) { return list_user_spend_events_for_moderation(db, std::nullopt, 25, 0); }},
    {"debug logs", [](auto& db) { return list_all_debug_logs(db, std::nullopt, {}, 25); }},
    {"debug logs, one level",
     [](auto& db) { return list_all_debug_logs(db, std::nullopt, {DebugLogLevel::Error}, 25); }},
    {"debug logs, two levels",
     [](auto& db) { return list_all_debug_logs(db, std::nullopt, {DebugLogLevel::Error, DebugLogLevel::Info}, 25); }},
    {"debug logs of a user", [](auto& db) { return list_debug_logs_for_user(db, busiest, std::nullopt, 25); }},
    {"debug logs of an idle user", [](auto& db) { return list_debug_logs_for_user(db, idle, std::nullopt, 25); }},
    {"debug logs of an event",
     [](auto& db) { return list_debug_logs_for_token(db, DebugLogEventToken("dbg_1234"), 25); }},
    {"staff audit logs", [](auto& db) { return list_staff_audit_logs(db, std::nullopt, 25); }},
    {"referrals", [](auto& db) { return list_global_user_referrals(db, std::nullopt, 25); }},
    {"referrals by a user", [](auto& db) { return list_user_referrals_for_user(db, "any 1", std::nullopt, 25); }},
    {"referrals by an idle user", [](auto& db) { return list_user_referrals_for_user(db, "any 2", std::nullopt, 25); }},
    {"impersonations", [](auto& db) { return list_user_impersonation_requests(db, std::nullopt, 25); }},
    {"impersonations of a user",
     [](auto& db) { return list_user_impersonation_requests_for_user(db, ordinary, std::nullopt, 25); }},
    {"users by sign-up date", [](auto& db) { return list_users_by_signup_date_for_moderation(db, std::nullopt, 25); }},
    {"e-mail changes", [](auto& db) { return list_user_email_changes_for_user(db, "user_1", std::nullopt, 25); }},
    {"e-mail changes, idle user",
     [](auto& db) { return list_user_email_changes_for_user(db, "user_2", std::nullopt, 25); }},

    {"waiting emails", [](auto& db) { return list_available_mail_dispatch_jobs(db, true, false, 10); }},
    {"expired emails", [](auto& db) { return fail_expired_password_resets(db); }},
    {"a provider's pending jobs",
     [](auto& db) { return list_pending_provider_jobs(db, InferenceJobExternalThirdParty::GrokApi); }},
    {"videos without previews",
     [](auto& db) { return list_video_media_files_without_thumbnails_for_job(db, 4, std::nullopt, 100); },
     files_of_four_hours},
    {"the same in quiet hours",
     [](auto& db) { return list_video_media_files_without_thumbnails_for_job(db, -1, std::nullopt, 100); },
     files_of_three_days},
    {"a day's spending",
     [](auto& db) { return aggregate_daily_spends_for_date(db, floor<days>(utc_now()) - days(1)); }},
    {"uses of all models", [](auto& db) { return list_model_weight_usage_totals(db); }},
    {"namespaces with spending", [](auto& db) { return list_payments_namespaces_with_spend_activity(db); }},
    {"users with spending",
     [](auto& db) { return list_user_tokens_with_spend_activity(db, PaymentsNamespace::Zentile, ordinary, 500); }},
    {"a user's spending",
     [](auto& db) { return list_user_spend_events_for_user(db, ordinary, PaymentsNamespace::Zentile); }},
    {"a user's last subscription",
     [](auto& db) { return get_active_subscription_status_for_user(db, ordinary, PaymentsNamespace::Zentile); }},
};

// Returns the number of rows read on the pool's only connection.
static uint64_t rows_read(const mysql::Pool& db) {
  struct Variable {
    std::string Value;  // the column's name
  };
  uint64_t rows = 0;
  // The server keeps a counter for each way to read a row, such as by key, as the next one in an
  // index or as the next one in a table scan. Their sum therefore covers good and bad plans alike.
  // The counters belong to the session and so include all statements since the last FLUSH STATUS
  // on this connection.
  for (const auto& counter : must(Transactor(db).fetch_all<Variable>("SHOW SESSION STATUS LIKE 'Handler_read%'")))
    rows += std::stoull(counter.Value);
  return rows;
}

static bool report(const Query& query, const mysql::Pool& db, bool shows_all) {
  size_t rows = query.run(db);  // prepares the statement and loads its pages into memory
  // Sets the session's counters to zero. Otherwise the reads of the first run, and of the queries
  // before it, would be added to those of the second.
  must(Transactor(db).execute("FLUSH STATUS"));
  auto start = Clock::now();
  query.run(db);
  // Taken before the counters are fetched, so the time contains the query alone.
  double duration = seconds_since(start);
  // With 25 rows returned, up to 15 * 26 = 390 reads are accepted, and with none, 15. The added 1
  // leaves room for a search that finds nothing. The featured files may take 390 + 8,000.
  uint64_t read = rows_read(db);
  // A dozen other rows may be joined to each row, and a few deleted or hidden rows may be next to it.
  bool is_good = read <= 15 * (rows + 1) + query.looks_through;
  // A query that reads too much is printed even if the others aren't, so a failed run names its
  // causes.
  if (shows_all || !is_good)
    fmt::print(stderr, "{:<30}{:>8}{:>10}{:>10.2f} ms{}\n", query.name, rows, read, duration * 1000,
               is_good ? "" : "  reads too much");
  return is_good;
}

int main(int argc, char**) {
  // Any argument turns on the full tables, whatever its text.
  bool shows_all = argc > 1;
  TestDatabase database;
  fill(database, shows_all);
  // One connection is a requirement and not a matter of speed: the query, FLUSH STATUS and SHOW
  // SESSION STATUS must run in the same session, or the counters would be those of another. As it
  // is declared after the database, the pool is destroyed first.
  mysql::Pool db({.url = database.url(), .max_connections = 1});
  if (shows_all) fmt::print(stderr, "\n{:<30}{:>8}{:>10}{:>13}\n", "", "rows", "read", "time");
  size_t bad = 0;
  // Goes on after a bad query, so one run reports all of them.
  for (const Query& query : queries) bad += !report(query, db, shows_all);
  print_limit(fmt::format("queries of {} that read far more rows than they give", std::size(queries)), bad, 1);
  // Returns 1 for any number of bad queries. The number itself wouldn't do, as a process's exit
  // status keeps only eight bits and 256 would look like success.
  return bad != 0;
}
