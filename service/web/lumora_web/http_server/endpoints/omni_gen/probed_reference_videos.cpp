#include "service/web/lumora_web/http_server/endpoints/omni_gen/probed_reference_videos.h"

#include "lib/ffmpeg_utils/ffprobe/ffprobe.h"
#include "lib/http_client/download.h"
#include "lib/log/log.h"
#include "schema/database/mysql_queries/queries/media_files/film_extents.h"

static constexpr uint16_t fallback_seconds = 30;
// Of one, and of all that are fetched for one request: anybody may ask for a quote.
static constexpr uint64_t largest_video = 500 << 20;

Result<std::vector<ReferenceVideoSource>, CommonWebError> fetch_reference_video_sources(
    Transactor db, const MediaHost& host, const MediaFileTokens& tokens,
    const std::optional<std::string>& cdn_override) {
  if (tokens.size() > most_reference_videos)
    return fail(CommonWebError::bad_input(
        fmt::format("there must not be more than {} reference videos", most_reference_videos)));
  auto urls = lookup_media_files_as_cdn_url_list_and_map(db, host, tokens, cdn_override);
  if (!urls && urls.error().status_code() == 400)
    return fail(CommonWebError::bad_input("not all reference video media files could be found"));
  std::vector<ReferenceVideoSource> sources;
  for (auto& url : TRY(std::move(urls)).list) sources.push_back({tokens[sources.size()], std::move(url)});
  for (const auto& film : TRY(mysql_queries::batch_get_film_extents(db, tokens)))
    for (auto& source : sources) {
      if (source.token != film.token) continue;
      source.size = film.file_size_bytes;
      source.maybe_measured_millis = film.maybe_measured_millis;
    }
  return sources;
}

static Result<uint64_t> probe_video_duration_millis(const MediaFileToken& token, const std::filesystem::path& file) {
  auto info = ffmpeg_utils::ffprobe_get_info(file);
  if (info && info->duration) return info->duration->duration_millis;
  if (info) log_error("ffprobe returned no duration for reference video {}", token);
  else log_error("ffprobe failed for reference video {}: {}", token, info.error().debug());
  return fail("failed to probe reference video duration");
}

static Result<uint64_t> download_and_probe(const ReferenceVideoSource& source, ProbedReferenceVideos& probed,
                                           size_t files_to_keep) {
  auto file = http_download_url_to_file(source.url, UrlFrom::OurselvesOrProvider, largest_video);
  if (!file) {
    log_error("Failed to download reference video {} for probing: {}", source.token, file.error().display());
    return fail(file.error());
  }
  uint64_t millis = TRY(probe_video_duration_millis(source.token, file->path()));
  log_info("Probed reference video {} at {}ms", source.token, millis);
  if (probed.temp_files.size() < files_to_keep) {
    probed.local_paths_by_url[source.url] = file->path();
    probed.temp_files.push_back(*std::move(file));
  }
  return millis;
}

static Result<uint64_t> find_length(const ReferenceVideoSource& source, ProbedReferenceVideos& probed,
                                    size_t files_to_keep, uint64_t& left_to_fetch) {
  const auto& measured = source.maybe_measured_millis;
  if (source.size > (measured ? largest_video : left_to_fetch)) return fail("too much to fetch");
  if (measured) return *measured;
  left_to_fetch -= source.size;
  return download_and_probe(source, probed, files_to_keep);
}

static uint16_t saturated(uint64_t seconds) { return std::min<uint64_t>(seconds, UINT16_MAX); }

uint16_t billed_seconds(uint64_t millis) { return saturated((millis + 999) / 1000); }

ProbedReferenceVideos download_and_probe_reference_videos(const std::vector<ReferenceVideoSource>& sources,
                                                          size_t files_to_keep) {
  ProbedReferenceVideos probed;
  uint64_t left_to_fetch = largest_video;
  std::unordered_map<std::string, std::optional<uint64_t>> millis_by_url;
  for (const auto& source : sources) {
    auto [entry, is_new] = millis_by_url.try_emplace(source.url);
    auto& millis = entry->second;
    if (is_new) {
      auto measured = find_length(source, probed, files_to_keep, left_to_fetch);
      if (measured) millis = *measured;
      else
        log_warn("Failed to download/probe reference video {}; using the {}s billing fallback: {}", source.token,
                 fallback_seconds, measured.error().display());
    }
    probed.durations_millis.push_back(millis);
    probed.billed_seconds_total =
        saturated(probed.billed_seconds_total + (millis ? billed_seconds(*millis) : fallback_seconds));
  }
  return probed;
}
