#include "service/web/lumora_web/http_server/endpoints/generate/character_ids.h"

#include "lib/log/log.h"
#include "schema/database/mysql_queries/queries/characters/characters.h"

Result<std::map<CharacterToken, std::string>, CommonWebError> resolve_vezero_character_ids(
    Transactor db, const std::optional<std::vector<CharacterToken>>& tokens) {
  std::map<CharacterToken, std::string> ids;
  if (!tokens || tokens->empty()) return ids;
  auto characters = TRY(mysql_queries::batch_lookup_characters_by_token_for_prompting(db, *tokens));
  if (characters.size() != tokens->size())
    log_warn("Not all character tokens were found: requested {}, found {}", tokens->size(), characters.size());
  for (const auto& character : characters) {
    if (!character.is_active) log_warn("Character {} is not yet active, skipping", character.token);
    else if (character.vezero_character_id) ids[character.token] = *character.vezero_character_id;
  }
  return ids;
}
