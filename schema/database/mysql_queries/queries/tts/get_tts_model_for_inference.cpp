/*
 * Loads what is needed to run a model, including its custom vocoder if it has one, and tells apart
 * why it can't be used: the query failed, there is no such model, or it is deleted.
 */
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/tts/synthesizing.h"

namespace mysql_queries {

namespace {

// The last two fields only serve the checks below and are not passed on to the caller.
struct InternalTtsModelForInferenceRecordRaw {
  TtsModelForInferenceRecord model;
  std::optional<VocoderType> maybe_custom_vocoder_type;
  bool is_deleted;
};

}  // namespace

std::string TtsModelForInferenceError::debug() const {
  if (kind == DatabaseError) return fmt::format("DatabaseError {{ reason: {} }}", quoted_text(reason));
  return kind == ModelNotFound ? "ModelNotFound" : "ModelDeleted";
}

Result<TtsModelForInferenceRecord, TtsModelForInferenceError> get_tts_model_for_inference(Transactor db,
                                                                                          std::string_view token) {
  using Failure = TtsModelForInferenceError;
  // The inner join with users means that a model whose creator has no row counts as not found. The
  // vocoder is joined loosely, because a model may have none.
  constexpr std::string_view sql = R"(
      SELECT
        tts.token AS model_token,
        tts.title,
        tts.private_bucket_hash,
        tts.text_pipeline_type,
        tts.maybe_default_pretrained_vocoder,
        tts.use_default_mel_multiply_factor,
        tts.maybe_custom_mel_multiply_factor,
        tts.maybe_custom_vocoder_token,
        vocoder.private_bucket_hash AS maybe_custom_vocoder_private_bucket_hash,
        vocoder.vocoder_type AS maybe_custom_vocoder_type,
        tts.created_at,
        tts.user_deleted_at IS NOT NULL OR tts.mod_deleted_at IS NOT NULL AS is_deleted
      FROM tts_models AS tts
      JOIN users ON users.token = tts.creator_user_token
      LEFT OUTER JOIN vocoder_models AS vocoder ON vocoder.token = tts.maybe_custom_vocoder_token
      WHERE tts.token = ?)";
  auto found = log_failure(LogLevel::Warn, "tts model query error",
                           db.fetch_optional<InternalTtsModelForInferenceRecordRaw>(sql, token));
  if (!found) return fail(Failure{Failure::DatabaseError, "Mysql error: " + debug(found.error())});
  // The outer result tells whether the query worked, the inner optional whether it found a row.
  if (!*found) return fail(Failure{Failure::ModelNotFound});

  auto& row = **found;
  // The query returns deleted models too, since filtering them out there would make them look like
  // missing ones.
  if (row.is_deleted) return fail(Failure{Failure::ModelDeleted});
  if (row.model.maybe_custom_vocoder_token && !row.maybe_custom_vocoder_type)  // there is no such vocoder
    return fail(Failure{Failure::DatabaseError, "custom_vocoder_type field error"});
  return std::move(row.model);
}

}  // namespace mysql_queries
