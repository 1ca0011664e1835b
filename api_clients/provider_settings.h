#pragma once
#include <array>
#include <cstdint>
#include <optional>
#include <string>

// The address of a third-party API, and our account there.
struct ProviderSettings {
  std::string base_url;  // without a slash at the end
  std::string api_key;
  // The address to which the provider reports finished jobs. Absent for providers that we poll. An empty text is not
  // treated as absent, but as an invalid address.
  std::optional<std::string> webhook_url;
};

// The partner site Vezero has no API keys. It is used like a browser would, with the cookies of a signed-in account.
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
  std::array<std::string, 3> cookies;  // one per VezeroAccount
  VezeroWebClient client(VezeroAccount account) const { return {host, cookies[static_cast<size_t>(account)]}; }
};
