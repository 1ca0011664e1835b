/*
 * Reads the token and type of each row in `voice_conversion_models` with one query that has no
 * filter, limit or order, so callers can't rely on the sequence.
 */
#pragma once
#include "lib/mysql/mysql.h"
#include "schema/public/enums/model_weights.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

struct VoiceConversionModelInfoLite {
  VoiceConversionModelToken token;
  VoiceConversionModelType model_type;
};
inline Result<std::vector<VoiceConversionModelInfoLite>, DatabaseError> list_voice_conversion_model_info_lite(
    Transactor db) {
  return db.fetch_all<VoiceConversionModelInfoLite>("SELECT token, model_type FROM voice_conversion_models");
}

}  // namespace mysql_queries
