/*
 * Turns GET requests into calls on the audio player. A table ties the two routes of each alert to
 * the configuration fields that hold its sounds, and build_application registers two handlers per
 * row besides the help page, stop and state. The handlers share one constant ServerState; what is
 * playing is asked of the player and not stored here.
 */
#include "tools/servers/chime_server/endpoints/endpoints.h"

#include "lib/http_server/access_log.h"
#include "lib/json/json.h"

namespace {

// The pointers to members let the same two functions serve each alert: config.*alert.sound reads
// the field that the row names. The key appears in the 404 text, and the name becomes the name of
// the loop.
struct Alert {
  std::string_view name, once_path, loop_path, key;
  NotifyConfig::Path NotifyConfig::* sound;
  NotifyConfig::Paths NotifyConfig::* extra_sounds;
};

constexpr Alert alerts[] = {
    {"beep", "/alert_beep", "/loop_beep", "alert_beep_sound", &NotifyConfig::alert_beep_sound,
     &NotifyConfig::extra_alert_beep_sounds},
    {"done", "/alert_done", "/loop_done", "alert_done_sound", &NotifyConfig::alert_done_sound,
     &NotifyConfig::extra_alert_done_sounds},
    {"await", "/alert_await", "/loop_await", "alert_await_user_input_sound",
     &NotifyConfig::alert_await_user_input_sound, &NotifyConfig::extra_alert_await_sounds},
};

// Holds the schedules after their fallbacks have been applied, not the optional settings from the
// file.
struct ConfigSummary {
  NotifyConfig::Path alert_beep_sound, alert_done_sound, alert_await_user_input_sound;
  size_t extra_alert_beep_count, extra_alert_done_count, extra_alert_await_count;
  std::vector<uint64_t> gap_schedule_millis, jitter_schedule_millis, escalate_waits_secs;
};

struct StateResponse {
  EngineStatus audio;
  ConfigSummary config;
};

http::Response ok() { return {.body = "ok\n"}; }

http::Response not_configured(const Alert& alert) {
  return {.status = 404, .body = fmt::format("{} not configured\n", alert.key)};
}

http::Response play_once_or_404(const ServerState& state, const Alert& alert) {
  const auto& sound = state.config.*alert.sound;
  if (!sound) return not_configured(alert);
  state.audio.play_once(*sound);
  return ok();
}

// The main sound is required. Extra sounds alone do not start a loop, but lead to the same 404 as
// no sounds.
http::Response play_loop_or_404(const ServerState& state, const Alert& alert) {
  const auto& config = state.config;
  if (!(config.*alert.sound)) return not_configured(alert);
  // This must be a copy, since the configuration is constant and shared between requests. The main
  // sound goes in front: a.wav with the extras b.wav and c.wav gives a.wav, b.wav, c.wav.
  auto sounds = config.*alert.extra_sounds;
  sounds.insert(sounds.begin(), *(config.*alert.sound));
  state.audio.play_loop({std::string(alert.name), sounds, config.gap_schedule_millis(), config.jitter_schedule_millis(),
                         config.escalate_waits_secs()});
  return ok();
}

http::Response stop_handler(const ServerState& state) {
  state.audio.stop_all();
  return ok();
}

http::Response state_handler(const ServerState& state) {
  const auto& config = state.config;
  auto list = [](const auto& numbers) { return std::vector(numbers.begin(), numbers.end()); };
  ConfigSummary summary{config.alert_beep_sound,
                        config.alert_done_sound,
                        config.alert_await_user_input_sound,
                        config.extra_alert_beep_sounds.size(),
                        config.extra_alert_done_sounds.size(),
                        config.extra_alert_await_sounds.size(),
                        list(config.gap_schedule_millis()),
                        list(config.jitter_schedule_millis()),
                        list(config.escalate_waits_secs())};
  return {.headers = {{"Content-Type", "application/json"}},
          .body = json::write(StateResponse{state.audio.status(), summary})};
}

}  // namespace

http::Handler build_application(ServerState state) {
  http::Router router;
  // Each route copies the shared pointer, so the state lives on after this function has returned.
  // The router is captured by reference, which is enough because get is called only in here.
  auto get = [&, shared = std::make_shared<const ServerState>(std::move(state))](std::string_view path, auto handler) {
    router.add({"GET", path, [=](http::Request&) { return handler(*shared); }, http::OtherMethods::NotFound});
  };
  get("/", [](const ServerState&) { return root_handler(); });
  // The handlers keep a reference to the table row. That works because the table has static
  // storage; a loop variable held by value would be gone when a request arrives.
  for (const Alert& alert : alerts) {
    get(alert.once_path, [&alert](const ServerState& state) { return play_once_or_404(state, alert); });
    get(alert.loop_path, [&alert](const ServerState& state) { return play_loop_or_404(state, alert); });
  }
  get("/stop", stop_handler);
  get("/state", state_handler);
  return http::wrap({http::access_log(R"(%a "%r" %s %b "%{Referer}i" "%{User-Agent}i" %T)")}, router);
}
