#pragma once
// Ann, who has credits, has things made by the running server and waits for them.
#include <gtest/gtest.h>

#include "tests/end_to_end/running_server.h"

class GenerationFixture : public testing::Test {
 protected:
  static constexpr uint64_t credits = 10'000;
  GenerationFixture();

  InferenceJobToken generate(std::string_view model, std::string_view prompt);
  // The fields are those after the idempotency token.
  InferenceJobToken generate_unified(std::string_view kind, std::string_view fields);
  // What has become of the job when it has ended.
  std::string outcome(const InferenceJobToken& job);
  // As clients do: by the link in the job's status.
  std::string fetch_result(const InferenceJobToken& job);
  // A file in her library with these bytes, as if she had uploaded it.
  MediaFileToken upload_picture(std::string_view png);
  uint64_t balance();

  RunningServer server;
  UserToken ann = make_user(server.db);

 private:
  InferenceJobToken order(std::string_view path, std::string body);
};
