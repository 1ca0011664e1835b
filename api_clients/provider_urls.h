#pragma once
// Base URLs of third-party APIs, without a slash at the end. A setting can replace each of them with a stand-in.
#include <string>

std::string base_url_from_env(const char* name, std::string_view default_url);

// Providers to which the server sends jobs, and which a worker polls for the results.
inline std::string gmi_cloud_url() { return base_url_from_env("GMICLOUD_API_URL", "https://console.gmicloud.ai"); }
inline std::string grok_url() { return base_url_from_env("GROK_API_URL", "https://api.x.ai"); }
inline std::string world_labs_url() { return base_url_from_env("WORLDLABS_API_URL", "https://api.worldlabs.ai"); }
