#pragma once
#include <array>
#include <filesystem>
#include <optional>
#include <vector>

// The keys of the YAML file. config/notify_config.yaml explains them.
struct NotifyConfig {
  using Path = std::optional<std::string>;
  using Paths = std::vector<std::string>;
  using Number = std::optional<uint64_t>;

  Path alert_beep_sound, alert_done_sound, alert_await_user_input_sound;
  Paths extra_alert_beep_sounds, extra_alert_done_sounds, extra_alert_await_sounds;
  Number loop_alert_timeout_millis, loop_alert_timeout_millis_1, loop_alert_timeout_millis_2,
      loop_alert_timeout_millis_3;
  Number loop_alert_jitter_millis, loop_alert_jitter_millis_1, loop_alert_jitter_millis_2, loop_alert_jitter_millis_3;
  Number escalate_wait_1, escalate_wait_2, escalate_wait_3;

  // Loads the file. If it contains any error, logs a warning and returns an empty configuration.
  static NotifyConfig load_or_default(const std::filesystem::path& file);

  std::array<uint64_t, 4> gap_schedule_millis() const;  // for stages 0 to 3
  std::array<uint64_t, 4> jitter_schedule_millis() const;
  std::array<uint64_t, 3> escalate_waits_secs() const;  // the time until stages 1 to 3
};
