#pragma once
// The health endpoint of a worker that a test has started:
//
//   Health health;
//   RunningProgram job("some_job", {{"HTTP_BIND_ADDRESS", health.address}});
//   EXPECT_TRUE(health.eventually_returns(200)) << job.log();
#include "lib/http_client/http_client.h"
#include "lib/http_server/http_server.h"
#include "tests/testing/eventually.h"

struct Health {
  // The server is destroyed immediately, so its port is free again.
  std::string address = http::Server::bind({.address = "127.0.0.1:0"}, {}).value().address();

  bool eventually_returns(int status, std::string_view text = "") const {
    return eventually([&] {
      auto health = http::fetch({.url = "http://" + address + "/_status"});
      return health && health->status == status && health->body.contains(text);
    });
  }
};
