#include "service/job/worker/worker.h"

#include <gtest/gtest.h>

#include <csignal>

#include "lib/files/temporary_file.h"
#include "lib/http_client/http_client.h"
#include "lib/log/log.h"
#include "tests/testing/first_process.h"
#include "tests/testing/stand_in.h"
#include "tests/testing/support.h"

using namespace std::chrono_literals;

class WorkerInItsEnvironment : public testing::Test {
 protected:
  StandIn rootly;
  std::string health_address;

  void SetUp() override {
    rootly.answer("POST", "/v1/alerts", {.status = 201});
    // The server is destroyed immediately, so its port is free again.
    health_address = http::Server::bind({.address = "127.0.0.1:0"}, {}).value().address();
    set("SERVER_ENVIRONMENT", "dev");
    set("HTTP_BIND_ADDRESS", health_address);
    set("ENABLE_PAGING", "true");
    set("ROOTLY_API_KEY", "key");
    set("ROOTLY_API_URL", rootly.url());
  }
  void TearDown() override {
    // Signal handlers belong to the whole process and outlive the worker, so the next test would
    // inherit them.
    for (int number : {SIGINT, SIGTERM, SIGQUIT}) signal(number, SIG_DFL);
  }
  void set(const std::string& name, const std::string& value) { variables_.emplace_back(name, value); }
  auto ask_for_health() { return http::fetch({.url = "http://" + health_address + "/_status"}); }

 private:
  std::deque<SetEnvironment> variables_;
};

TEST_F(WorkerInItsEnvironment, RunsUntilItReceivesASignal) {
  {
    auto started = Worker::start_up({.folder = "service/job/some_job", .raises_alerts = true});
    ASSERT_TRUE(started) << started.error().debug();
    // The worker must reach its final place before begin(), because it can't be moved once its
    // threads run.
    Worker worker = *std::move(started);
    EXPECT_FALSE(ask_for_health());
    worker.begin();
    EXPECT_EQ(ask_for_health().value().status, 200);
    worker.pager.enqueue_page({.title = "some alert"});
    EXPECT_EQ(rootly.wait_for_requests(1).size(), 1u);

    std::thread soon([] {
      std::this_thread::sleep_for(20ms);
      kill(getpid(), SIGTERM);
    });
    // The signal ends this pause early; the minute is only the upper limit.
    worker.stop_flag.pause(1min);
    soon.join();  // on a busy machine, the signal may come late
    EXPECT_TRUE(worker.stop_flag.is_set());
  }
  EXPECT_FALSE(ask_for_health());
}

TEST_F(WorkerInItsEnvironment, DoesNotStartWithoutItsServerEnvironment) {
  SetEnvironment none("SERVER_ENVIRONMENT", std::nullopt);
  auto worker = Worker::start_up({.folder = "service/job/some_job"});
  ASSERT_FALSE(worker);
  EXPECT_TRUE(worker.error().message().contains("SERVER_ENVIRONMENT"));
}

TEST_F(WorkerInItsEnvironment, UsesTheLogFilterInItsSettingsFile) {
  SetEnvironment none("LOG_FILTER", std::nullopt);
  auto file = TemporaryFile::create("LOG_FILTER=error").value();
  EXPECT_TRUE(Worker::start_up({.folder = "service/job/some_job", .settings_file = file.path().native()}));
  EXPECT_FALSE(logging::is_enabled(LogLevel::Warn, "some_job"));
  // The filter applies to the whole process, so later tests would log only errors without this.
  logging::set_filter("info");
}

TEST(WorkerInAContainer, CanBeStoppedWhileItStarts) {
  for (auto settings_file : {"", ".env-missing"}) {
    // The first process of a namespace ignores a signal for which it has no handler. So this ends
    // with 128 + 15 = 143 only if start_up() installs its handlers before it tries to connect.
    auto status = status_of_first_process_after(SIGTERM, [&] {
      // Without connections, this fails after the first steps.
      (void)Worker::start_up(
          {.folder = "service/job/some_job", .settings_file = settings_file, .mysql_connections = 0});
    });
    if (!status) GTEST_SKIP() << "this machine doesn't allow a new process namespace";
    EXPECT_EQ(*status, 128 + SIGTERM) << settings_file;
  }
}
