#pragma once
// What the endpoints of workflows decide alike.
#include "service/web/lumora_web/http_server/deprecated_endpoints/legacy_job.h"

inline constexpr std::string_view workflow_announcement = "Creating ComfyUI job record...";

// Of those who pay or contribute. They may have longer clips made.
bool has_extended_allowance(const Plan& plan);
// The same callers, and moderators.
bool allows_premium_options(const LegacyJob& job);

// That of the site which the request came from; none when the caller wants none and may have that.
std::optional<mysql_queries::WatermarkType> watermark_of_site(const Call& call, const LegacyJob& job,
                                                              std::optional<bool> remove_watermark);

// The part of a video that is worked on.
struct ClipWindow {
  uint64_t start = 0, end = 0;
};
// One that is too long, or ends before it starts, gives way to the other.
ClipWindow clip_window_or(ClipWindow wanted, uint64_t longest, ClipWindow otherwise);

// A header that is there means yes, unless it is empty, "0" or "false".
std::optional<bool> header_flag(const Call& call, std::string_view name);
// With what testers ask of the worker in headers. Anybody may send them.
mysql_queries::WorkflowArgs new_workflow_args(const Call& call);
