#pragma once
// Everything that fal generates takes the same road: who asks, and for what; the charge; the submission; then the rows
// by which fal's webhook finds the job. What makes one endpoint another is data, a GenerationModel, and its handler is
//
//   http::Response nano_banana_multi_function_image_gen_handler(Call& call) { return generate(call, nano_banana); }
#include "api_clients/fal_client/fal_input.h"
#include "lib/log/log.h"
#include "schema/database/mysql_queries/queries/prompt_context_items/prompt_context_items.h"
#include "schema/database/mysql_queries/queries/users/user_sessions/user_sessions.h"
#include "schema/public/enums/models.h"
#include "service/web/lumora_web/http_server/answer.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"
#include "service/web/lumora_web/http_server/endpoints/generate/generation_request.h"

struct Generation;
// What comes before the charge; see generation_steps.h. The first failure answers the request.
using GenerationStep = Result<void, CommonWebError> (*)(Generation& generation);

// Media that a mode can't do without.
enum GenerationMedia : uint8_t { NoMedia = 0, Images = 1, StartFrame = 2, EndFrame = 4 };

struct GenerationMode {
  int needs;
  std::string_view label;  // for the log
  const FalModel& fal_model;
  std::string_view submission;  // what the log calls it when it fails
  CommonGenerationMode recorded_as;
  // For one option, the word that counts here in place of another, or in place of none.
  struct Substitute {
    std::string_view option, word, counts_as;
  } substitute = {};
};

struct GenerationModel {
  CommonModelType type;
  std::string_view request_name;  // as the messages of the JSON reader show it
  std::initializer_list<RequestField> fields;
  std::span<const GenerationStep> first_steps;
  std::initializer_list<GenerationMode> modes;           // the first whose media are there
  uint64_t (*credits)(const FalInput& input) = nullptr;  // the price; free without
  std::optional<bool> audio_when_absent = {};            // what counts when the client doesn't say
  const char* file = __builtin_FILE();                   // whose module the log names
};

// The price that fal's model has for everybody.
inline uint64_t price_of_fal_model(const FalInput& input) { return input.cost_in_cents(); }

http::Response generate(Call& call, const GenerationModel& model);

// A request under way.
struct Generation {
  Call& call;
  const GenerationModel& model;
  GenerationRequest request;
  std::optional<mysql_queries::SessionUserRecord> user;
  std::optional<AnonymousVisitorTrackingToken> visitor;
  std::optional<std::vector<std::string>> image_urls;
  std::optional<std::string> start_frame_url, end_frame_url;
  std::vector<mysql_queries::PromptContextItem> context_items;

  template <class... A>
  void log(LogLevel level, fmt::format_string<const A&...> format, const A&... values) const {
    logging::write_formatted(level, model.file, format, fmt::make_format_args(values...));
  }
};
