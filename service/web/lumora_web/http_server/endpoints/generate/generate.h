#pragma once
// Every generation takes the same road: who asks, and for what; the charge; the submission; then the rows by which the
// job is found when it is done. What makes one endpoint another is data, a GenerationModel, and its handler is
//
//   http::Response nano_banana_multi_function_image_gen_handler(Call& call) { return generate(call, nano_banana); }
#include "api_clients/fal_client/fal_input.h"
#include "lib/log/log.h"
#include "lib/runtime/usage_by_address.h"
#include "schema/database/mysql_queries/queries/users/user_sessions/user_sessions.h"
#include "schema/public/enums/models.h"
#include "service/web/lumora_web/http_server/answer.h"
#include "service/web/lumora_web/http_server/common_responses/media_lookups.h"
#include "service/web/lumora_web/http_server/endpoints/generate/generation_debug_logs.h"
#include "service/web/lumora_web/http_server/endpoints/generate/generation_request.h"
#include "service/web/lumora_web/http_server/endpoints/generate/generation_rows.h"

struct Generation;
// What comes before the charge; see generation_steps.h. The first failure answers the request.
using GenerationStep = Result<void, CommonWebError> (*)(Generation& generation);

namespace needs {
enum Needs : uint8_t { Nothing = 0, Prompt = 1, Image = 2, EndImage = 4, Images = 8 };
}

// One way to ask fal for a model.
struct FalMode {
  int needed;              // what it can't do without
  std::string_view label;  // for the log
  const FalModel& fal_model;
  std::string_view submission;  // what the log calls it when it fails
  std::optional<CommonGenerationMode> recorded_as;
  // For an option, the word that counts here in place of another, or in place of none.
  struct Substitute {
    std::string_view option, word, counts_as;
  } substitutes[2] = {};
};

// What a provider calls the jobs that it has taken, at least one.
using ProviderIds = std::vector<std::string>;

// What is left of a request when it has been checked: it is paid, given to a provider and recorded.
struct GenerationOrder {
  std::optional<uint64_t> credits;  // free without
  std::string charged_for = {};     // for the log, after the credits
  std::optional<CommonGenerationMode> recorded_as;
  std::string_view queue = {};  // for the log, unless insert_job tells of its failure itself
  std::function<Result<ProviderIds, CommonWebError>()> submit;
  InsertJob insert_job;
};

struct GenerationModel {
  std::optional<CommonModelType> type;  // without one no prompt is recorded
  std::string_view request_name;        // as the messages of the JSON reader show it
  std::initializer_list<RequestField> fields;
  std::span<const GenerationStep> first_steps;
  std::initializer_list<FalMode> modes = {};                                      // the first that has what it needs
  uint64_t (*credits)(const FalInput& input) = nullptr;                           // the price; free without
  void (*add_to_input)(const Generation& generation, FalInput& input) = nullptr;  // what only this model wants
  // For a client that doesn't say.
  std::optional<bool> audio_when_absent = {};
  std::optional<CommonAspectRatio> aspect_ratio_when_absent = {};    // recorded, not sent
  GenerationOrder (*order)(const Generation& generation) = nullptr;  // where another than fal makes it
  bool simulates_failures = false;                                   // when the prompt asks for it
  bool lists_all_jobs = false;                                       // in the reply, beside the first
  std::string_view display_name = {};                                // in the debug log, for models that write it
  const char* file = __builtin_FILE();                               // whose module the log names
};

// The price that fal's model has for everybody. Its row in fal_models needs a price: without one the wallet refuses
// the charge of nothing, every request is answered 402, and an error is logged.
uint64_t price_of_fal_model(const FalInput& input);

http::Response generate(Call& call, const GenerationModel& model);

// A request under way.
struct Generation {
  Call& call;
  const GenerationModel& model;
  PerModelRequest request;
  std::optional<mysql_queries::SessionUserRecord> user;
  std::optional<AnonymousVisitorTrackingToken> visitor;
  MediaFileUrls media;
  std::vector<mysql_queries::PromptContextItem> context_items;
  std::vector<std::string> character_ids;  // the partner site's
  std::optional<GenerationDebugLog> debug_log;
  std::optional<runtime::UsageByAddress::Entry> unpaid_fetch;

  std::optional<std::string> url_of(const std::optional<MediaFileToken>& token) const {
    auto found = token ? media.find(*token) : media.end();
    return found == media.end() ? std::nullopt : std::optional(found->second);
  }

  template <class... A>
  void log(LogLevel level, fmt::format_string<const A&...> format, const A&... values) const {
    logging::write_formatted(level, model.file, format, fmt::make_format_args(values...));
  }
};
