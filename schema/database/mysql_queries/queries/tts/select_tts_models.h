#pragma once
#include "schema/database/mysql_queries/select_records.h"

namespace mysql_queries {

extern const RecordSource tts_models, listed_tts_models;

// One record's visibility; what isn't any counts as public.
inline constexpr std::string_view known_visibility =
    "IF(m.creator_set_visibility IN ('hidden', 'private'), m.creator_set_visibility, 'public')";

}  // namespace mysql_queries
