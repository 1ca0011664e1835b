#pragma once
// Base addresses, without a slash at the end: the service's own, unless a setting names something that stands in.
#include <string>

std::string base_url_from_env(const char* name, std::string_view default_url);

// The providers that the server gives jobs to, and a worker asks about them.
inline std::string gmi_cloud_url() { return base_url_from_env("GMICLOUD_API_URL", "https://console.gmicloud.ai"); }
inline std::string grok_url() { return base_url_from_env("GROK_API_URL", "https://api.x.ai"); }
inline std::string world_labs_url() { return base_url_from_env("WORLDLABS_API_URL", "https://api.worldlabs.ai"); }
