#pragma once
#include "schema/database/mysql_queries/select_records.h"

namespace mysql_queries {

extern const RecordSource model_weights;
// The same, but languages and vocoder come from what only voices have.
extern const RecordSource voice_model_weights;

}  // namespace mysql_queries
