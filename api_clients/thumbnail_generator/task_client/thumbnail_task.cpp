#include "api_clients/thumbnail_generator/task_client/thumbnail_task.h"

#include "lib/easyenv/env.h"
#include "lib/http_client/http_client.h"
#include "lib/json/json.h"
#include "lib/log/log.h"

std::string ThumbnailTask::request_json() const { return json::write(*this); }

Result<ThumbnailTask> ThumbnailTaskBuilder::build(const ThumbnailFormat& format) const {
  if (!bucket) return fail("bucket is required");
  if (!path) return fail("path is required");
  if (!event_id) return fail("event_id is required");
  auto output_path = fmt::format("{}-{}.{}", *path, output_suffix.value_or(""), format.extension);
  return ThumbnailTask{.event_id = *event_id,
                       .input = {*bucket, *path, std::string(to_str(source_mimetype))},
                       .output = {*bucket, output_path, std::string(format.mime_type)}};
}

// The service responds as soon as it has accepted the task.
static constexpr std::chrono::seconds request_timeout(5);

static Result<void> send(const ThumbnailTask& task, const std::string& url) {
  auto credentials = get_env_string_or_default("THUMBNAIL_GENERATOR_API_BASIC_AUTH", "");  // already encoded as Base64
  auto answer =
      TRY(http::fetch({.method = "POST",
                       .url = url,
                       .headers = {{"Content-Type", "application/json"}, {"Authorization", "Basic " + credentials}},
                       .body = task.request_json(),
                       .timeout = request_timeout,
                       .exempt_from_rate_limit = true}));
  if (!answer.is_success()) return fail(fmt::format("HTTP status {}", answer.status));
  return {};
}

Result<void, ThumbnailTaskError> ThumbnailTaskBuilder::send_all() const {
  auto url = get_env_string_or_default("THUMBNAIL_GENERATOR_API_URL", "http://thumbnail-generator/tasks");
  if (url.empty()) return {};  // there is no thumbnail service
  std::optional<ThumbnailTaskError> first_error;
  for (const ThumbnailFormat& format : thumbnail_formats) {
    auto task = build(format);
    if (!task) {
      log_error("Invalid thumbnail task: {} with err {}", debug(*this), debug(task.error().display()));
      first_error = first_error.value_or(ThumbnailTaskError::InvalidTask);
    } else if (auto sent = send(*task, url); !sent) {
      log_error("Failed to send thumbnail task: {} with err {}", debug(*this), debug(sent.error().display()));
      first_error = first_error.value_or(ThumbnailTaskError::RequestError);
    }
  }
  if (first_error) return std::unexpected(*first_error);
  return {};
}
