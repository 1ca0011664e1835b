/*
 * Declares the record of a generated speech result and the functions that read and edit it by
 * token. The record joins the result with its voice, its creator and the voice's creator, whose
 * fields can be empty independently of each other. Edits change a result through separate
 * functions for its creator and for moderators.
 */
#pragma once
// Speech that was generated with the older voice models.
#include "lib/mysql/mysql.h"
#include "schema/public/enums/accounts.h"
#include "schema/public/enums/model_weights.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

struct TtsResultRecordForResponse {
  std::string tts_result_token;
  std::string raw_inference_text;
  std::string tts_model_token;
  // Empty if the voice's row no longer exists.
  std::optional<std::string> tts_model_title;
  std::optional<pretrained::VocoderType> maybe_pretrained_vocoder_used;
  std::optional<UserToken> maybe_creator_user_token;  // empty if the creator is anonymous or no longer exists
  std::optional<std::string> maybe_creator_username;
  std::optional<std::string> maybe_creator_display_name;
  std::optional<std::string> maybe_creator_gravatar_hash;
  // False if there is no creator, so it doesn't prove that one exists.
  bool maybe_creator_is_banned;
  // The user who made the voice, who may differ from the one who requested the speech.
  std::optional<std::string> maybe_model_creator_user_token;
  std::optional<std::string> maybe_model_creator_username;
  std::optional<std::string> maybe_model_creator_display_name;
  std::optional<std::string> maybe_model_creator_gravatar_hash;
  bool maybe_model_creator_is_banned;
  std::string public_bucket_wav_audio_path;
  std::string public_bucket_spectrogram_path;
  Visibility creator_set_visibility;  // public if the stored value is unknown
  std::string generated_by_worker;    // "unknown" if it wasn't recorded
  bool is_debug_request;
  uint64_t file_size_bytes;
  uint64_t duration_millis;
  DateTime created_at;
  DateTime updated_at;
  std::string creator_ip_address;
  std::optional<DateTime> user_deleted_at;
  std::optional<DateTime> mod_deleted_at;
};
// Returns an empty optional, not an error, if no result matches.
Result<std::optional<TtsResultRecordForResponse>, DatabaseError> select_tts_result_by_token(Transactor db,
                                                                                            std::string_view token,
                                                                                            bool can_see_deleted);

// Takes the creator's address, where the moderator's version takes the moderator's token.
Result<void, DatabaseError> edit_tts_result_as_creator(Transactor db, std::string_view token, Visibility visibility,
                                                       std::string_view ip_address);
Result<void, DatabaseError> edit_tts_result_as_mod(Transactor db, std::string_view token, Visibility visibility,
                                                   const UserToken& moderator);

}  // namespace mysql_queries
