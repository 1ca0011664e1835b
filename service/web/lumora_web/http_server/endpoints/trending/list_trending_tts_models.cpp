/*
 * Lists trending TTS model tokens, grouped first by primary language subtag and then by time
 * window. One MySQL query supplies flat rows, and a loop files each row's token into nested maps
 * that become the response. A failed query is logged and returned as an error.
 */
#include "lib/log/log.h"
#include "schema/database/mysql_queries/queries/tts/tts_models.h"
#include "service/web/lumora_web/http_server/answer.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"
#include "service/web/lumora_web/state/server_state.h"

using ModelsByWindow = std::map<std::string, std::vector<std::string>>;

namespace {

struct ListTrendingTtsModelsResponse {
  bool success = true;
  ModelsByWindow top_trending;  // always empty
  std::map<std::string, ModelsByWindow> top_trending_by_language_code;
};

Result<ListTrendingTtsModelsResponse, CommonWebError> list_trending_tts_models(Call& call) {
  auto models = mysql_queries::list_trending_tts_models(call.server.mysql);
  if (!models) {
    log_error("Query error: {}", models.error().display());
    return fail(CommonWebError(models.error()));
  }
  ListTrendingTtsModelsResponse response;
  // The index operators create a language or window on first use, so neither exists without a
  // token. Rows that share both keep their query order.
  for (auto& model : *models)
    response.top_trending_by_language_code[model.ietf_primary_language_subtag][std::string(to_str(model.window_name))]
        .push_back(std::move(model.model_token));
  return response;
}

}  // namespace

http::Response list_trending_tts_models_handler(Call& call) { return answer(call, list_trending_tts_models); }
