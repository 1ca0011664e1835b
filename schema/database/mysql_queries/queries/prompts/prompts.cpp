/*
 * Writes prompts and reads them either singly with all details or in batches with long texts
 * shortened. Both reads build on one list of selected columns, to which they add their own columns
 * and the FROM clause, so a setting added to that list reaches both queries.
 */
#include "schema/database/mysql_queries/queries/prompts/prompts.h"

#include "lib/json/json.h"
#include "lib/log/log.h"
#include "schema/database/mysql_queries/in_list.h"

namespace mysql_queries {

Result<PromptToken, DatabaseError> insert_prompt(Transactor db, const InsertPromptArgs& prompt) {
  log_info("maybe other prompt args (json): {}", json::write(prompt.maybe_other_args));
  TRY(db.insert("prompts", prompt));
  // The token was already set in the arguments, so the caller can know it before the insert.
  return prompt.token;
}

// The text ends after created_at without a comma, so a caller continues with either a comma and
// more columns or FROM. The arguments become part of the SQL and must be column expressions, not
// values.
static std::string select_settings(std::string_view positive_prompt, std::string_view negative_prompt) {
  return fmt::format(R"(
      SELECT
        p.token,
        p.prompt_type,
        p.maybe_model_type,
        p.maybe_generation_provider,
        {} AS maybe_positive_prompt,
        {} AS maybe_negative_prompt,
        p.maybe_generation_mode,
        p.maybe_aspect_ratio,
        p.maybe_resolution,
        p.maybe_bitrate,
        p.maybe_batch_count,
        p.maybe_generate_audio,
        p.maybe_duration_seconds,
        p.created_at)",
                     positive_prompt, negative_prompt);
}

Result<std::optional<Prompt>, DatabaseError> get_prompt(Transactor db, const PromptToken& token) {
  return db.fetch_optional<Prompt>(select_settings("p.maybe_positive_prompt", "p.maybe_negative_prompt") + R"(,
        p.maybe_creator_user_token,
        p.maybe_other_args,
        p.creator_ip_address
      FROM prompts AS p
      WHERE p.token = ?)",
                                   token);
}

// Returns SQL for the column that truncates texts of more than 64 KiB, which are rare, to 16384 characters.
static std::string shortened(std::string_view column) {
  // LENGTH counts bytes but LEFT counts characters. At four bytes each, 16384 characters make
  // 65536 bytes, so a shortened text stays within the limit. A null column fails the comparison
  // and remains null.
  return fmt::format("IF(LENGTH({0}) > 65536, LEFT({0}, 16384), {0})", column);
}

Result<std::vector<BatchPromptResult>, DatabaseError> batch_get_prompts(Transactor db,
                                                                        const std::vector<PromptToken>& tokens) {
  auto settings = select_settings(shortened("p.maybe_positive_prompt"), shortened("p.maybe_negative_prompt"));
  // The braces left for fetch_in must be the only ones, so they are added after select_settings
  // has done its own formatting.
  return fetch_in<BatchPromptResult>(db, settings + " FROM prompts AS p WHERE p.token IN ({})", {}, tokens);
}

}  // namespace mysql_queries
