/*
 * Tests the parsing and choosing on a fixed listing, and the deletion rounds and the whole program
 * against a scripted kubectl. A test that reaches kubectl must first install a script with
 * kubectl_does(), and can then read the recorded commands with calls().
 */
#include <gmock/gmock.h>

#include <ranges>

#include "cli/production/pod-reaper/delete_pods_threaded.h"
#include "cli/production/pod-reaper/list_pods.h"
#include "lib/files/filesys/filesys.h"
#include "lib/files/list_file.h"
#include "lib/files/scoped_temp_dir.h"
#include "tests/testing/running_program.h"
#include "tests/testing/support.h"
#include "tests/testing/test_database.h"

namespace fs = std::filesystem;
using namespace std::chrono_literals;
using testing::HasSubstr;

// The first line has too few columns for a row. Of the five pods, "starting" has a status that
// isn't listed, and "lower" has one that differs from a listed one only in case.
static constexpr std::string_view listing = R"(A notice
NAME      READY   STATUS             RESTARTS      AGE
serving   1/1     Running            0             2d
crashing  0/1     CrashLoopBackOff   3 (2m ago)    5h
starting  0/1     Init:0/1           0             1s
done      0/1     Completed          0             9d
lower     0/1     error              0             9d
)";

// Puts a script named kubectl first in PATH, which records the arguments of each call.
class PodReaper : public testing::Test {
 protected:
  ScopedTempDir folder = must(ScopedTempDirCreator::auto_setup().new_tempdir("kubectl"));
  // Declared after the folder, because members are initialized in this order and the value needs
  // the folder's path.
  SetEnvironment search_path{"PATH", fmt::format("{}:{}", folder.path().string(), getenv("PATH"))};

  void kubectl_does(std::string_view script) {
    auto file = folder.path() / "kubectl";
    // $0 is the path of the script, so the record lies beside it as kubectl.calls. It is written
    // before the test's own commands, so calls that fail are recorded too.
    must(filesys::file_write_bytes(file, fmt::format("#!/bin/sh\necho \"$*\" >>\"$0.calls\"\n{}\n", script)));
    fs::permissions(file, fs::perms::owner_all);
  }
  std::vector<std::string> calls() const { return must(read_list_file(folder.path() / "kubectl.calls")); }
};

TEST_F(PodReaper, ChoosesByTheExactStatus) {
  auto pods = parse_pod_status_output(listing);
  ASSERT_EQ(pods.size(), 5u);
  EXPECT_EQ(pods[1].restarts, "3 (2m ago)");
  EXPECT_EQ(pods[1].age, "5h");
  EXPECT_THAT(list_pods_to_delete(pods), testing::ElementsAre("crashing", "done"));
  EXPECT_TRUE(parse_pod_status_output("").empty());
}

// The fake deletion exits with 1, and the program must succeed nevertheless.
TEST_F(PodReaper, DeletesWhatItHasListed) {
  // The tool pauses after a quick command, so this one takes half a second.
  kubectl_does(fmt::format("[ $1 = get ] && echo '{}' && exit; sleep 0.5; exit 1", listing));
  auto ended = run_program("pod_reaper", {});
  EXPECT_TRUE(ended.is_success());
  EXPECT_TRUE(ended.error_output.ends_with("Done!\n")) << ended.error_output;
  auto made = calls();
  // One listing, then six threads with five rounds each, because two names never fill a batch of
  // 30.
  ASSERT_EQ(made.size(), 1 + 6 * 5u);
  EXPECT_EQ(made[0], "get pods");
  // Batches are drawn at random, so both orders are right.
  EXPECT_THAT(std::vector(made.begin() + 1, made.end()),
              testing::Each(testing::AnyOf("delete pods crashing done", "delete pods done crashing")));
}

TEST_F(PodReaper, OnlyPrintsHelpWhenAskedForIt) {
  kubectl_does("");
  for (const char* argument : {"-h", "--help"}) {
    auto ended = run_program("pod_reaper", {}, {"now", argument});
    EXPECT_EQ(ended.code, 0);
    EXPECT_THAT(ended.output, HasSubstr("deletes the pods"));
  }
  // The first call would create this file, so its absence shows that kubectl never ran.
  EXPECT_FALSE(fs::exists(folder.path() / "kubectl.calls"));
}

TEST_F(PodReaper, StopsAfterEveryPodWasTried) {
  kubectl_does("");
  std::vector<std::string> names;
  for (int i = 0; i < 300; ++i) names.push_back(fmt::format("pod-{}", i));
  // This kubectl returns at once, so the default pause would add five seconds to each round.
  delete_pods_threaded(names, 0ms);

  std::set<std::string> words;
  for (const auto& call : calls()) {
    // Each name has one dash, and "delete" and "pods" have none, so 30 dashes mean a full batch.
    EXPECT_EQ(std::ranges::count(call, '-'), 30);
    for (auto word : std::views::split(call, ' ')) words.emplace(std::string_view(word));
  }
  // The 300 names and the two words of the command make 302. Random batches reach every name,
  // because full rounds aren't limited while untried names remain.
  EXPECT_EQ(words.size(), names.size() + 2);
}

TEST_F(PodReaper, FailsIfTheClusterDoesNotRespond) {
  kubectl_does("echo 'You must be logged in' >&2; exit 1");
  auto ended = run_program("pod_reaper", {});
  EXPECT_EQ(ended.code, 1);
  EXPECT_THAT(ended.error_output, HasSubstr("Error: kubectl get pods failed (exit status: 1): You must be logged in"));
  // With no names, each thread gets an empty batch and leaves, so the listing remains the only
  // call.
  delete_pods_threaded({});
  EXPECT_THAT(calls(), testing::ElementsAre("get pods"));
}
