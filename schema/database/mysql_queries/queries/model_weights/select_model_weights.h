#pragma once
#include "schema/database/mysql_queries/select_records.h"

namespace mysql_queries {

extern const RecordSource model_weights;
// The same table, but languages, vocoder and text pipeline come from a second table that has rows only for voices.
extern const RecordSource voice_model_weights;

}  // namespace mysql_queries
