#pragma once
#include <array>
#include <cstdint>
#include <optional>
#include <string>

// Where an outside service is reached, and as whom.
struct ProviderSettings {
  std::string base_url;  // without a slash at the end
  std::string api_key;
  // Where it reports finished work; none for those that are asked. An empty one is a wrong address like any other.
  std::optional<std::string> webhook_url;
};

// The partner site has no keys: it is used as a signed-in browser uses it.
struct VezeroHost {
  std::string api_host, cdn_host;  // origins, without a slash at the end
};
struct VezeroWebClient {
  VezeroHost host;
  std::string cookies;
};
enum class VezeroAccount : uint8_t { Regular, Whitelist, BytePlusUltra };
struct VezeroSettings {
  VezeroHost host;
  std::array<std::string, 3> cookies;  // of each account
  VezeroWebClient client(VezeroAccount account) const { return {host, cookies[static_cast<size_t>(account)]}; }
};
