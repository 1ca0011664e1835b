/*
 * Stores the outcome of a speech job as a row of tts_results. The row is filled from the job and
 * the details before the transaction begins. Inside the transaction, a job with a creator first
 * takes a number from that user's counter, and then the row is inserted. The caller gets the
 * database id together with the token that was generated here.
 */
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/generic_synthetic_ids/synthetic_ids.h"
#include "schema/database/mysql_queries/queries/tts/synthesizing.h"

namespace mysql_queries {

namespace {

struct NewTtsResultRow {
  TtsResultToken token;
  std::string model_token;
  std::string raw_inference_text;
  std::string normalized_inference_text;
  std::optional<UserToken> maybe_creator_user_token;
  std::optional<uint64_t> maybe_creator_synthetic_id;
  std::string creator_ip_address;
  Visibility creator_set_visibility;
  TtsResultDetails details;
};

}  // namespace

Result<InsertedTtsResult> insert_tts_result(const mysql::Pool& pool, const AvailableSpeechSynthJob& job,
                                            const TtsResultDetails& details) {
  // Both text columns get the job's raw text. The synthetic id isn't set here, so it stays empty
  // for a job without a creator.
  NewTtsResultRow row{.token = TtsResultToken::generate(),
                      .model_token = job.model_token,
                      .raw_inference_text = job.raw_inference_text,
                      .normalized_inference_text = job.raw_inference_text,
                      .maybe_creator_user_token = job.maybe_creator_user_token,
                      .creator_ip_address = job.creator_ip_address,
                      .creator_set_visibility = job.creator_set_visibility,
                      .details = details};
  return pool.transaction([&](mysql::Transaction& transaction) -> Result<InsertedTtsResult> {
    if (job.maybe_creator_user_token) {
      auto number = log_failure(LogLevel::Warn, "Transaction failure",
                                increment_tts_result_synthetic_id(transaction, *job.maybe_creator_user_token));
      if (!number) return fail("Transaction failure: " + debug(number.error()));
      // The row is captured by reference, so the number must be set before the insert below reads
      // it.
      row.maybe_creator_synthetic_id = *number;
    }
    auto inserted = Transactor(transaction).insert("tts_results", row);
    if (!inserted) return fail("Mysql error: " + debug(inserted.error()));
    return InsertedTtsResult{inserted->last_insert_id, row.token};
  });
}

}  // namespace mysql_queries
