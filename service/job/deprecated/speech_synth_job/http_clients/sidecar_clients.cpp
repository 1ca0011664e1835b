/*
 * Talks to the sidecar over HTTP, and reads the metadata of a result from a file instead of from
 * the response. A successful request_inference therefore says nothing about the result.
 */
#include "service/job/deprecated/speech_synth_job/http_clients/sidecar_clients.h"

#include "lib/files/filesys/filesys.h"
#include "lib/http_client/http_client.h"
#include "lib/json/json.h"
#include "lib/log/log.h"
#include "lib/url_utils/url.h"

Result<FileMetadata> read_metadata_file(const std::filesystem::path& file) {
  auto text = TRY(filesys::file_read_bytes(file));
  return json::read<FileMetadata>(text);
}

Result<void> TtsInferenceSidecarClient::request_inference(const InferenceRequest& request) const {
  auto url = fmt::format("http://{}/infer", hostname);
  // This call blocks until the sidecar has answered, by default for up to 30 minutes.
  log_info("Requesting {}", url);
  TRY(http::fetch({.method = "POST",
                   .url = url,
                   .headers = {{"content-type", "application/json"}},
                   .body = json::write(request),
                   .timeout = timeout,
                   .idle_timeout = timeout}));  // the sidecar sends nothing until it is done
  return {};
}

Result<TtsSidecarHealthCheckClient> TtsSidecarHealthCheckClient::for_host(std::string_view hostname) {
  // The address is parsed once, so that a malformed hostname fails here and not at each check.
  auto url = TRY(Url::parse(fmt::format("http://{}/_status", hostname)));
  return TtsSidecarHealthCheckClient{url.text};
}

auto TtsSidecarHealthCheckClient::request_health_check() const -> Result<HealthCheckResponse> {
  log_info("Requesting {}", status_url);
  auto answer = TRY(http::fetch({.url = status_url, .timeout = std::chrono::seconds(5)}));
  return json::read<HealthCheckResponse>(answer.body);
}
