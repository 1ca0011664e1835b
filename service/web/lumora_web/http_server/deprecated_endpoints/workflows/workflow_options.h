#pragma once
// Decisions that the workflow endpoints share.
#include "service/web/lumora_web/http_server/deprecated_endpoints/legacy_job.h"

inline constexpr std::string_view workflow_announcement = "Creating ComfyUI job record...";

// Returns whether the user pays or contributes. These users may order longer clips.
bool has_extended_allowance(const Plan& plan);
// Returns true for the same users, and for moderators.
bool allows_premium_options(const LegacyJob& job);

// Returns the watermark of the web site from which the request came. Returns nullopt if the caller wants to remove it,
// and may do so.
std::optional<mysql_queries::WatermarkType> watermark_of_site(const Call& call, const LegacyJob& job,
                                                              std::optional<bool> remove_watermark);

// The part of a video that is processed.
struct ClipWindow {
  uint64_t start = 0, end = 0;
};
// Returns `wanted`, or `otherwise` if `wanted` is too long or ends before it starts.
ClipWindow clip_window_or(ClipWindow wanted, uint64_t longest, ClipWindow otherwise);

// Returns true if the header exists, unless it is empty, "0" or "false". Returns nullopt if it doesn't exist.
std::optional<bool> header_flag(const Call& call, std::string_view name);
// Returns arguments that contain the options which testers set in headers. Anyone may send these headers.
mysql_queries::WorkflowArgs new_workflow_args(const Call& call);
