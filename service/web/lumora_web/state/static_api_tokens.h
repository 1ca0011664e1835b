#pragma once
#include <string>
#include <vector>

// API tokens that operators list in the file STATIC_API_TOKENS_CONFIG_FILE.
struct StaticApiTokenConfig {
  std::string api_token;
};
struct StaticApiTokens {
  std::vector<StaticApiTokenConfig> api_tokens;
};
