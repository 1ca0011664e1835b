#include "schema/database/mysql_queries/queries/prompts/prompts.h"

#include "lib/json/json.h"
#include "lib/log/log.h"
#include "schema/database/mysql_queries/in_list.h"

namespace mysql_queries {

Result<PromptToken, DatabaseError> insert_prompt(Transactor db, const InsertPromptArgs& prompt) {
  log_info("maybe other prompt args (json): {}", json::write(prompt.maybe_other_args));
  TRY(db.insert("prompts", prompt));
  return prompt.token;
}

static constexpr std::string_view settings = R"(
        p.token,
        p.prompt_type,
        p.maybe_model_type,
        p.maybe_generation_provider,
        p.maybe_positive_prompt,
        p.maybe_negative_prompt,
        p.maybe_generation_mode,
        p.maybe_aspect_ratio,
        p.maybe_resolution,
        p.maybe_bitrate,
        p.maybe_batch_count,
        p.maybe_generate_audio,
        p.maybe_duration_seconds,
        p.created_at)";

Result<std::optional<Prompt>, DatabaseError> get_prompt(Transactor db, const PromptToken& token) {
  return db.fetch_optional<Prompt>(fmt::format(R"(
      SELECT {},
        p.maybe_creator_user_token,
        p.maybe_other_args,
        p.creator_ip_address
      FROM prompts AS p
      WHERE p.token = ?)",
                                               settings),
                                   token);
}

Result<std::vector<BatchPromptResult>, DatabaseError> batch_get_prompts(Transactor db,
                                                                        const std::vector<PromptToken>& tokens) {
  return fetch_in<BatchPromptResult>(db, fmt::format("SELECT {} FROM prompts AS p WHERE p.token IN ({{}})", settings),
                                     {}, tokens);
}

}  // namespace mysql_queries
