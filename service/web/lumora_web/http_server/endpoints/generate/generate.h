#pragma once
// The pipeline that all generation endpoints share. It identifies the caller, checks the request, charges the wallet,
// submits the job to a provider, and writes the rows by which the finished job is found again. Endpoints differ only in
// their data, a GenerationModel, so a handler is one line:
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
// A step before the charge; see generation_steps.h. If it fails, the request ends with its error.
using GenerationStep = Result<void, CommonWebError> (*)(Generation& generation);

namespace needs {
enum Needs : uint8_t { Nothing = 0, Prompt = 1, Image = 2, EndImage = 4, Images = 8 };
}

// One way to call a model at fal, for example with or without an image.
struct FalMode {
  int needed;              // the required inputs, combined from needs::Needs
  std::string_view label;  // for the log
  const FalModel& fal_model;
  std::string_view submission;  // the submission's name in the log, if it fails
  std::optional<CommonGenerationMode> recorded_as;
  // Replaces the client's choice for one option in this mode: `counts_as` is used if the client chose `word`, or if it
  // chose nothing and `word` is empty.
  struct Substitute {
    std::string_view option, word, counts_as;
  } substitutes[2] = {};
};

// The provider's IDs of the jobs that it accepted, at least one.
using ProviderIds = std::vector<std::string>;

// What remains of a request that passed all checks. It is charged, submitted to a provider and recorded.
struct GenerationOrder {
  std::optional<uint64_t> credits;  // free if missing
  std::string charged_for = {};     // for the log, appended to the credits
  std::optional<CommonGenerationMode> recorded_as;
  std::string_view queue = {};  // for the log; empty if insert_job logs its own failure
  std::function<Result<ProviderIds, CommonWebError>()> submit;
  InsertJob insert_job;
};

struct GenerationModel {
  std::optional<CommonModelType> type;  // without one, no prompt is recorded
  std::string_view request_name;        // the record's name in messages of the JSON reader
  std::initializer_list<RequestField> fields;
  std::span<const GenerationStep> first_steps;
  std::initializer_list<FalMode> modes = {};             // the first one whose inputs were given is used
  uint64_t (*credits)(const FalInput& input) = nullptr;  // the price; free if null
  void (*add_to_input)(const Generation& generation, FalInput& input) = nullptr;  // adds inputs of this model only
  // Defaults for a client that makes no choice.
  std::optional<bool> audio_when_absent = {};
  std::optional<CommonAspectRatio> aspect_ratio_when_absent = {};    // only recorded, not sent
  GenerationOrder (*order)(const Generation& generation) = nullptr;  // for models that don't run at fal
  bool copies_media = false;                                         // to the provider, so they may have any size
  bool simulates_failures = false;                                   // if the prompt asks for it
  bool lists_all_jobs = false;                                       // in the response, not only the first one
  std::string_view display_name = {};                                // for models that write debug logs
  const char* file = __builtin_FILE();                               // log lines name the module of this source file
};

// Returns the price that the model's row in fal_models sets, which is the same for all users. A row without a price is
// a mistake: the wallet rejects a charge of 0, so every request gets 402, and an error is logged.
uint64_t price_of_fal_model(const FalInput& input);

http::Response generate(Call& call, const GenerationModel& model);

// A request in progress.
struct Generation {
  Call& call;
  const GenerationModel& model;
  PerModelRequest request;
  std::optional<mysql_queries::SessionUserRecord> user;
  std::optional<AnonymousVisitorTrackingToken> visitor;
  MediaFileUrls media;
  std::vector<mysql_queries::PromptContextItem> context_items;
  std::vector<std::string> character_ids;  // IDs at the partner site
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
