/*
 * Tests the life of generation jobs against a real database: how they are inserted, marked,
 * reserved, dismissed, cancelled, claimed and read. Most tests put rows into the table directly
 * through the fixture, so they can start from any state, then call one of the functions under test
 * and compare the stored columns. Tests of races use several transactions or threads. Where a
 * function must change one job, a second job in the same state often shows that the others stay as
 * they were.
 */
#include <gmock/gmock.h>

#include <latch>
#include <thread>

#include "lib/json/json.h"
#include "lib/random/random.h"
#include "schema/database/mysql_queries/queries/generic_inference/find_jobs.h"
#include "schema/database/mysql_queries/queries/generic_inference/first_party_jobs.h"
#include "schema/database/mysql_queries/queries/generic_inference/job_status.h"
#include "schema/database/mysql_queries/queries/generic_inference/mark_jobs.h"
#include "schema/database/mysql_queries/queries/generic_inference/reserve_jobs.h"
#include "tests/testing/lock_waits.h"

namespace mysql_queries {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;
using testing::UnorderedElementsAre;
using Columns = std::vector<std::pair<std::string_view, mysql::Parameter>>;

const UserToken ann("user_ann"), ben("user_ben");
const AnonymousVisitorTrackingToken visitor("avt_1");

// Gives each test its own TestDatabase object and helpers that write and read job rows without the
// functions under test.
class GenericInferenceTest : public testing::Test {
 protected:
  // The columns are added to the ones that are set here, so they must not contain token,
  // uuid_idempotency_token or status. The status is plain text, which also allows values that the
  // program doesn't know.
  InferenceJobToken insert_job(std::string_view status, Columns columns = {}) {
    auto token = InferenceJobToken::generate();
    // The job's token doubles as its idempotency token. It is new for each job, so two inserted
    // jobs don't collide.
    columns.insert(columns.end(), {{"token", token}, {"uuid_idempotency_token", token}, {"status", status}});
    // The default is added only if the test gave no category. Otherwise, the insertion would name
    // the column twice.
    if (std::ranges::none_of(columns, [](auto& column) { return column.first == "inference_category"; }))
      columns.emplace_back("inference_category", "image_generation");
    db.insert("generic_inference_jobs", std::move(columns));
    return token;
  }
  // Returns these columns as a JSON array.
  std::string row(const InferenceJobToken& job, std::string_view columns) {
    // An array lets one comparison check several columns and keeps NULL, numbers and text apart.
    // The columns become SQL text, so expressions work, too. A comparison such as "retry_at IS
    // NULL" appears as true or false, while a numeric column such as is_dismissed_by_user appears
    // as 1 or 0.
    return must(Transactor(db).fetch_one<std::string>(
        fmt::format("SELECT JSON_ARRAY({}) FROM generic_inference_jobs WHERE token = ?", columns), job));
  }
  // The job must exist, because the optional is dereferenced without a check.
  GenericInferenceJobStatus status_of(const InferenceJobToken& job) { return *must(get_inference_job_status(db, job)); }

  TestDatabase db;
};

// ---- inserts ----

InsertProviderJobArgs provider_job(std::optional<CommonModelType> model = std::nullopt) {
  // Each call makes new tokens, so the result can be inserted once without a duplicate. The wallet
  // ledger entry is set for all providers, which shows which of the insert functions store it.
  return {.uuid_idempotency_token = generate_random_uuid(),
          .token = InferenceJobToken::generate(),
          .maybe_external_third_party_id = "request_1",
          .creator_ip_address = "10.0.0.1",
          .maybe_model_type = model,
          .maybe_wallet_ledger_entry_token = WalletLedgerEntryToken("wle_1")};
}

// Checks which provider, job type and categories each insert function writes, and whether it keeps
// the model type and the wallet ledger entry.
TEST_F(GenericInferenceTest, ProviderDeterminesTypeAndCategoriesOfItsJobs) {
  using Inserted = Result<InsertedJob, DatabaseQueryError>;
  using enum CommonModelType;
  // The model is the same for all categories, even for audio. This shows that the category of a
  // Fal job comes from the argument and not from the model.
  auto fal = [&](FalJobCategory category) {
    return insert_generic_inference_job_for_fal_queue_with_apriori_job_token(db, category, provider_job(Veo3));
  };
  // Here the model decides instead: Midjourney7 makes an image job, SunoMusic an audio job, and no
  // model at all a video job. The queue determines the provider and the job type.
  auto vezero = [&](VezeroWebQueue queue, std::optional<CommonModelType> model) {
    return insert_generic_inference_job_for_vezero_web_queue_with_apriori_job_token(db, queue, provider_job(model));
  };
  // The jobs are inserted while this array is built, so all of them are in the table before the
  // first check. The expected text lists the columns in the order of the first query in the loop.
  // The last case stores no provider, and its model type comes from the FirstPartyMinimaxH3Model
  // argument, as provider_job() sets none.
  const std::pair<Inserted, std::string_view> cases[] = {
      {fal(FalJobCategory::Image), R"(["fal", "fal_queue", "image_generation", "fal_image", "veo_3", null])"},
      {fal(FalJobCategory::Video), R"(["fal", "fal_queue", "video_generation", "fal_video", "veo_3", null])"},
      {fal(FalJobCategory::Audio), R"(["fal", "fal_queue", "audio_generation", "fal_audio", "veo_3", null])"},
      {fal(FalJobCategory::BackgroundRemoval),
       R"(["fal", "fal_queue", "background_removal", "fal_bg_removal", "veo_3", null])"},
      {fal(FalJobCategory::Object), R"(["fal", "fal_queue", "object_generation", "fal_object", "veo_3", null])"},
      {vezero(VezeroWebQueue::Main, std::nullopt),
       R"(["seedance2pro", "seedance2pro_queue", "video_generation", "seedance2pro_video", null, "wle_1"])"},
      {vezero(VezeroWebQueue::Main, Midjourney7),
       R"(["seedance2pro", "seedance2pro_queue", "image_generation", "seedance2pro_image", "midjourney_7", "wle_1"])"},
      {vezero(VezeroWebQueue::Alt, Midjourney7),
       R"(["seedance2pro_alt", "seedance2pro_alt_queue", "image_generation", )"
       R"("seedance2pro_video_alt", "midjourney_7", "wle_1"])"},
      {vezero(VezeroWebQueue::Bpu, Seedream5p0ProUltra), R"(["seedance2pro_bpu", "seedance2pro_bpu_queue", )"
                                                         R"("image_generation", "seedance2pro_image_bpu", )"
                                                         R"("seedream_5p0_pro_u", "wle_1"])"},
      {vezero(VezeroWebQueue::Bpu, NanoBanana), R"(["seedance2pro_bpu", "seedance2pro_bpu_queue", "video_generation", )"
                                                R"("seedance2pro_video_bpu", "nano_banana", "wle_1"])"},
      {vezero(VezeroWebQueue::Alt, SunoMusic), R"(["seedance2pro_alt", "seedance2pro_alt_queue", "audio_generation", )"
                                               R"("seedance2pro_audio", "suno_music", "wle_1"])"},
      {insert_generic_inference_job_for_vezero_web_character_with_apriori_job_token(db, provider_job()),
       R"(["seedance2pro", "seedance2pro_character", "character_generation", "seedance2pro_character", null, "wle_1"])"},
      {insert_generic_inference_job_for_worldlabs_queue_with_apriori_job_token(db, provider_job()),
       R"(["worldlabs", "worldlabs_queue", "splat_generation", "worldlabs_splat", null, "wle_1"])"},
      {insert_generic_inference_job_for_beeble_queue_with_apriori_job_token(db, provider_job()),
       R"(["beeble", "beeble_queue", "video_generation", "beeble_video", null, null])"},
      {insert_generic_inference_job_for_grok_api(db, provider_job()),
       R"(["grok_api", "grok_api_queue", "video_generation", "grok_api_video", null, null])"},
      {insert_generic_inference_job_for_gmicloud(db, provider_job()),
       R"(["gmicloud", "gmicloud_queue", "video_generation", "gmicloud_video", null, null])"},
      {insert_generic_inference_job_for_first_party_minimax_h3_with_apriori_job_token(
           db, FirstPartyMinimaxH3Model::Ultra, provider_job()),
       R"([null, "zentile_minimax_h3_ultra", "video_generation", "zentile_minimax_h3", "minimax_h3_ultra", "wle_1"])"},
  };
  for (const auto& [inserted, expected] : cases) {
    auto job = must(inserted).token;
    EXPECT_EQ(row(job,
                  "maybe_external_third_party, job_type, inference_category, product_category, maybe_model_type,"
                  " maybe_wallet_ledger_entry_token"),
              expected);
    // These values are the same for all insert functions. The visibility isn't set by
    // provider_job, so "public" is a default.
    EXPECT_EQ(row(job, "status, creator_set_visibility, creator_ip_address, maybe_external_third_party_id"),
              R"(["pending", "public", "10.0.0.1", "request_1"])");
  }
}

// A request that failed before Fal accepted it has no id from Fal. The row gets a made-up id
// instead, of which the test compares the first ten characters, "synthetic_". The status is final
// from the start.
TEST_F(GenericInferenceTest, JobThatNeverReachedFalIsStoredAsFailed) {
  auto job = must(insert_generic_inference_job_for_fal_queue_mock_failure(
      db, FrontendFailureCategory::RuleBansUserImage, "No.",
      {.uuid_idempotency_token = "u", .creator_ip_address = "::1"}));
  EXPECT_EQ(
      row(job.token,
          "id, status, frontend_failure_category, failure_reason, product_category,"
          " LEFT(maybe_external_third_party_id, 10)"),
      fmt::format(R"([{}, "complete_failure", "rule_bans_user_image", "No.", "fal_image", "synthetic_"])", job.id));
}

// The two long texts are treated differently. The routing tag is trimmed to 63 letters and "ä",
// which are 65 bytes in UTF-8, and the expected value drops the "ä" as a whole instead of
// splitting it. The failure reason keeps its leading blank and is cut to 255 characters, the blank
// and 254 letters.
TEST_F(GenericInferenceTest, InsertStoresAllValuesAndTruncatesLongTexts) {
  InsertFullGenericInferenceJobRecordArgs job{
      .uuid_idempotency_token = "client's",
      .job_type = InferenceJobType::ComfyUi,
      .inference_category = InferenceCategory::Workflow,
      .maybe_inference_args = GenericInferenceArgs{InferenceCategoryAbbreviated::Workflow,
                                                   WorkflowArgs{.sn = StyleTransferName::PixelArt, .rm = false}},
      .creator_ip_address = "10.0.0.1",
      .cost_estimates = {.maybe_system_cost_credits = 7},
      .max_duration_seconds = 30,
      .maybe_routing_tag = " " + std::string(63, 'a') + "ä ",
      .failure_reason = " " + std::string(300, 'b')};
  auto inserted = must(insert_generic_inference_job(db, job));
  EXPECT_EQ(row(inserted.token,
                "id, status, maybe_routing_tag, failure_reason, maybe_system_cost_credits,"
                " maybe_system_cost_usd_cents, max_duration_seconds, platform_type, attempt_count"),
            fmt::format(R"([{}, "pending", "{}", " {}", 7, null, 30, null, 0])", inserted.id, std::string(63, 'a'),
                        std::string(254, 'b')));
  // The arguments are stored as compact JSON with short keys. Stored rows depend on these keys, so
  // a change of them would affect reading old jobs.
  EXPECT_EQ(status_of(inserted.token).request_details.maybe_inference_args,
            R"({"cat":"wf","args":{"Cu":{"sn":"pixel_art","rm":false}}})");

  // The same record is inserted once more, with the same idempotency token. The error must be
  // recognizable as a duplicate, so that callers can tell it from other failures.
  auto again = insert_generic_inference_job(db, job);
  ASSERT_FALSE(again);
  EXPECT_TRUE(again.error().is_idempotency_duplicate());
  job.uuid_idempotency_token = "another";
  // A tag of blanks is trimmed to an empty text, which is stored as such and not as NULL.
  job.maybe_routing_tag = "  ";
  EXPECT_EQ(row(must(insert_generic_inference_job(db, job)).token, "maybe_routing_tag"), R"([""])");
}

// ---- marks ----

TEST_F(GenericInferenceTest, MarksChangeAJobUnlessItsStateForbidsIt) {
  // Applies each way of marking a job to a given state. The table of cases holds the rules: which
  // states may be left, and which columns a mark sets, clears or keeps.
  const MediaFileToken result("m_new");
  const std::string long_text(600, 'x');
  auto cut = [&](size_t length) { return long_text.substr(0, length); };
  using Mark = std::function<Result<void>(const InferenceJobToken&)>;
  const Mark done = [&](auto& job) {
    return mark_fal_generic_inference_job_successfully_done(db, job, result, std::nullopt);
  };
  // The duration is 2000.999 milliseconds and is expected as 2000, so it is cut and not rounded.
  const Mark done_by_worker = [&](auto& job) {
    return mark_generic_inference_job_successfully_done_by_token(
        db, job, {InferenceResultType::Character, "character_1", std::chrono::microseconds(2'000'999), {}});
  };
  // The third argument ends up in internal_debugging_failure_reason and the fourth in
  // failure_reason. Both are trimmed: two blanks become an empty text, and the other text loses
  // its leading blank before it is cut to 512 characters.
  const Mark failed = [&](auto& job) { return mark_job_failed_by_token(db, job, "  ", " " + long_text); };
  const Mark own_started = [&](auto& job) { return mark_first_party_minimax_h3_job_started(db, job, long_text, "c"); };
  const Mark own_done = [&](auto& job) { return mark_first_party_minimax_h3_job_succeeded(db, job, result, {5, 4}); };
  // In contrast to the mark above, this one doesn't trim: the leading blank stays and counts
  // towards the 512 characters, which leaves room for 511 letters. No public reason is given, so
  // the old one is replaced by NULL.
  const Mark own_failed = [&](auto& job) {
    return mark_first_party_minimax_h3_job_failed(db.pool(), job, FrontendFailureCategory::GenerationFailed,
                                                  std::nullopt, " " + long_text, {5, std::nullopt});
  };
  const Mark cancelled = [&](auto& job) { return mark_generic_inference_job_cancelled_by_user(db.pool(), job); };

  // The last column is a condition, so the expected values show whether a retry time remains and
  // not which one.
  constexpr std::string_view result_columns =
      "status, on_success_result_entity_type, on_success_result_entity_token, success_execution_millis,"
      " failure_reason, internal_debugging_failure_reason, retry_at IS NULL";
  // The rest of a row after its status, with the closing bracket, for marks that leave the other
  // columns as they were.
  const std::string unchanged = R"("media_file", "m_old", 1, "old", "old", false])";
  // A late result from Fal replaces a failure, but a result from our own worker doesn't. Our own
  // worker's result does replace a cancellation by the system. No failure replaces a result, and a
  // user can cancel a job that waits for another attempt but not a dead one.
  const std::tuple<const char*, std::string_view, Mark, std::string> cases[] = {
      {"fal after a failure", "complete_failure", done,
       R"(["complete_success", "media_file", "m_new", null, null, null, true])"},
      {"worker", "started", done_by_worker,
       R"(["complete_success", "character", "character_1", 2000, null, null, true])"},
      {"failure", "pending", failed,
       fmt::format(R"(["complete_failure", "media_file", "m_old", 1, "{}", "", true])", cut(512))},
      {"failure after a result", "complete_success", failed, R"(["complete_success", )" + unchanged},
      {"own start", "pending", own_started, R"(["started", )" + unchanged},
      {"own result", "cancelled_by_system", own_done,
       R"(["complete_success", "media_file", "m_new", 5, null, null, true])"},
      {"own result after a failure", "complete_failure", own_done, R"(["complete_failure", )" + unchanged},
      {"own failure", "started", own_failed,
       fmt::format(R"(["complete_failure", "media_file", "m_old", 5, null, " {}", false])", cut(511))},
      {"own failure after a result", "complete_success", own_failed, R"(["complete_success", )" + unchanged},
      {"cancelled", "attempt_failed", cancelled,
       R"(["cancelled_by_user", "media_file", "m_old", 1, "old", "old", true])"},
      {"cancelled too late", "dead", cancelled, R"(["dead", )" + unchanged},
  };
  for (const auto& [name, before, mark, expected] : cases) {
    SCOPED_TRACE(name);
    // Each column starts with a recognizable old value, so a mark that clears it can be told from
    // one that leaves it alone. The retry time is too far ahead to be a reservation by a delivery,
    // so a failure or a cancellation may clear it.
    Columns columns{{"on_success_result_entity_type", "media_file"},
                    {"on_success_result_entity_token", "m_old"},
                    {"success_execution_millis", 1},
                    {"failure_reason", "old"},
                    {"internal_debugging_failure_reason", "old"},
                    {"retry_at", "2030-01-01"}};
    // The second job has the same state but isn't marked. It would change, too, if a mark forgot
    // to compare the token.
    auto job = insert_job(before, columns), other = insert_job(before, columns);
    must(mark(job));
    EXPECT_EQ(row(job, result_columns), expected);
    EXPECT_EQ(row(other, result_columns), fmt::format(R"(["{}", {})", before, unchanged));
  }
  // A mark for an unknown job changes no row, and that isn't an error.
  must(failed(InferenceJobToken("jinf_unknown")));

  auto job = insert_job("pending");
  must(own_started(job));
  // The name of the worker is cut to 128 characters and stored in two columns.
  EXPECT_EQ(row(job, "assigned_worker, last_assigned_worker, assigned_cluster, first_started_at IS NOT NULL"),
            fmt::format(R"(["{0}", "{0}", "c", true])", cut(128)));
  must(cancelled(job));
  // A cancellation by the user also dismisses the job, so it disappears from the user's list.
  EXPECT_EQ(row(job, "is_dismissed_by_user"), "[1]");
}

// A reservation is a time in retry_at until which other deliveries keep away. The test covers when
// a job can be reserved, and then what does and doesn't end the reservation.
TEST_F(GenericInferenceTest, OnlyOneDeliveryReservesAJob) {
  using enum DeliveryStep;
  struct {
    std::string_view status, retry_at;
    DeliveryStep step;
    // Whether the time in retry_at blocks a delivery depends on how far ahead it is. Ten seconds
    // stop a download but not a delivery that is about to store, 30 seconds stop storing as well,
    // and a whole day is an ordinary retry time that stops neither. A time that has been reached
    // no longer counts, and a job with a result is never reserved.
    bool reserves;
  } cases[] = {
      {"pending", "NULL", Downloading, true},
      {"cancelled_by_user", "NOW()", Downloading, true},
      {"complete_failure", "NOW() + INTERVAL 10 SECOND", Downloading, false},
      {"pending", "NOW() + INTERVAL 10 SECOND", Storing, true},  // the other one is only downloading
      {"pending", "NOW() + INTERVAL 30 SECOND", Storing, false},
      {"pending", "NOW() + INTERVAL 1 DAY", Downloading, true},  // not a reservation
      {"complete_success", "NULL", Storing, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(fmt::format("{} {}", c.status, c.retry_at));
    const Columns columns{{"maybe_external_third_party", "fal"}, {"updated_at", "2026-01-01"}};
    auto job = insert_job(c.status, columns), other = insert_job(c.status, columns);
    // The time is an SQL expression, so that it is relative to the database's clock. Assigning
    // updated_at to itself keeps MySQL from setting it to the current time, which a check below
    // relies on.
    must(Transactor(db).execute(
        fmt::format("UPDATE generic_inference_jobs SET retry_at = {}, updated_at = updated_at", c.retry_at)));
    auto before = row(job, "retry_at");
    auto attempt = must(try_to_reserve_job(db, job, c.step));
    EXPECT_EQ(attempt.end.has_value(), c.reserves);
    // The caller can tell a job that is already done from one that another delivery holds,
    // although neither is reserved.
    EXPECT_EQ(attempt.job_has_result, c.status == "complete_success");
    EXPECT_EQ(row(job, "retry_at") != before, c.reserves);
    EXPECT_EQ(row(other, "retry_at"), before);
    // The remaining steps need a reservation, so the refused cases end here.
    if (!attempt.end) continue;

    // Neither other deliveries nor other changes end the reservation.
    EXPECT_FALSE(must(try_to_reserve_job(db, job, Downloading)).end);
    // The end time identifies the holder. With an end that is one second off, the call must not
    // release the job. Neither this call nor the reservation itself may touch updated_at.
    must(end_job_reservation(db, job, *attempt.end + std::chrono::seconds(1)));
    EXPECT_EQ(row(job, "updated_at = '2026-01-01'"), "[true]");
    must(mark_generic_inference_job_cancelled_by_user(db.pool(), job));
    must(mark_job_failed_by_token(db, job, "reason"));
    // The job has been cancelled and marked as failed in the meantime, and still the reservation
    // holds. Otherwise, a second delivery could start while the first is at work.
    EXPECT_FALSE(must(try_to_reserve_job(db, job, Downloading)).end);
    // The holder passes the end that it got and thereby may go on to the next step. The new end
    // replaces the old one and is needed for the release.
    auto extended = must(try_to_reserve_job(db, job, Storing, attempt.end));
    ASSERT_TRUE(extended.end);
    // Reserves the other job, too, so that the last check can show that the release affects one
    // job only.
    must(try_to_reserve_job(db, other, Storing));
    must(end_job_reservation(db, job, *extended.end));
    EXPECT_EQ(row(job, "retry_at"), "[null]");
    EXPECT_NE(row(other, "retry_at"), "[null]");
  }
}

// The decision must be based on what the other transaction commits. If the function read the row
// without waiting for the lock, it would still see a pending job without a reservation and would
// take it.
TEST_F(GenericInferenceTest, ADeliveryDoesNotReserveAJobThatAnotherOneIsChanging) {
  for (auto change : {"retry_at = NOW() + INTERVAL 15 SECOND", "status = 'complete_success'"}) {
    auto job = insert_job("pending");
    auto other = must(db.pool().begin());
    must(Transactor(other).execute(fmt::format("UPDATE generic_inference_jobs SET {} WHERE token = ?", change), job));
    // This thread blocks on the row that the other transaction has changed. It is declared after
    // that transaction and therefore joined before the transaction is destroyed.
    std::jthread delivery(
        [&] { EXPECT_FALSE(must(try_to_reserve_job(db, job, DeliveryStep::Storing)).end) << change; });
    // Without this wait, the commit could come before the attempt, and the test would pass without
    // any overlap. The commit then lets the thread continue.
    wait_for_blocked_statement(db);
    must(other.commit());
  }
}

// Each job but the first misses one condition: it is still running, is too old, or belongs to
// somebody else.
TEST_F(GenericInferenceTest, DismissesOnlyRecentEndedJobsOfTheUser) {
  const Columns anns{{"maybe_creator_user_token", ann}};
  auto ended = insert_job("complete_success", anns), running = insert_job("started", anns);
  auto old = insert_job("dead", {{"maybe_creator_user_token", ann}, {"created_at", "2020-01-01"}});
  auto bens = insert_job("dead", {{"maybe_creator_user_token", ben}});
  must(dismiss_finished_jobs_for_user(db, ann));
  std::string dismissed;
  for (const auto& job : {ended, running, old, bens}) dismissed += row(job, "is_dismissed_by_user");
  EXPECT_EQ(dismissed, "[1][0][0][0]");
}

// One call dismisses at most 1000 jobs and starts with the newest, so 2200 jobs take three calls
// that leave 1200, 200 and 0. The creation times lie within the last 37 minutes, so age excludes
// none of them.
TEST_F(GenericInferenceTest, DismissesTheNewestOfThousandsOfJobs) {
  db.insert_many("generic_inference_jobs", 2200,
                 {{"maybe_creator_user_token", fmt::format("'{}'", ann)},
                  {"status", "'complete_success'"},
                  {"created_at", "NOW() - INTERVAL 2200 - seq SECOND"}});
  // Returns how many jobs are still listed, followed by 1 if these are the oldest.
  auto remaining = [&] {
    // The second value is 1 if the largest listed id is below the smallest dismissed one. When no
    // job is left, MAX(id) is NULL and so is the comparison. CONCAT_WS skips it, which is why the
    // last expected text is just "0".
    return must(Transactor(db).fetch_one<std::string>(R"(
        SELECT CONCAT_WS(' ', COUNT(*), MAX(id) < (SELECT MIN(id) FROM generic_inference_jobs WHERE is_dismissed_by_user))
        FROM generic_inference_jobs
        WHERE NOT is_dismissed_by_user)"));
  };
  for (auto expected : {"1200 1", "200 1", "0"}) {
    must(dismiss_finished_jobs_for_user(db, ann));
    EXPECT_EQ(remaining(), expected);
  }
}

// The expected texts list the positions of the cancelled jobs in the array `jobs`. An empty set of
// statuses cancels nothing, not everything.
TEST_F(GenericInferenceTest, StaffCancelJobsByStatusPriorityAndKind) {
  using enum KillableStatus;
  const std::tuple<std::set<KillableStatus>, KillJobsTarget, std::optional<uint8_t>, std::string> cases[] = {
      {{}, AllJobs{}, std::nullopt, ""},
      {{Pending}, AllJobs{}, std::nullopt, "0 1 2 6"},
      {{Started}, AllJobs{}, std::nullopt, "3"},
      {{Pending, Started, AttemptFailed}, AllJobs{}, std::nullopt, "0 1 2 3 4 6"},
      {{Pending, Started}, AllJobs{}, 0, "0 1 3 6"},
      {{Pending, Started}, InferenceCategory::Mocap, std::nullopt, "1"},
      {{Pending, Started}, InferenceModelType::ComfyUi, 5, "2 3"},
  };
  // Priority 0 spares job 2, which has level 5. Priority 5 with the ComfyUi model still cancels
  // job 3, a started job whose level isn't set.
  for (const auto& [statuses, target, priority, expected] : cases) {
    must(Transactor(db).execute("DELETE FROM generic_inference_jobs"));
    // The order matters, because the cases refer to these jobs by position. Job 5 is done, so it
    // must never be cancelled.
    const InferenceJobToken jobs[] = {
        insert_job("pending"),
        insert_job("pending", {{"inference_category", "mocap"}}),
        insert_job("pending", {{"maybe_model_type", "comfy_ui"}, {"priority_level", 5}}),
        insert_job("started", {{"maybe_model_type", "comfy_ui"}}),
        insert_job("attempt_failed"),
        insert_job("complete_success"),
        insert_job("pending", {{"job_type", "zentile_minimax_h3_ultra"}}),
    };
    must(kill_generic_inference_jobs(db.pool(), statuses, target, priority));
    std::string cancelled;
    for (size_t i = 0; i < std::size(jobs); ++i)
      if (row(jobs[i], "status") == R"(["cancelled_by_system"])")
        cancelled += fmt::format("{}{}", cancelled.empty() ? "" : " ", i);
    EXPECT_EQ(cancelled, expected);
  }
}

// ---- our own worker ----

TEST_F(GenericInferenceTest, WorkersClaimTheOldestJobsWithoutWaitingForEachOther) {
  // The first two jobs are older than the ones to be claimed but must be passed over: one has
  // already started, and the other is for a different model.
  const Columns turbo{{"job_type", "zentile_minimax_h3_turbo"}, {"maybe_prompt_token", "prompt_1"}};
  insert_job("started", turbo);
  insert_job("pending", {{"job_type", "zentile_minimax_h3_ultra"}});
  auto first = insert_job("pending", turbo), second = insert_job("pending", turbo);

  // The three transactions stay open at the same time, each like a separate worker. What one of
  // them changes is locked until it ends.
  auto one = must(db.pool().begin()), two = must(db.pool().begin()), three = must(db.pool().begin());
  // Claims and marks the job in one transaction, as workers have to. The lock covers the time
  // between the two steps.
  auto claim = [](mysql::Transaction& transaction) {
    auto job = must(select_pending_first_party_minimax_h3_job_for_update(transaction, FirstPartyMinimaxH3Model::Turbo));
    if (job) must(mark_first_party_minimax_h3_job_started(transaction, job->job_token, "w", std::nullopt));
    return job;
  };
  EXPECT_EQ(claim(one)->job_token, first);
  EXPECT_EQ(claim(two)->job_token, second);
  // Both matching jobs are locked now. The third worker gets nothing at once instead of waiting
  // for a lock.
  EXPECT_FALSE(claim(three));
  // The rollback undoes the mark and drops the lock, as if a worker had died before its commit.
  // The job is pending again and goes to the next worker that asks.
  must(one.rollback());
  auto released = claim(three);
  EXPECT_EQ(released->job_token, first);
  EXPECT_EQ(released->maybe_prompt_token, PromptToken("prompt_1"));
}

// Eight threads try ten times each to claim one of 80 jobs. Every attempt has to succeed, and with
// a different job.
TEST_F(GenericInferenceTest, ManyWorkersNeverGetTheSameJob) {
  constexpr int workers = 8, jobs_each = 10;
  for (int i = 0; i < workers * jobs_each; ++i) insert_job("pending", {{"job_type", "zentile_minimax_h3_ultra"}});
  std::mutex mutex;
  std::multiset<std::string> claimed;
  std::latch start(workers);
  {
    // The threads are joined at the end of this block, so `claimed` can be read afterwards without
    // the mutex.
    std::vector<std::jthread> threads;
    for (int i = 0; i < workers; ++i)
      threads.emplace_back([&] {
        // Waits until all threads are running, which makes it more likely that their claims
        // overlap.
        start.arrive_and_wait();
        for (int n = 0; n < jobs_each; ++n) {
          auto transaction = must(db.pool().begin());
          auto job =
              must(select_pending_first_party_minimax_h3_job_for_update(transaction, FirstPartyMinimaxH3Model::Ultra));
          // Avoids using an empty result. The attempt is used up nevertheless, so the total below
          // would fall short of 80.
          if (!job) continue;
          must(mark_first_party_minimax_h3_job_started(transaction, job->job_token, std::nullopt, std::nullopt));
          // A claim is recorded after its commit, so the test counts claims that are final. The
          // mutex guards just the container and doesn't make the transactions take turns.
          must(transaction.commit());
          std::lock_guard lock(mutex);
          claimed.insert(job->job_token.text);
        }
      });
  }
  // The multiset keeps repeated tokens and so counts the claims. The set in the next check drops
  // them. If both have 80 entries, no job was claimed twice.
  EXPECT_EQ(claimed.size(), workers * jobs_each);
  EXPECT_EQ(std::set(claimed.begin(), claimed.end()).size(), workers * jobs_each);
}

TEST_F(GenericInferenceTest, FindsOnlyJobsOfOurOwnWorker) {
  auto own = insert_job(
      "complete_success",
      {{"job_type", "zentile_minimax_h3_turbo"}, {"platform_type", "mcp"}, {"on_success_result_entity_token", "m_1"}});
  auto found = must(get_first_party_minimax_h3_job_by_token(db, own));
  ASSERT_TRUE(found);
  EXPECT_EQ(found->maybe_platform_type, PlatformType::Mcp);
  EXPECT_EQ(found->maybe_result_media_file_token, MediaFileToken("m_1"));
  // This job exists but belongs to a provider's queue, so it must be treated as not found.
  EXPECT_FALSE(must(get_first_party_minimax_h3_job_by_token(db, insert_job("pending", {{"job_type", "fal_queue"}}))));
}

// ---- reads ----

TEST_F(GenericInferenceTest, WebhooksFindAJobByTheirProvidersId) {
  auto fal = insert_job("pending", {{"maybe_external_third_party", "fal"},
                                    {"maybe_external_third_party_id", "1"},
                                    {"maybe_creator_user_token", ann},
                                    {"platform_type", "web"}});
  // Both jobs deliberately have the id "1". A lookup that ignored the provider could return the
  // wrong one.
  auto beeble =
      insert_job("pending", {{"maybe_external_third_party", "beeble"}, {"maybe_external_third_party_id", "1"}});
  auto found = must(get_inference_job_by_fal_id(db, "1"));
  ASSERT_TRUE(found);
  EXPECT_EQ(found->job_token, fal);
  EXPECT_EQ(found->maybe_creator_user_token, ann);
  EXPECT_EQ(found->maybe_platform_type, PlatformType::Web);
  EXPECT_EQ(must(get_inference_job_by_beeble_id(db, "1"))->job_token, beeble);
  EXPECT_FALSE(must(get_inference_job_by_fal_id(db, "2")));
}

// Covers where the title of a model and the location of a result come from. The tables are filled
// first, since a token without a row in its table yields no value.
TEST_F(GenericInferenceTest, StatusContainsTitleAndLocationOfTheResult) {
  db.insert("model_weights", {{"token", "weight_1"}, {"title", "Weight"}});
  db.insert("tts_models", {{"token", "TM:1"}, {"title", "Voice"}});
  db.insert("voice_conversion_models", {{"token", "vcm_1"}, {"title", "Converter"}});
  db.insert("tts_results", {{"token", "TR:1"}, {"public_bucket_wav_audio_path", "/a.wav"}});
  db.insert("voice_conversion_results", {{"token", "vcr_1"}, {"public_bucket_hash", "vhash"}});
  db.insert("media_files", {{"token", "m_1"},
                            {"public_bucket_directory_hash", "mhash"},
                            {"maybe_public_bucket_prefix", "p_"},
                            {"maybe_public_bucket_extension", ".mp4"},
                            {"maybe_thumbnail_version", 0}});
  struct Case {
    const char *category, *model, *result_type, *result;
    std::string title, location;
  };
  // In the expected location, " #" marks a hash, and a text without it is a path. The voice model
  // TM:1 gives a title to a text_to_speech job but not to an image job, which falls back to "Image
  // Generation". The file m_gone doesn't exist, so its job has no result details even though it
  // names a result. An entity type that is missing or is "upload_model" gives none either.
  const Case cases[] = {
      {"image_generation", "TM:1", "media_file", "m_1", "Image Generation", "mhash #"},
      {"image_generation", "weight_1", "media_file", "m_gone", "Weight", ""},
      {"text_to_speech", "weight_1", "text_to_speech", "TR:1", "Weight", "/a.wav"},
      {"text_to_speech", "TM:1", "media_file", "m_1", "Voice", "mhash #"},
      {"text_to_speech", "TM:unknown", "text_to_speech", nullptr, "", ""},
      {"voice_conversion", "vcm_1", "voice_conversion", "vcr_1", "Converter", "vhash #"},
      {"deprecated_field", nullptr, "upload_model", "m_1", "Job", ""},
      {"deprecated_field", nullptr, "media_file", "m_1", "Job", "mhash #"},
      {"lipsync_animation", nullptr, nullptr, "m_1", "lipsync animation", ""},
  };
  // Turns a null pointer into an SQL NULL, as the cases use nullptr for a missing value.
  auto maybe = [](const char* text) { return text ? mysql::Parameter(text) : mysql::Parameter(std::nullopt); };
  for (const auto& [category, model, result_type, result, title, location] : cases) {
    SCOPED_TRACE(fmt::format("{} {}", category, title));
    auto status = status_of(insert_job("complete_success", {{"inference_category", category},
                                                            {"maybe_model_token", maybe(model)},
                                                            {"on_success_result_entity_type", maybe(result_type)},
                                                            {"on_success_result_entity_token", maybe(result)}}));
    // An absent title and an empty one look the same here, and so do absent result details and an
    // empty location below.
    EXPECT_EQ(status.request_details.maybe_model_title.value_or(""), title);
    const auto& details = status.maybe_result_details;
    EXPECT_EQ(
        details ? details->public_bucket_location_or_hash + (details->public_bucket_location_is_hash ? " #" : "") : "",
        location);
  }
}

// Compares the whole JSON text, so the names and the order of the fields are checked as well as
// the values.
TEST_F(GenericInferenceTest, StatusIsWrittenAsJson) {
  db.insert("media_files", {{"token", "m_1"},
                            {"public_bucket_directory_hash", "hash"},
                            {"maybe_public_bucket_prefix", "p_"},
                            {"maybe_thumbnail_version", 0},
                            {"created_at", "2024-05-01 12:00:02"}});
  // Some values are chosen for their edge cases: 65535 is the largest number that fits into 16
  // bits, 2 must be read as true, and the unknown model type must pass through as text. The title
  // falls back to "Workflow" because there is no model token.
  auto job = insert_job("complete_success", {{"attempt_count", 65535},
                                             {"assigned_worker", "w"},
                                             {"first_started_at", "2024-05-01 12:00:00"},
                                             {"frontend_failure_category", "generation_failed"},
                                             {"failure_reason", "why"},
                                             {"product_category", "fal_image"},
                                             {"inference_category", "workflow"},
                                             {"maybe_model_type", "no longer known"},
                                             {"maybe_inference_args", R"({"args": {"Cu": {"sn": "pixel_art"}}})"},
                                             {"maybe_prompt_token", "prompt_1"},
                                             {"on_success_result_entity_type", "media_file"},
                                             {"on_success_result_entity_token", "m_1"},
                                             {"on_success_result_batch_token", "batch_g_1"},
                                             {"maybe_creator_user_token", ann},
                                             {"creator_ip_address", "::1"},
                                             {"is_keepalive_required", 2},
                                             {"created_at", "2024-05-01 11:00:00"},
                                             {"updated_at", "2024-05-01 12:00:01"},
                                             {"successfully_completed_at", "2024-05-01 12:00:01"}});
  auto status = status_of(job);
  EXPECT_LT(std::chrono::system_clock::now() - status.database_clock, std::chrono::minutes(1));
  // The clock differs in each run. It is checked against the current time first and then reset, so
  // that it appears as the start of 1970 in the expected text.
  status.database_clock = DateTime();
  EXPECT_EQ(
      json::write(status),
      fmt::format(
          R"({{"job_token":"{}","status":"complete_success","attempt_count":65535,"maybe_assigned_worker":"w",)"
          R"("maybe_assigned_cluster":null,"maybe_first_started_at":"2024-05-01T12:00:00Z",)"
          R"("maybe_frontend_failure_category":"generation_failed","failure_reason":"why",)"
          R"("request_details":{{"maybe_product_category":"fal_image","inference_category":"workflow",)"
          R"("maybe_model_type":"no longer known","maybe_model_token":null,"maybe_model_title":"Workflow",)"
          R"("maybe_raw_inference_text":null,"maybe_inference_args":"{{\"args\": {{\"Cu\": {{\"sn\": \"pixel_art\"}}}}}}",)"
          R"("maybe_prompt_token":"prompt_1","maybe_style_name":"pixel_art"}},)"
          R"("maybe_result_details":{{"entity_type":"media_file","entity_token":"m_1","maybe_batch_token":"batch_g_1",)"
          R"("public_bucket_location_or_hash":"hash","maybe_media_file_public_bucket_prefix":"p_",)"
          R"("maybe_media_file_public_bucket_extension":null,"maybe_media_file_thumbnail_version":0,)"
          R"("maybe_media_file_created_at":"2024-05-01T12:00:02Z","public_bucket_location_is_hash":true,)"
          R"("maybe_successfully_completed_at":"2024-05-01T12:00:01Z"}},)"
          R"("user_details":{{"maybe_creator_user_token":"user_ann","maybe_creator_anonymous_visitor_token":null,)"
          R"("creator_ip_address":"::1"}},"is_keepalive_required":true,"created_at":"2024-05-01T11:00:00Z",)"
          R"("updated_at":"2024-05-01T12:00:01Z","database_clock":"1970-01-01T00:00:00Z"}})",
          job));
}

TEST_F(GenericInferenceTest, StatusOfManyJobsLeavesOutUnknownOnes) {
  // Arguments that can't be parsed must not prevent the status of a job from being read.
  auto one = insert_job("pending"), two = insert_job("started", {{"maybe_inference_args", "not JSON"}});
  // A third job that nobody asks for. It would appear in the result if the token with the
  // quotation mark below were read as SQL and not as a plain value.
  insert_job("pending");
  std::vector<InferenceJobToken> found;
  // The job `two` is requested twice but returned once. The order of the result isn't fixed, hence
  // the comparison without order.
  for (const auto& job : must(batch_get_inference_job_status(db, {two, InferenceJobToken("') OR TRUE #"), one, two})))
    found.push_back(job.job_token);
  EXPECT_THAT(found, UnorderedElementsAre(one, two));
  // An empty list needs care, because MySQL rejects an empty IN ().
  EXPECT_THAT(must(batch_get_inference_job_status(db, {})), IsEmpty());
  EXPECT_FALSE(must(get_inference_job_status(db, InferenceJobToken("jinf_unknown"))));

  insert_job("a status of tomorrow", {{"maybe_creator_user_token", ann}});
  // The status in this row is unknown to the program. It makes the whole list fail with an error;
  // the row isn't silently left out.
  EXPECT_FALSE(list_session_jobs(db, ann, {}));
}

// A list covers the jobs of either a user or a visitor, and it leaves out dismissed jobs and old
// ones. The age limit lies between the 35 and 37 hours used here.
TEST_F(GenericInferenceTest, SessionSeesItsRecentJobs) {
  const Columns anns{{"maybe_creator_user_token", ann}, {"maybe_creator_anonymous_visitor_token", visitor}};
  auto with = [](Columns columns, std::string_view name, mysql::Parameter value) {
    columns.emplace_back(name, std::move(value));
    return columns;
  };
  // Whole seconds avoid a fraction that the database might round.
  auto hours_ago = [](int hours) {
    return std::chrono::floor<std::chrono::seconds>(std::chrono::system_clock::now()) - std::chrono::hours(hours);
  };
  // The order of insertion matters. `dead` has an older creation time but the higher id, and the
  // test expects it first, so the list is sorted by id and not by time.
  auto pending = insert_job("pending", anns), dead = insert_job("dead", with(anns, "created_at", hours_ago(35)));
  insert_job("pending", with(anns, "created_at", hours_ago(37)));
  insert_job("pending", with(anns, "is_dismissed_by_user", true));
  insert_job("pending", {{"maybe_creator_user_token", ben}});
  auto signed_out = insert_job("pending", {{"maybe_creator_anonymous_visitor_token", visitor}});
  insert_job("pending", {{"maybe_creator_anonymous_visitor_token", "avt_2"}});

  auto tokens = [](auto jobs) {
    std::vector<InferenceJobToken> tokens;
    for (const auto& job : must(std::move(jobs))) tokens.push_back(job.job_token);
    return tokens;
  };
  using enum JobStatusPlus;
  EXPECT_THAT(tokens(list_session_jobs(db, ann, {})), ElementsAre(dead, pending));
  EXPECT_THAT(tokens(list_session_jobs(db, ann, {.include_statuses = {Pending, Started}})), ElementsAre(pending));
  EXPECT_THAT(tokens(list_session_jobs(db, ann, {.exclude_statuses = {Pending, Started}})), ElementsAre(dead));
  // Ann's jobs carry the same visitor token, but they belong to a user and must not appear for
  // somebody who is signed out.
  EXPECT_THAT(tokens(list_session_jobs(db, visitor, {})), ElementsAre(signed_out));

  // Dismissed jobs count towards the newest 100.
  for (int i = 0; i < 99; ++i) insert_job("pending", with(anns, "is_dismissed_by_user", true));
  // Together with the dismissed job from above, the 99 new ones make up exactly the newest 100 of
  // ann. The two jobs that were visible before are older and drop out.
  EXPECT_THAT(tokens(list_session_jobs(db, ann, {})), IsEmpty());
}

// Three of the five jobs count. A pending job counts however old it is, while a started one counts
// only if it is recent, so that a job whose worker died doesn't lengthen the queue forever.
TEST_F(GenericInferenceTest, QueueLengthCountsWaitingAndRecentlyStartedJobs) {
  EXPECT_EQ(must(get_pending_inference_job_count(db)).pending_job_count, 0);
  insert_job("pending", {{"created_at", "2020-01-01"}});
  insert_job("attempt_failed");
  insert_job("started");
  insert_job("started", {{"created_at", "2020-01-01"}});
  insert_job("complete_success");
  auto length = must(get_pending_inference_job_count(db));
  EXPECT_EQ(length.pending_job_count, 3);
  EXPECT_LT(std::chrono::system_clock::now() - length.present_time, std::chrono::minutes(1));
}

TEST_F(GenericInferenceTest, StaffSeeAUsersJobsWithTheirCharges) {
  // The list joins the table of users, so ann needs a row there for her jobs to be found.
  db.insert("users", {{"token", ann}});
  auto free = insert_job("pending", {{"maybe_creator_user_token", ann}});
  auto refunded = insert_job("complete_failure", {{"maybe_creator_user_token", ann}, {"failure_reason", "why"}});
  insert_job("pending", {{"maybe_creator_user_token", ben}});
  // The entry is linked to the job through maybe_entity_ref. The other job has no entry and must
  // still be listed, with empty wallet fields.
  db.insert("wallet_ledger_entries", {{"token", "wle_1"},
                                      {"maybe_entity_ref", refunded},
                                      {"credits_delta", -5},
                                      {"entry_type", "deduct_banked"},
                                      {"maybe_linked_refund_ledger_token", "wle_2"}});
  auto jobs = must(list_user_jobs_for_moderation(db, ann));
  ASSERT_THAT(jobs, SizeIs(2));
  // The refunded job was inserted later and so comes first.
  EXPECT_EQ(jobs[0].job_token, refunded);
  EXPECT_EQ(jobs[0].credits_delta, -5);
  EXPECT_EQ(jobs[0].wallet_ledger_entry_type, WalletLedgerEntryType::DeductBanked);
  EXPECT_EQ(jobs[0].maybe_linked_refund_ledger_token, WalletLedgerEntryToken("wle_2"));
  EXPECT_EQ(jobs[1].job_token, free);
  EXPECT_EQ(jobs[1].credits_delta, std::nullopt);
  EXPECT_THAT(must(list_user_jobs_for_moderation(db, ben)), IsEmpty());  // this user doesn't exist

  auto job = must(get_job_by_token_for_moderation(db, refunded));
  EXPECT_EQ(job->status, "complete_failure");
  EXPECT_EQ(job->failure_reason, "why");
  // The fixture sets no job type, so the column is NULL and must be read as an empty optional.
  EXPECT_EQ(job->maybe_job_type, std::nullopt);
}

}  // namespace
}  // namespace mysql_queries
