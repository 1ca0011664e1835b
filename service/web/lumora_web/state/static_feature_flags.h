/*
 * Carries the switches as plain values whose defaults leave every boolean off. The static
 * from_environment returns either a complete set or an error.
 */
#pragma once
// Switches that operators set before the server starts.
#include <cstdint>
#include <optional>
#include <string>

#include "lib/result/result.h"

struct StaticFeatureFlags {
  bool global_429_pushback_filter_enabled = false;
  std::optional<std::string> status_alert_category, status_alert_custom_message;
  bool force_session_studio_flag = false, force_session_vst_flag = false;
  bool switch_tts_to_model_weights = false;
  bool disable_tts_model_list_endpoint = false, disable_inference_queue_length_endpoint = false;
  // In milliseconds. This default applies only to a StaticFeatureFlags built without
  // from_environment, which passes its own.
  uint64_t frontend_pending_inference_refresh_interval_millis = 15'000;

  static Result<StaticFeatureFlags> from_environment();
};
