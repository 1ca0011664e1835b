#pragma once
#include <string>

// Where an outside service is reached, and as whom.
struct ProviderSettings {
  std::string base_url;  // without a slash at the end
  std::string api_key;
  std::string webhook_url;  // where it reports finished work; empty for those that don't
};
