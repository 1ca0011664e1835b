// Lists of voices. Only their creator sees those that aren't public.
#include <set>

#include "lib/log/log.h"
#include "schema/database/elasticsearch_schema/search_tts_models.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/tts/tts_models.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/state/cached_voice_list.h"
#include "service/web/lumora_web/state/server_state.h"

namespace {

// Without a session just public voices pass. A creator also sees their own voices of any other
// visibility, but staff get no exception here.
bool is_listed_for(const std::optional<SessionUserRecord>& user, Visibility visibility, std::string_view creator) {
  return visibility == Visibility::Public || (user && user->user_token.text == creator);
}

// ---- All voices ----

struct ListTtsModelsSuccessResponse {
  bool success = true;
  std::vector<TtsModelRecordForResponse> models;
};

// Filters the shared voice list for the viewer and writes the JSON itself, so that both steps run
// off the request's thread.
Result<JsonReply<ListTtsModelsSuccessResponse>, CommonWebError> list_tts_models(Call& call) {
  const ServerState& server = call.server;
  ListTtsModelsSuccessResponse response;
  // Checked before the list or session is loaded, so switching the endpoint off also saves that
  // work. The body still has success set to true and no voices, so the status is what tells
  // clients.
  if (server.feature_flags.disable_tts_model_list_endpoint) return JsonReply(response, 429);
  auto voices = TRY(server.voice_list->get(server.mysql, server.feature_flags.switch_tts_to_model_weights));
  auto user = TRY(find_user_session(call));
  // Offloaded, because there are thousands of voices.
  return json_response(runtime::offload(runtime::Effort::Long, [&] {
    // Copies the matching voices, leaving the shared list unchanged for other requests. The lambda
    // holds references to locals, so it must finish before this function returns.
    for (const auto& voice : *voices)
      if (is_listed_for(user, voice.creator_set_visibility, voice.creator_user_token)) response.models.push_back(voice);
    return json::write(response);
  }));
}

// ---- Search by title ----

struct SearchTtsModelsRequest {
  std::string search_term;
};

struct TtsModel {
  std::string model_token;
  UserToken creator_user_token;
  std::string creator_username, creator_display_name;
  std::string title, ietf_language_tag, ietf_primary_language_subtag;
  Visibility creator_set_visibility;
  DateTime created_at, updated_at;
};

struct SearchTtsModelsSuccessResponse {
  bool success = true;
  std::vector<TtsModel> models;
};

// Takes hits from Elasticsearch, then checks them against MySQL before showing them. Hits keep the
// order of the search.
Result<SearchTtsModelsSuccessResponse, CommonWebError> search_tts_models(Call& call, SearchTtsModelsRequest request) {
  auto hits = elasticsearch_schema::search_tts_models(call.server.elasticsearch, request.search_term, std::nullopt);
  if (!hits) {
    log_error("Searching error: {}", hits.error().debug());
    return fail(hits.error());
  }
  // Anyone may search, even with an invalid cookie.
  auto user = find_user_session(call).value_or(std::nullopt);
  std::vector<std::string> tokens;
  for (const auto& hit : *hits) tokens.push_back(hit.token);
  // The index may not know yet that a voice was made private or deleted.
  auto viewer = user.transform([](const auto& session) { return session.user_token; });
  // If this query fails, the search fails too instead of showing hits that were not checked.
  auto unlisted = TRY(mysql_queries::log_failure(
      LogLevel::Warn, "Query error", mysql_queries::filter_unlisted_tts_models(call.server.mysql, tokens, viewer)));
  SearchTtsModelsSuccessResponse response;
  // Holds views into the strings of unlisted and hits, so both must stay alive and unchanged while
  // the set is in use.
  std::set<std::string_view> skipped(unlisted.begin(), unlisted.end());
  for (const auto& hit : *hits) {
    // Inserting fails for an unlisted token and for one already seen, so one test covers both.
    // With hits A, B, A and B unlisted, the first A is kept and the other two are dropped.
    bool is_first = skipped.insert(hit.token).second;
    // Checks the visibility in the index as well, so a voice must pass both sources to be shown.
    if (is_first && is_listed_for(user, hit.creator_set_visibility, hit.creator_user_token.text))
      response.models.push_back({hit.token, hit.creator_user_token, hit.creator_username, hit.creator_display_name,
                                 hit.title, hit.ietf_language_tag, hit.ietf_primary_language_subtag,
                                 hit.creator_set_visibility, hit.created_at, hit.updated_at});
  }
  return response;
}

}  // namespace

http::Response list_tts_models_handler(Call& call) { return answer(call, list_tts_models); }
http::Response search_tts_models_handler(Call& call) { return answer(call, search_tts_models); }
