#include "lib/bootstrap/bootstrap.h"

#include <gtest/gtest.h>

#include <fstream>

#include "tests/testing/support.h"

namespace fs = std::filesystem;

TEST(Bootstrap, KnowsTheEnvironmentsByEightTexts) {
  for (auto text : {"dev", "DEV", "development", "DEVELOPMENT"})
    EXPECT_EQ(from_str<ServerEnvironment>(text), ServerEnvironment::Development);
  for (auto text : {"prod", "PROD", "production", "PRODUCTION"})
    EXPECT_EQ(from_str<ServerEnvironment>(text), ServerEnvironment::Production);
  for (auto text : {"Production", "staging", " dev", ""}) EXPECT_FALSE(from_str<ServerEnvironment>(text)) << text;
}

class BootstrapFiles : public testing::Test {
 protected:
  fs::path folder = fs::temp_directory_path() / fmt::format("bootstrap_test.{}", getpid());

  void SetUp() override {
    fs::create_directories(folder);
    for (auto name : {"SERVER_ENVIRONMENT", "BOOTSTRAP_TEST_A", "BOOTSTRAP_TEST_B"}) unsetenv(name);
    write("common", "BOOTSTRAP_TEST_A=common");
    write("development", "BOOTSTRAP_TEST_A=development\nBOOTSTRAP_TEST_B=development");
    write("production", "BOOTSTRAP_TEST_B=production");
  }
  void TearDown() override {
    unsetenv("SERVER_ENVIRONMENT");
    fs::remove_all(folder);
  }
  void write(std::string_view kind, std::string_view text) {
    std::ofstream(folder / fmt::format("test-app.{}.env", kind)) << text << "\n";
  }
  Result<ContainerEnvironment> run() {
    return bootstrap({.application_name = "test-app", .config_directories = {"./nowhere", folder}});
  }
};

TEST_F(BootstrapFiles, LoadsTheFilesOfItsEnvironment) {
  auto container = run();
  ASSERT_TRUE(container);
  EXPECT_EQ(container->server_environment, ServerEnvironment::Development);
  EXPECT_EQ(container->cluster_name, "unknown-cluster");
  EXPECT_FALSE(container->hostname.empty());
  EXPECT_STREQ(std::getenv("BOOTSTRAP_TEST_A"), "common");
  EXPECT_STREQ(std::getenv("BOOTSTRAP_TEST_B"), "development");
}

TEST_F(BootstrapFiles, LeavesTheOtherEnvironmentsFilesAlone) {
  setenv("SERVER_ENVIRONMENT", "PROD", 1);
  write("development", "this is no line");
  auto container = run();
  ASSERT_TRUE(container);
  EXPECT_EQ(container->server_environment, ServerEnvironment::Production);
  EXPECT_STREQ(std::getenv("BOOTSTRAP_TEST_B"), "production");
}

TEST_F(BootstrapFiles, TellsLibrariesTheTemporaryFolder) {
  SetEnvironment ours("TEMP_DIR", std::nullopt), theirs("TMPDIR", "/small");
  write("common", "TEMP_DIR=/large");
  ASSERT_TRUE(run());
  EXPECT_STREQ(std::getenv("TMPDIR"), "/large");
}

TEST_F(BootstrapFiles, FailsOnABadFileOrEnvironment) {
  write("common", "this is no line");
  EXPECT_EQ(run().error().message(), "InitError::DotEnvError");
  setenv("SERVER_ENVIRONMENT", "Prod", 1);
  EXPECT_EQ(run().error().message(), "couldn't parse environment: \"Prod\"");
}
