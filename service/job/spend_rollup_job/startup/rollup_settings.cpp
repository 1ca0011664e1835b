/*
 * Reads the settings of the job from environment variables. An error from a getter inside TRY
 * makes from_env fail, which ends the start of the job. Settings read with `trimmed` are tolerant
 * instead: unreadable text leaves them unset or gives the default.
 */
#include "service/job/spend_rollup_job/startup/rollup_settings.h"

#include "lib/easyenv/env.h"
#include "lib/text/parse_number.h"
#include "lib/text/text.h"
#include "lib/time/time.h"

using namespace std::chrono_literals;

// Returns a setting without surrounding blanks. It is used for settings that count as unset if they are invalid.
static std::string trimmed(const char* name) { return std::string(trim(get_env_string_optional(name).value_or(""))); }

static double real_or_default(const char* name, double default_value) {
  auto text = trimmed(name);
  char* end = nullptr;
  double number = std::strtod(text.c_str(), &end);
  // The number must reach the end of the text, so "12x" gives the default. strtod also accepts
  // "nan" and "inf", which the score has to cope with.
  return text.empty() || *end ? default_value : number;
}

Result<RollupSettings> RollupSettings::from_env() {
  RollupSettings settings;
  settings.sleep_between_cycles = get_env_duration_seconds_or_default("SLEEP_BETWEEN_CYCLES_SECONDS", 24h);
  settings.query_delay = TRY(get_env_millis("QUERY_DELAY_MILLIS", 50));
  settings.error_recovery_delay = get_env_duration_seconds_or_default("ERROR_RECOVERY_SECONDS", 30s);
  settings.summary_user_page_size = TRY(get_env_num<int64_t>("SUMMARY_USER_PAGE_SIZE", 500));
  settings.backfill_start_date = parse_date(trimmed("BACKFILL_START_DATE"));
  // 0 is a valid value and differs from unset, which makes resolve_start_date go back to its
  // earliest date.
  if (auto days = parse_number<int64_t>(trimmed("BACKFILL_DAYS"))) settings.backfill_days = *days;
  settings.reengagement.value_cap_dollars = real_or_default("REENGAGEMENT_VALUE_CAP_DOLLARS", 1000);
  settings.reengagement.active_threshold_days = TRY(get_env_num<uint32_t>("REENGAGEMENT_ACTIVE_THRESHOLD_DAYS", 14));
  settings.reengagement.decay_days = real_or_default("REENGAGEMENT_DECAY_DAYS", 350);
  return settings;
}
