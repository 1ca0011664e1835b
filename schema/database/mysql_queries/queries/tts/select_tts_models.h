#pragma once
#include "schema/database/mysql_queries/select_records.h"

namespace mysql_queries {

extern const RecordSource tts_models;

// The visibility of a record. An unknown value counts as public.
inline constexpr std::string_view known_visibility =
    "IF(CAST(m.creator_set_visibility AS BINARY) IN ('hidden', 'private'), m.creator_set_visibility, 'public')";

}  // namespace mysql_queries
