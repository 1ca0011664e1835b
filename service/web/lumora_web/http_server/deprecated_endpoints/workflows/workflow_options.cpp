/*
 * Decides what a caller of the workflow endpoints may order, and reads the options that come in
 * headers. The plan and the moderator role extend what is allowed, while the request itself
 * determines the site and the flags. Nothing here reports an error: wishes that aren't allowed or
 * can't be read give way to a default or to null.
 */
#include "service/web/lumora_web/http_server/deprecated_endpoints/workflows/workflow_options.h"

#include "lib/deprecated/http_server_common/request.h"
#include "lib/text/text.h"
#include "service/web/lumora_web/http_server/requests/request_attributes.h"

using mysql_queries::WatermarkType;

bool has_extended_allowance(const Plan& plan) {
  return plan.slug == "murmela_contributor" || plan.plan_class == PaidPlan;
}

bool allows_premium_options(const LegacyJob& job) { return has_extended_allowance(job.plan) || job.by_moderator; }

std::optional<WatermarkType> watermark_of_site(const Call& call, const LegacyJob& job,
                                               std::optional<bool> remove_watermark) {
  // A missing wish, or one that isn't allowed, falls through to the site's watermark.
  if (remove_watermark == true && allows_premium_options(job)) return std::nullopt;
  bool is_voice_site = get_request_domain_branding(call.request) == DomainBranding::Murmela;
  return is_voice_site ? WatermarkType::Murmela : WatermarkType::Lumora;
}

ClipWindow clip_window_or(ClipWindow wanted, uint64_t longest, ClipWindow otherwise) {
  // The order is checked first because the numbers are unsigned: 5 to 3 would otherwise have a
  // huge length instead of a negative one. A window of exactly the longest length is kept.
  return wanted.start <= wanted.end && wanted.end - wanted.start <= longest ? wanted : otherwise;
}

std::optional<bool> header_flag(const Call& call, std::string_view name) {
  // Compared exactly, so any other spelling or word, such as "no", counts as true.
  constexpr std::string_view denials[] = {"", "0", "false", "False", "FALSE"};
  auto value = get_request_header_optional(call.request, name);
  if (!value) return std::nullopt;
  return std::ranges::count(denials, *value) == 0;
}

mysql_queries::WorkflowArgs new_workflow_args(const Call& call) {
  mysql_queries::WorkflowArgs arguments{.fp = false};
  arguments.sv = header_flag(call, "SKIP-PROCESS-VIDEO");
  // A missing header is read as an empty text, which is no number, so the option stays unset just
  // as for an unreadable number.
  if (auto millis = try_str_to_num(get_request_header_optional(call.request, "SLEEP-MILLIS").value_or("")))
    arguments.sp.emplace(*millis);
  return arguments;
}
