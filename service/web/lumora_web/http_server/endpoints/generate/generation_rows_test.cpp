#include "service/web/lumora_web/http_server/endpoints/generate/generation_rows.h"

#include <gtest/gtest.h>

#include <future>
#include <thread>

#include "tests/testing/test_database.h"

using namespace std::chrono_literals;

// First, the only connection is in use, so that no transaction can begin. Then the connection is lost during one. Only
// accepted jobs wait, and only if the server isn't stopping.
TEST(RecordGeneration, WaitsForTheDatabaseIfAProviderHasAcceptedTheJob) {
  TestDatabase db;
  struct Case {
    bool is_accepted;
    std::atomic<bool> is_stopping = false;
  };
  for (const Case& c : {Case{true}, Case{false}, Case{true, true}}) {
    mysql::Pool pool({.url = db.url(), .max_connections = 1, .acquire_timeout = 100ms});
    bool is_lost = false;
    GenerationRows rows{.job = {.uuid_idempotency_token = "token", .token = InferenceJobToken::generate()}};
    if (c.is_accepted) rows.provider_ids = {"fal_1"};
    rows.insert_job = [&](Transactor transaction, JobRow job) {
      if (!std::exchange(is_lost, true)) (void)transaction.execute("KILL CONNECTION_ID()");
      return mysql_queries::insert_generic_inference_job_for_fal_queue_with_apriori_job_token(
          transaction, mysql_queries::FalJobCategory::Image, std::move(job));
    };
    std::promise<void> has_connection;
    std::jthread other([&] {
      auto connection = pool.acquire();
      has_connection.set_value();
      std::this_thread::sleep_for(500ms);
    });
    has_connection.get_future().wait();
    http::Request request{.stopping = &c.is_stopping};
    bool should_wait = c.is_accepted && !c.is_stopping;
    EXPECT_EQ(record_generation(pool, request, rows).has_value(), should_wait);
    EXPECT_EQ(is_lost, should_wait);
  }
  EXPECT_EQ(
      must(Transactor(db).fetch_all<std::string>("SELECT maybe_external_third_party_id FROM generic_inference_jobs")),
      std::vector<std::string>{"fal_1"});
}
