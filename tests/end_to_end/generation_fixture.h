#pragma once
// A running server, and the user Ann, who has credits. The functions order generations for her and wait for them.
#include <gtest/gtest.h>

#include "tests/end_to_end/running_server.h"

class GenerationFixture : public testing::Test {
 protected:
  static constexpr uint64_t credits = 10'000;
  GenerationFixture();

  InferenceJobToken generate(std::string_view model, std::string_view prompt);
  // Orders a generation through the unified API. `fields` are the JSON fields after the idempotency token.
  InferenceJobToken generate_unified(std::string_view kind, std::string_view fields);
  // Waits until the job has ended and returns its outcome.
  std::string outcome(const InferenceJobToken& job);
  // Downloads the result from the link in the job's status, like a client.
  std::string fetch_result(const InferenceJobToken& job);
  // Adds a file with these bytes to Ann's library, as if she had uploaded it.
  MediaFileToken upload_picture(std::string_view png);
  uint64_t balance();

  RunningServer server;
  UserToken ann = make_user(server.db);

 private:
  InferenceJobToken order(std::string_view path, std::string body);
};
