#pragma once
// The accounts at the providers. Only the one of a request's provider is needed.
#include "api_clients/provider_settings.h"
#include "api_clients/zentile/zentile_client/zentile_client.h"

struct RouterClient {
  std::optional<ProviderSettings> fal, grok_api, world_labs;
  std::optional<VezeroWebClient> vezero_web;
  std::optional<ZentileClient> zentile;
};
