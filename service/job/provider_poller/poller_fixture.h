#pragma once
// A fixture for the tests of the pollers. It consists of jobs in a database, a simulated provider with prepared
// responses, and the real worker.
#include <gmock/gmock.h>

#include "tests/testing/alerts.h"
#include "tests/testing/rows.h"

class PollerFixture : public testing::Test {
 protected:
  struct Provider {
    std::string program, third_party;
    std::string prefix;       // with which the names of its settings begin
    std::string status_path;  // the request's id follows
  };
  explicit PollerFixture(Provider known_as) : known_as_(std::move(known_as)) {
    provider.answer("GET", "/result", {.body = "abc"});
    provider.answer("GET", "/cover.jpeg", {.body = "cover"});
  }

  // Adds Ann's job jinf_ID, and the provider's response to its status request. In the response, @ is replaced by the
  // provider's address.
  void add_job(const std::string& id, int status, std::string answer, Columns columns = {}) {
    for (size_t at; (at = answer.find('@')) != answer.npos;) answer.replace(at, 1, provider.url());
    provider.answer("GET", known_as_.status_path + id, {.status = status, .body = std::move(answer)});
    db.insert("generic_inference_jobs",
              with_defaults(std::move(columns), {{"token", "jinf_" + id},
                                                 {"status", "pending"},
                                                 {"maybe_external_third_party", known_as_.third_party},
                                                 {"maybe_external_third_party_id", id},
                                                 {"maybe_creator_user_token", "user_ann"},
                                                 {"maybe_prompt_token", "prompt_fox"},
                                                 {"creator_ip_address", "10.1.2.3"},
                                                 {"creator_set_visibility", "hidden"},
                                                 {"platform_type", "web"}}));
  }

  std::unique_ptr<RunningProgram> start(std::string pause_millis = "3600000", Settings more = {}) const {
    const auto& prefix = known_as_.prefix;
    more.insert(more.begin(), {{"MYSQL_URL", db.url()},
                               {prefix + "_API_URL", provider.url()},
                               {prefix + "_API_KEY", "our key"},
                               {prefix + "_POLL_INTERVAL_MILLIS", pause_millis},
                               {prefix + "_POLL_INTERVAL_SUCCESS_MILLIS", pause_millis}});
    return std::make_unique<RunningProgram>(known_as_.program, alerts.added_to(more));
  }
  // Runs one pass over this number of jobs, and returns the worker's log.
  std::string run_a_pass(size_t jobs, Settings more = {}, std::vector<std::string_view> awaited_alerts = {}) const {
    auto before = status_requests();
    auto worker = start("3600000", std::move(more));
    EXPECT_TRUE(eventually([&] { return status_requests() >= before + jobs; })) << worker->log();
    for (auto alert : awaited_alerts) EXPECT_NE(alerts.wait_for(alert), "") << alert;
    EXPECT_EQ(worker->stop(), 0);
    EXPECT_EQ(status_requests(), before + jobs);
    return worker->log();
  }
  size_t status_requests() const {
    return std::ranges::count_if(provider.requests(),
                                 [&](const auto& request) { return request.path.starts_with(known_as_.status_path); });
  }

  std::string outcome_of(const std::string& id) const {
    return must(Transactor(db).fetch_one<std::string>(R"(
        SELECT CONCAT_WS(' ', status, frontend_failure_category, failure_reason, maybe_public_bucket_extension)
        FROM generic_inference_jobs AS job
        LEFT JOIN media_files AS file ON file.token = on_success_result_entity_token
        WHERE job.token = ?)",
                                                      "jinf_" + id));
  }
  // Describes all media files, in the order in which they were created. The description contains "alien" if a file
  // doesn't have the creator and the other properties of Ann's jobs.
  std::vector<std::string> files() const {
    return must(Transactor(db).fetch_all<std::string>(R"(
        SELECT CONCAT_WS(' ', media_class, media_type, maybe_mime_type, file_size_bytes, origin_product_category,
          maybe_generation_provider, maybe_source_job_token, IF(is_intermediate_system_file, 'intermediate', NULL),
          IF(maybe_cover_image_media_file_token IS NULL, NULL, 'covered'),
          IF((maybe_creator_user_token, creator_ip_address, creator_set_visibility, maybe_prompt_token, platform_type,
              origin_category) <=> ('user_ann', '10.1.2.3', 'hidden', 'prompt_fox', 'web', 'inference'), NULL, 'alien'))
        FROM media_files ORDER BY id)"));
  }

  TestDatabase db;
  StandIn provider;
  Alerts alerts;

 private:
  Provider known_as_;
};
