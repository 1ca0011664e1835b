/*
 * Keeps the shared model_token_to_info filled from two database lists, one after the other. Each
 * list passes through take_over, whose result decides whether the round goes on and how long the
 * loop then sleeps.
 */
#include "lib/easyenv/env.h"
#include "lib/log/log.h"
#include "schema/database/mysql_queries/queries/model_weights/model_weights.h"
#include "schema/database/mysql_queries/queries/voice_conversion/voice_conversion_models.h"
#include "service/web/lumora_web/threads/background_tasks.h"

using namespace mysql_queries;
using namespace std::chrono_literals;

// The member pointer lets one function serve both record types, whose type fields have different
// names and types but both convert to ModelInfo.
template <class Model, class Type>
static bool take_over(const ServerState& state, std::string_view kind, Result<std::vector<Model>, DatabaseError> models,
                      Type Model::* type) {
  if (!models) {
    log_error("Error polling {} token info: {}", kind, models.error().display());
    return false;
  }
  std::map<std::string, ModelInfo> by_token;
  // If a token occurs twice in the list, emplace keeps the first entry.
  for (auto& model : *models) by_token.emplace(std::move(model.token.text), model.*type);
  state.model_token_to_info.add(std::move(by_token));
  return true;
}

void poll_model_token_info(const ServerState& state) {
  auto startup = get_env_duration_seconds_or_default("POLL_MODEL_TOKEN_STARTUP_WAIT_DURATION_SECS", 5s);
  auto between = get_env_duration_seconds_or_default("POLL_MODEL_TOKEN_BETWEEN_WAIT_DURATION_SECS", 2s);
  auto after_error = get_env_duration_seconds_or_default("POLL_MODEL_TOKEN_ERROR_WAIT_DURATION_SECS", 60s);
  auto interval = get_env_duration_seconds_or_default("POLL_MODEL_TOKEN_INTERVAL_SECS", 600s);
  runtime::sleep_for(startup);
  for (;;) {
    bool taken =
        take_over(state, "model weight", list_model_weight_info_lite(state.mysql), &ModelWeightInfoLite::weights_type);
    // After an error the second query is skipped, and the loop waits after_error before it starts
    // again with the first list. The short pause between the queries applies only on success.
    if (taken) {
      runtime::sleep_for(between);
      taken = take_over(state, "voice conversion model", list_voice_conversion_model_info_lite(state.mysql),
                        &VoiceConversionModelInfoLite::model_type);
    }
    runtime::sleep_for(taken ? interval : after_error);
  }
}
