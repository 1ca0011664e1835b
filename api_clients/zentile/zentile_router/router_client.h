#pragma once
// The accounts with which requests are sent. Only that of a request's provider is needed.
#include <optional>

#include "api_clients/provider_settings.h"

struct RouterClient {
  std::optional<ProviderSettings> fal, grok_api, world_labs;
  std::optional<ProviderSettings> vezero_web;  // the key is the account's cookies
  std::optional<ProviderSettings> zentile;     // a deployment of this system; the key is the caller's cookies, if any
};
