/*
 * Builds the JSON records for the timing log. Ages are calculated by carrying the database's time
 * forward with this machine's clock: only the time elapsed since the query is measured here, so a
 * difference between the two clocks doesn't distort them.
 */
#include "service/job/thumbnail_sweep_job/job/thumbnail_timing.h"

#include "lib/json/json.h"
#include "lib/log/log.h"
#include "lib/time/time.h"

using namespace std::chrono;

namespace {

// The names and the order of the fields appear as they are in the logged JSON, so renaming one
// affects whoever evaluates the log.
struct EventRecord {
  std::string event;
  MediaFileToken media_file_token;
  DateTime media_created_at;
  std::optional<DateTime> generation_completed_at;
  std::string database_read_at, estimated_database_at;
  std::optional<int64_t> since_generation_completed_ms;
  int64_t since_media_created_ms, processing_elapsed_ms, page_wait_ms, database_query_ms, clock_uncertainty_ms;
  int64_t source_timestamp_precision_ms = 1000;
};

struct StageRecord {
  MediaFileToken media_file_token;
  std::string stage;
  bool success;
  int64_t duration_ms;
};

std::string with_fraction(sys_time<microseconds> time) {
  auto whole = floor<seconds>(time);
  auto text = format_rfc3339(whole);
  // Inserts the microseconds before the final zone letter: a quarter of a second becomes
  // ".250000Z". Whole seconds stay without a fraction.
  if (time != whole) text.insert(text.size() - 1, fmt::format(".{:06}", (time - whole).count()));
  return text;
}

}  // namespace

void ThumbnailTiming::log_event(std::string_view event, runtime::Clock::time_point now) const {
  auto round_trip = query.finished_at - query.started_at;
  sys_time<microseconds> read_at(microseconds(media_file.database_read_at_micros));
  // Assumes that the database read its clock halfway through the query. If that took 40 ms and
  // ended a second ago, 1020 ms are added.
  auto database_now = read_at + floor<microseconds>(now - (query.started_at + round_trip / 2));
  auto since = [&](DateTime time) { return whole_milliseconds(database_now - time); };
  // The uncertainty is half the round trip, rounded up twice: 4.2 ms count as 5, which gives 3.
  EventRecord record{
      .event = std::string(event),
      .media_file_token = media_file.token,
      .media_created_at = media_file.created_at,
      .generation_completed_at = media_file.maybe_generation_completed_at,
      .database_read_at = with_fraction(read_at),
      .estimated_database_at = with_fraction(database_now),
      .since_generation_completed_ms = media_file.maybe_generation_completed_at.transform(since),
      .since_media_created_ms = since(media_file.created_at),
      .processing_elapsed_ms = whole_milliseconds(now - processing_started_at),
      .page_wait_ms = whole_milliseconds(processing_started_at - query.finished_at),
      .database_query_ms = whole_milliseconds(round_trip),
      .clock_uncertainty_ms = (ceil<milliseconds>(round_trip).count() + 1) / 2,
  };
  log_info("thumbnail_timing {}", json::write(record));
}

void ThumbnailTiming::log_stage(std::string_view stage, runtime::Clock::time_point started_at, bool success) const {
  StageRecord record{media_file.token, std::string(stage), success,
                     whole_milliseconds(runtime::Clock::now() - started_at)};
  log_info("thumbnail_stage {}", json::write(record));
}
