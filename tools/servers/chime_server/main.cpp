// Plays alert sounds on a developer's machine, so that long-running agents can call for a person.
#include "lib/bootstrap/bootstrap.h"
#include "lib/easyenv/logging.h"
#include "lib/easyenv/variable.h"
#include "lib/jobs_common/stop_flag.h"
#include "lib/log/log.h"
#include "tools/servers/chime_server/endpoints/endpoints.h"

static Result<void> run() {
  easyenv::init_env_logger("info");
  auto address = read_variable("HTTP_BIND_ADDRESS").value_or("127.0.0.1:43110");
  auto config_path = read_variable("NOTIFY_CONFIG_PATH")
                         .value_or(CHIME_SERVER_CHECKOUT "/tools/servers/chime_server/config/notify_config.yaml");
  // A faulty file does not stop the program: the configuration is then empty, and the sound routes
  // answer 404.
  auto config = NotifyConfig::load_or_default(config_path);
  auto player = TRY(spawn_audio_player());
  StopFlag stop_flag;
  set_on_stop_signals(stop_flag);

  log_info("chime-server listening on http://{}", address);
  auto server = TRY(http::Server::bind({.address = address, .workers = 1}, build_application({player.handle, config})));
  log_info("Listening on {}", server.address());
  // This thread is busy in server.run() below, so another one waits for the signal and stops the
  // server. It is declared after the flag and the server, so it is joined before either is
  // destroyed.
  std::jthread stopper([&] {
    stop_flag.wait();
    server.stop(std::chrono::seconds(0));
  });
  server.run();
  log_info("server stopped; shutting down audio engine");
  return {};
}

int main() { return exit_status_of(run()); }
