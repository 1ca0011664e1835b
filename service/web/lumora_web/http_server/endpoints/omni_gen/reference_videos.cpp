#include "service/web/lumora_web/http_server/endpoints/omni_gen/reference_videos.h"

#include "lib/ffmpeg_utils/ffprobe/measure_film.h"
#include "lib/files/filesys/filesys.h"
#include "lib/http_client/download.h"
#include "lib/log/log.h"

using mysql_queries::FilmLength;

static constexpr uint64_t most_fetched_bytes = 500 << 20;  // per order, including failed downloads

Result<ReferenceVideos, CommonWebError> find_reference_videos(Transactor db, const MediaFileTokens& tokens) {
  if (tokens.size() > most_reference_videos)
    return fail(CommonWebError::bad_input(
        fmt::format("there must not be more than {} reference videos", most_reference_videos)));
  auto found = TRY(mysql_queries::batch_get_film_lengths(db, tokens));
  ReferenceVideos videos;
  for (const auto& token : tokens) {
    auto film = std::ranges::find(found, token, &FilmLength::token);
    if (film == found.end())
      return fail(CommonWebError::bad_input("not all reference video media files could be found"));
    videos.push_back(*film);
  }
  return videos;
}

Result<ReferenceVideos, CommonWebError> find_reference_videos(Transactor db, const MediaFileTokens& tokens,
                                                              const MediaFileUrls& urls) {
  auto videos = TRY(find_reference_videos(db, tokens));
  for (auto& video : videos)
    if (!urls.at(video.token).contains(video.public_bucket_directory_hash)) video = {.token = video.token};
  return videos;
}

bool all_are_measured(const ReferenceVideos& videos) {
  return std::ranges::all_of(videos, [](const FilmLength& video) { return video.maybe_measured_millis.has_value(); });
}

static uint16_t saturated(uint64_t seconds) { return std::min<uint64_t>(seconds, UINT16_MAX); }

uint16_t billed_seconds(uint64_t millis) { return saturated((millis + 999) / 1000); }

uint16_t billed_seconds(const ReferenceVideos& videos, uint16_t unless_measured) {
  uint64_t seconds = 0;
  for (const auto& video : videos)
    seconds += video.maybe_measured_millis ? billed_seconds(*video.maybe_measured_millis) : unless_measured;
  return saturated(seconds);
}

uint16_t quoted_seconds(ReferenceVideos videos) {
  for (auto& video : videos)
    if (!video.maybe_measured_millis) video.maybe_measured_millis = video.maybe_duration_millis;
  return billed_seconds(videos);
}

// Returns nullopt if the file isn't a video, or can't be downloaded.
static Result<std::optional<uint64_t>, CommonWebError> fetch_and_measure(const MediaFileToken& token,
                                                                         const std::string& url, FetchedVideos& fetched,
                                                                         uint64_t& left_to_fetch) {
  auto file = TRY(TemporaryFile::create());
  auto answer = http_download_url_into(file, url, UrlFrom::OurselvesOrProvider, left_to_fetch);
  left_to_fetch -= TRY(filesys::file_size(file.path()));
  if (!answer) {
    log_error("Failed to download reference video {} for measuring: {}", token, answer.error().display());
    if (!file.leaves_room_for_others())
      return fail(CommonWebError::too_many_requests(
          "the reference videos can't be measured now: try again later, with a new idempotency token"));
    if (answer.error().kind != DownloadFileToBytesError::Kind::TooLarge) return std::nullopt;
    return fail(CommonWebError::bad_input(
        "the reference videos are too large to be measured in one request: try again with a new idempotency "
        "token, or upload them again"));
  }
  auto film = ffmpeg_utils::measure_film(file.path());
  if (!film || !film->millis) {
    log_error("Failed to measure reference video {}: {}", token, film ? "it has no frames" : film.error().debug());
    return std::nullopt;
  }
  fetched.paths_by_url[url] = file.path();
  fetched.files.push_back(std::move(file));
  return film->millis;
}

Result<FetchedVideos, CommonWebError> measure_missing(const mysql::Pool& mysql, const MediaFileUrls& urls,
                                                      ReferenceVideos& videos) {
  FetchedVideos fetched;
  uint64_t left_to_fetch = most_fetched_bytes;
  std::map<MediaFileToken, std::optional<uint64_t>> measured;
  for (auto& video : videos) {
    if (video.maybe_measured_millis) continue;
    auto [entry, is_new] = measured.try_emplace(video.token);
    if (is_new) entry->second = TRY(fetch_and_measure(video.token, urls.at(video.token), fetched, left_to_fetch));
    video.maybe_measured_millis = entry->second;
    if (!is_new) continue;
    log_info("Measured reference video {}: {} ms", video.token, debug(video.maybe_measured_millis));
    if (!video.maybe_measured_millis) continue;
    if (auto kept = mysql_queries::store_film_length(mysql, video); !kept)
      log_warn("Failed to store the length of reference video {}: {}", video.token, debug(kept.error()));
  }
  return fetched;
}
