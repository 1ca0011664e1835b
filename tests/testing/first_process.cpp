#include "tests/testing/first_process.h"

#include <gtest/gtest.h>
#include <sched.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>

std::optional<int> status_of_first_process_after(int signal_number, const std::function<void()>& start) {
  constexpr int not_allowed = 255;
  int ready[2];
  EXPECT_EQ(pipe(ready), 0);
  pid_t host = fork();
  if (host == 0) {
    if (unshare(CLONE_NEWUSER | CLONE_NEWPID) != 0) _exit(not_allowed);
    pid_t first = fork();
    if (first < 0) _exit(not_allowed);
    if (first == 0) {
      start();
      (void)!write(ready[1], "", 1);
      sleep(30);  // returns only if the signal is ignored
      _exit(0);
    }
    // Only the first process has the writing end now, so read() also returns if that process crashes.
    close(ready[1]);
    char nothing;
    (void)!read(ready[0], &nothing, 1);
    kill(first, signal_number);
    int status = 0;
    waitpid(first, &status, 0);
    _exit(WEXITSTATUS(status));
  }
  close(ready[1]);
  int status = 0;
  waitpid(host, &status, 0);
  close(ready[0]);
  if (WEXITSTATUS(status) == not_allowed) return std::nullopt;
  return WEXITSTATUS(status);
}
