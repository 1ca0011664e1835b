#pragma once
// Polls GMI Cloud for the state of a job.
#include "api_clients/gmicloud_client/gmicloud_client.h"
#include "api_clients/provider_settings.h"
#include "lib/json/json.h"

struct GmiCloudOutcome {
  std::optional<std::string> video_url, thumbnail_image_url;
};
struct GmiCloudPollResponse {
  std::string request_id;
  std::optional<std::string> org_id, user_id;
  std::string model;
  std::string status;  // ends as "success", "failed" or "cancelled"; before that, "dispatched", "processing" and others
  std::optional<bool> is_public;
  std::optional<json::Raw> payload;
  std::optional<GmiCloudOutcome> outcome;
  std::optional<uint64_t> created_at, updated_at, queued_at;
};

Result<GmiCloudPollResponse, GmiCloudError> poll_gmicloud_request(const ProviderSettings& gmi_cloud,
                                                                  std::string_view request_id,
                                                                  std::chrono::milliseconds timeout);
