/*
 * Builds the flags from environment variables. Boolean switches are off unless set, and the two
 * alert texts are optional. Only the refresh interval is read through TRY, so an error there is
 * returned to the caller in place of the flags.
 */
#include "service/web/lumora_web/state/static_feature_flags.h"

#include "lib/easyenv/env.h"

Result<StaticFeatureFlags> StaticFeatureFlags::from_environment() {
  auto flag = [](const char* name) { return get_env_bool_or_default(name, false); };
  // The fallback of 15 seconds repeats the member's default in the header, so change both
  // together.
  auto refresh_interval = TRY(get_env_num<uint64_t>("FF_FRONTEND_PENDING_INFERENCE_REFRESH_INTERVAL_MILLIS", 15'000));
  return StaticFeatureFlags{
      .global_429_pushback_filter_enabled = flag("FF_GLOBAL_429_PUSHBACK_FILTER_ENABLED"),
      .status_alert_category = get_env_string_optional("FF_STATUS_ALERT_CATEGORY"),
      .status_alert_custom_message = get_env_string_optional("FF_STATUS_ALERT_CUSTOM_MESSAGE"),
      .force_session_studio_flag = flag("FF_FORCE_SESSION_STUDIO_FLAG"),
      .force_session_vst_flag = flag("FF_FORCE_SESSION_VST_FLAG"),
      .switch_tts_to_model_weights = flag("FF_SWITCH_TTS_TO_MODEL_WEIGHTS"),
      .disable_tts_model_list_endpoint = flag("FF_DISABLE_TTS_MODEL_LIST_ENDPOINT"),
      .disable_inference_queue_length_endpoint = flag("FF_DISABLE_INFERENCE_QUEUE_LENGTH_ENDPOINT"),
      .frontend_pending_inference_refresh_interval_millis = refresh_interval,
  };
}
