#pragma once
#include <map>

#include "lib/mysql/mysql.h"
#include "schema/public/tokens/tokens.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"

// Returns the partner site's IDs of these characters, without those that are unknown or not ready yet.
Result<std::map<CharacterToken, std::string>, CommonWebError> resolve_vezero_character_ids(
    Transactor db, const std::optional<std::vector<CharacterToken>>& tokens);
