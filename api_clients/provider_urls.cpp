/*
 * Reads a base URL from the environment and strips all trailing slashes.
 */
#include "api_clients/provider_urls.h"

#include "lib/easyenv/env.h"

std::string base_url_from_env(const char* name, std::string_view default_url) {
  auto url = get_env_string_or_default(name, default_url);
  while (url.ends_with('/')) url.pop_back();
  return url;
}
