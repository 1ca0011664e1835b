/*
 * Pairs the type that a hit is decoded into with the function that fetches such hits from the
 * index.
 */
#pragma once
// Searches the older voice models by title.
#include "lib/elasticsearch/elasticsearch.h"
#include "schema/public/enums/accounts.h"
#include "schema/public/tokens/tokens.h"

namespace elasticsearch_schema {

struct TtsModelDocument {
  std::string token;
  std::string title;
  std::string ietf_language_tag;
  std::string ietf_primary_language_subtag;
  std::string creator_username;
  std::string creator_display_name;
  UserToken creator_user_token;
  Visibility creator_set_visibility;
  DateTime created_at;
  DateTime updated_at;
};

// Without a language subtag, models of all languages are found. A model whose title matches no
// clause is left out.
Result<std::vector<TtsModelDocument>> search_tts_models(
    const elasticsearch::Client& client, std::string_view search_term,
    const std::optional<std::string>& maybe_ietf_primary_language_subtag);

}  // namespace elasticsearch_schema
