#pragma once
// The tasks that the server runs in the background, for as long as the process lives.
#include <thread>

#include "lib/runtime/runtime.h"
#include "service/web/lumora_web/state/server_state.h"

class BackgroundTasks {
 public:
  explicit BackgroundTasks(const ServerState& state);
  ~BackgroundTasks();  // sends the last metrics and logs refunds that are still owed; all other tasks just stop

 private:
  const ServerState& state_;
  MetricsCollector metrics_;
  runtime::Parker metrics_sent_;
  runtime::Loop& loop_;
  std::thread thread_;
};

// These functions never return.
void expire_login_challenges_regularly(const ServerState& state);
void check_database_health(const ServerState& state);
void poll_ip_bans(const ServerState& state);
void poll_model_token_info(const ServerState& state);

// Runs one check. While the database doesn't respond, reports a failure each time that `patience` has passed.
void check_database_health_once(const ServerState& state, std::chrono::seconds patience = std::chrono::seconds(10));
