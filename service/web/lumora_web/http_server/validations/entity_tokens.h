#pragma once
// Checks the tokens of entities by their prefixes. Doesn't check whether the entity exists.
#include "lib/log/log.h"
#include "schema/public/enums/social.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"

struct EntityTokenPrefix {
  std::string_view entity_type, prefix;
};
inline constexpr EntityTokenPrefix entity_token_prefixes[] = {
    {"media_file", "m_"},
    {"model_weight", "weight_"},
    {"tts_model", "TM:"},
    {"tts_result", "TR:"},
    {"user", "user_"},
    {"user", "U:"},
    {"voice_conversion_model", "vcm_"},
    {"w2l_result", "WR:"},
    {"w2l_template", "WT:"},
    {"zs_voice", "zsv_"},
};

template <Enumeration E>
Result<void, CommonWebError> check_entity_token(E type, std::string_view token) {
  for (const auto& [entity_type, prefix] : entity_token_prefixes)
    if (entity_type == to_str(type) && token.starts_with(prefix)) return {};
  log_warn("invalid token prefix: {} for {}", quoted_text(token), type);
  return fail(CommonWebError::bad_input("invalid token prefix"));
}

// Returns the type of an entity, for lists that contain only tokens. All types other than the three below are treated
// as templates.
template <Enumeration E>
E guess_entity_type(std::string_view token) {
  for (E type : {E::MediaFile, E::ModelWeight, E::TtsModel})
    for (const auto& [entity_type, prefix] : entity_token_prefixes)
      if (entity_type == to_str(type) && token.starts_with(prefix)) return type;
  return E::W2lTemplate;
}
