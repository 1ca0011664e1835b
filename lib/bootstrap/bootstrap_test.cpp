/*
 * Runs bootstrap() inside the test process on small configuration files in a temporary folder,
 * then checks the variables, the log and the returned container. Each run changes state of the
 * whole process, namely environment variables, the log filter and the descriptor limit, so the
 * fixture and the tests put it back. The test of stop signals needs a process of its own, because
 * the handlers are only installed in process 1.
 */
#include "lib/bootstrap/bootstrap.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

#include <csignal>
#include <fstream>

#include "lib/log/log.h"
#include "tests/testing/first_process.h"
#include "tests/testing/support.h"

namespace fs = std::filesystem;

TEST(Bootstrap, AcceptsEightNamesForTheEnvironments) {
  for (auto text : {"dev", "DEV", "development", "DEVELOPMENT"})
    EXPECT_EQ(from_str<ServerEnvironment>(text), ServerEnvironment::Development);
  for (auto text : {"prod", "PROD", "production", "PRODUCTION"})
    EXPECT_EQ(from_str<ServerEnvironment>(text), ServerEnvironment::Production);
  for (auto text : {"Production", "staging", " dev", ""}) EXPECT_FALSE(from_str<ServerEnvironment>(text)) << text;
}

class BootstrapFiles : public testing::Test {
 protected:
  // The process ID keeps test programs that run at the same time out of each other's files.
  fs::path folder = fs::temp_directory_path() / fmt::format("bootstrap_test.{}", getpid());
  // These restore the variables that the files set.
  SetEnvironment unset[6] = {{"SERVER_ENVIRONMENT", std::nullopt}, {"BOOTSTRAP_TEST_A", std::nullopt},
                             {"BOOTSTRAP_TEST_B", std::nullopt},   {"LOG_FILTER", std::nullopt},
                             {"K8S_CLUSTER_NAME", std::nullopt},   {"IS_ON_PREM", std::nullopt}};

  void SetUp() override {
    fs::create_directories(folder);
    // The files overlap on purpose: the value of A tells whether the common file won over the
    // development file, and the value of B tells which environment was loaded.
    write("common", "BOOTSTRAP_TEST_A=common");
    write("development", "BOOTSTRAP_TEST_A=development\nBOOTSTRAP_TEST_B=development");
    write("production", "BOOTSTRAP_TEST_B=production");
  }
  void TearDown() override {
    logging::set_filter("info");
    fs::remove_all(folder);
  }
  // Replaces the whole file, so a test that rewrites "common" also drops its BOOTSTRAP_TEST_A.
  void write(std::string_view kind, std::string_view text) {
    std::ofstream(folder / fmt::format("test-app.{}.env", kind)) << text << "\n";
  }
  Result<ContainerEnvironment> run() {
    // The first directory doesn't exist and must be skipped without an error.
    return bootstrap({.application_name = "test-app", .config_directories = {"./nowhere", folder}});
  }
};

TEST_F(BootstrapFiles, LoadsTheFilesOfItsEnvironment) {
  auto container = run();
  ASSERT_TRUE(container);
  EXPECT_EQ(container->server_environment, ServerEnvironment::Development);
  EXPECT_EQ(container->cluster_name, "unknown-cluster");
  EXPECT_FALSE(container->hostname.empty());
  // The common file is loaded first, and the development file doesn't overwrite what is already
  // set.
  EXPECT_STREQ(std::getenv("BOOTSTRAP_TEST_A"), "common");
  EXPECT_STREQ(std::getenv("BOOTSTRAP_TEST_B"), "development");
}

TEST_F(BootstrapFiles, IgnoresTheFilesOfTheOtherEnvironment) {
  SetEnvironment production("SERVER_ENVIRONMENT", "PROD");
  // This line would make the run fail if the file were read.
  write("development", "this is no line");
  auto container = run();
  ASSERT_TRUE(container);
  EXPECT_EQ(container->server_environment, ServerEnvironment::Production);
  EXPECT_STREQ(std::getenv("BOOTSTRAP_TEST_B"), "production");
}

TEST_F(BootstrapFiles, SetsTmpdirForLibraries) {
  // Without `ours`, the TEMP_DIR that the file sets would remain for later tests.
  SetEnvironment ours("TEMP_DIR", std::nullopt), theirs("TMPDIR", "/small");
  write("common", "TEMP_DIR=/large");
  ASSERT_TRUE(run());
  EXPECT_STREQ(std::getenv("TMPDIR"), "/large");
}

TEST_F(BootstrapFiles, LetsTheCommonFileChooseTheEnvironmentAndItsFiles) {
  write("common", "SERVER_ENVIRONMENT=production");
  EXPECT_EQ(run().value().server_environment, ServerEnvironment::Production);
  // Unset, because the new common file no longer has it and the development file, which does, was
  // not read.
  EXPECT_STREQ(std::getenv("BOOTSTRAP_TEST_A"), nullptr);
  EXPECT_STREQ(std::getenv("BOOTSTRAP_TEST_B"), "production");
}

TEST_F(BootstrapFiles, ReadsItsOwnSettingsFromTheLastFileToo) {
  // This file is loaded last, when the development files have already been chosen. Its environment
  // still counts for the result, because bootstrap() reads the variable again at the end. The
  // filter lets through the messages of bootstrap that are checked below, but no warnings of other
  // modules.
  write("development-secrets",
        "SERVER_ENVIRONMENT=prod\nK8S_CLUSTER_NAME=north\nIS_ON_PREM=true\nLOG_FILTER=error,bootstrap=info");
  testing::internal::CaptureStderr();
  EXPECT_TRUE(run());
  auto log = testing::internal::GetCapturedStderr();
  for (auto line : {"Currently deployed in environment: production", "Cluster name: north", "Is on premises? true"})
    EXPECT_TRUE(log.contains(line)) << log;
  EXPECT_FALSE(logging::is_enabled(LogLevel::Warn, "mysql"));
}

TEST_F(BootstrapFiles, FailsOnABadFileOrEnvironment) {
  write("common", "this is no line");
  EXPECT_EQ(run().error().message(), "InitError::DotEnvError");
  // This value is only noticed after the files are loaded, whereas "Prod" below is set beforehand
  // and is rejected before any file is read. Hence the two messages.
  write("common", "SERVER_ENVIRONMENT=nonsense");
  EXPECT_EQ(run().error().message(), "invalid server environment");
  SetEnvironment misspelled("SERVER_ENVIRONMENT", "Prod");
  EXPECT_EQ(run().error().message(), "couldn't parse environment: \"Prod\"");
}

TEST_F(BootstrapFiles, RaisesTheLimitOnFileDescriptors) {
  rlimit before, after;
  getrlimit(RLIMIT_NOFILE, &before);
  // Lowers only the soft limit, so that there is something to raise. An unprivileged process could
  // not raise the hard limit again.
  rlimit usual{.rlim_cur = before.rlim_max / 2, .rlim_max = before.rlim_max};
  setrlimit(RLIMIT_NOFILE, &usual);
  EXPECT_TRUE(run());
  getrlimit(RLIMIT_NOFILE, &after);
  EXPECT_EQ(after.rlim_cur, before.rlim_max);
  setrlimit(RLIMIT_NOFILE, &before);
}

TEST(Bootstrap, StopSignalsEndTheFirstProcessOfAContainer) {
  for (int number : {SIGINT, SIGTERM}) {
    auto status = status_of_first_process_after(number, end_on_stop_signals);
    if (!status) GTEST_SKIP() << "this machine doesn't allow a new process namespace";
    // For example, 130 for SIGINT (2) and 143 for SIGTERM (15).
    EXPECT_EQ(*status, 128 + number);
  }
}
