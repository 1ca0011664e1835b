#pragma once
// The prompts and settings that users send to models, with one row per request. The request's job and results have the
// prompt's token.
#include "lib/mysql/mysql.h"
#include "schema/database/mysql_queries/payloads/prompt_inner_payload.h"
#include "schema/public/enums/generation_options.h"
#include "schema/public/enums/models.h"
#include "schema/public/enums/prompts.h"

namespace mysql_queries {

struct InsertPromptArgs {
  PromptToken token = PromptToken::generate();
  PromptType prompt_type = PromptType::ZentileApp;
  std::optional<UserToken> maybe_creator_user_token;
  std::optional<CommonModelType> maybe_model_type;
  std::optional<GenerationProvider> maybe_generation_provider;
  std::optional<std::string> maybe_positive_prompt;
  std::optional<std::string> maybe_negative_prompt;
  std::optional<CommonGenerationMode> maybe_generation_mode;
  std::optional<CommonAspectRatio> maybe_aspect_ratio;
  std::optional<CommonResolution> maybe_resolution;
  std::optional<CommonBitrate> maybe_bitrate;
  std::optional<uint8_t> maybe_batch_count;  // the number of requested results
  std::optional<bool> maybe_generate_audio;
  std::optional<uint32_t> maybe_duration_seconds;
  std::optional<PromptInnerPayload> maybe_other_args;
  std::string creator_ip_address;
};
// If this fails in a transaction, the transaction may have been rolled back (see Transaction::is_deadlocked).
Result<PromptToken, DatabaseError> insert_prompt(Transactor db, const InsertPromptArgs& prompt);

// Staff can see this record as JSON.
struct Prompt {
  PromptToken token;
  PromptType prompt_type;
  std::optional<CommonModelType> maybe_model_type;
  std::optional<GenerationProvider> maybe_generation_provider;
  std::optional<UserToken> maybe_creator_user_token;
  std::optional<std::string> maybe_positive_prompt;
  std::optional<std::string> maybe_negative_prompt;
  std::optional<PromptInnerPayload> maybe_other_args;
  std::optional<CommonGenerationMode> maybe_generation_mode;
  std::optional<CommonAspectRatio> maybe_aspect_ratio;
  std::optional<CommonResolution> maybe_resolution;
  std::optional<CommonBitrate> maybe_bitrate;
  std::optional<uint8_t> maybe_batch_count;
  std::optional<bool> maybe_generate_audio;
  std::optional<uint32_t> maybe_duration_seconds;
  std::optional<std::string> creator_ip_address;
  DateTime created_at;
};
Result<std::optional<Prompt>, DatabaseError> get_prompt(Transactor db, const PromptToken& token);

// Settings whose stored value is no longer known are absent here.
struct BatchPromptResult {
  PromptToken token;
  PromptType prompt_type;
  reflect::IfReadable<CommonModelType> maybe_model_type;
  reflect::IfReadable<GenerationProvider> maybe_generation_provider;
  std::optional<std::string> maybe_positive_prompt;
  std::optional<std::string> maybe_negative_prompt;
  reflect::IfReadable<CommonGenerationMode> maybe_generation_mode;
  reflect::IfReadable<CommonAspectRatio> maybe_aspect_ratio;
  reflect::IfReadable<CommonResolution> maybe_resolution;
  reflect::IfReadable<CommonBitrate> maybe_bitrate;
  std::optional<uint8_t> maybe_batch_count;
  std::optional<bool> maybe_generate_audio;
  std::optional<uint32_t> maybe_duration_seconds;
  DateTime created_at;
};
// Returns each prompt once, in no particular order, and skips those that don't exist. Long texts are truncated.
Result<std::vector<BatchPromptResult>, DatabaseError> batch_get_prompts(Transactor db,
                                                                        const std::vector<PromptToken>& tokens);

}  // namespace mysql_queries
