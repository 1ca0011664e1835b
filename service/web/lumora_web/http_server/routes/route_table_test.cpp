#include <gtest/gtest.h>

#include "service/web/lumora_web/testing/test_server.h"

TEST(RouteTable, RespondsToOtherMethodsAsTheRowSays) {
  struct {
    std::string method, path;
    int status;
    std::optional<std::string_view> allowed = {};
  } cases[] = {
      {"HEAD", "/v1/weights/search", 200},
      {"HEAD", "/v1/webhooks/fal", 200},
      {"DELETE", "/v1/tags/media_file", 404},
      {"DELETE", "/v1/tags/media_files", 404},
      {"GET", "/v1/login_challenges/poll", 404},
      {"HEAD", "/v1/login_challenges/poll", 404},
      {"HEAD", "/v1/weights/list", 404},
      {"POST", "/v1/weights/list_featured", 404},
      {"HEAD", "/v1/internal/minimax_jobs/obtain_job", 405, "POST"},
      {"HEAD", "/v1/media_files/visibility/x", 405, "POST"},
      {"HEAD", "/v1/weights/weight/x", 405, "GET, POST, DELETE"},
      // A placeholder in a similar route would match these paths.
      {"DELETE", "/v1/tags/list", 405, "GET, HEAD"},
      {"GET", "/v1/character/create", 405, "POST, HEAD"},
  };
  TestServer server;
  for (const auto& [method, path, status, allowed] : cases) {
    auto response = server.ask(method, path);
    EXPECT_EQ(response.status, status) << method << " " << path;
    EXPECT_EQ(response.headers.get("Allow"), allowed) << method << " " << path;
  }
}
