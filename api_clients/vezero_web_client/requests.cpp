#include "api_clients/vezero_web_client/requests.h"

#include "api_clients/api_call.h"
#include "api_clients/provider_urls.h"
#include "lib/easyenv/env.h"
#include "lib/log/log.h"
#include "lib/random/random.h"
#include "lib/time/time.h"
#include "lib/url_utils/url.h"

using enum ApiFailure::Kind;
using namespace std::chrono_literals;

namespace {

// Returns the body of a call. The site expects batches, and each of ours consists of one call.
std::string batch_request(const auto& input) { return fmt::format(R"({{"0":{{"json":{}}}}})", json::write(input)); }

template <class Payload>
struct BatchResponseData {
  Payload json;
};
template <class Payload>
struct BatchResponseResult {
  BatchResponseData<Payload> data;
};
template <class Payload>
struct BatchResponseItem {
  BatchResponseResult<Payload> result;
};

struct TaskInput {
  std::string business_type;
  json::Raw api_params;
  static constexpr reflect::Spelling spellings[] = {{"business_type", "businessType"}, {"api_params", "apiParams"}};
};
struct UploadInput {
  std::string path;
};
struct NewCharacterInput {
  std::string name, description;
  std::vector<std::string> reference_image_urls;
  std::string mode = "upload";
  bool is_public = false;
  static constexpr reflect::Spelling spellings[] = {{"reference_image_urls", "referenceImageUrls"},
                                                    {"is_public", "isPublic"}};
};
struct ChangedCharacterInput {
  std::string character_id, name, description;
  static constexpr reflect::Spelling spellings[] = {{"character_id", "characterId"}};
};
struct UpdateCharacterResponseJson {
  bool success;
};

// Returns the headers that a desktop browser sends, in its order. Uploads go to another site, which must not get the
// cookies: pass null there.
http::Headers browser_headers(const VezeroHost& host, std::string_view page, const std::string* cookies) {
  http::Headers headers{
      {"User-Agent", "Mozilla/5.0 (Macintosh; Intel Mac OS X 10.15; rv:147.0) Gecko/20100101 Firefox/147.0"},
      {"Accept", "*/*"},
      {"Accept-Language", "en-US,en;q=0.9"},
      {"Accept-Encoding", "gzip, deflate, br, zstd"},
      {"Referer", host.api_host + std::string(page)}};
  if (cookies) {
    headers.add("Content-Type", "application/json");
    headers.add("x-trpc-source", "client");
  }
  headers.add("Origin", host.api_host);
  headers.add("Connection", "keep-alive");
  if (cookies) headers.add("Cookie", *cookies);
  headers.add("Sec-Fetch-Dest", "empty");
  headers.add("Sec-Fetch-Mode", "cors");
  headers.add("Sec-Fetch-Site", cookies ? "same-origin" : "cross-site");
  headers.add("Priority", "u=4");
  if (cookies) headers.add("TE", "trailers");
  return headers;
}

Result<http::ClientResponse, ApiFailure> post(const VezeroWebClient& client, std::string_view procedure,
                                              std::string body, std::string_view page = "/") {
  return call_api({.method = "POST",
                   .url = fmt::format("{}/api/trpc/{}?batch=1", client.host.api_host, procedure),
                   .headers = browser_headers(client.host, page, &client.cookies),
                   .body = std::move(body),
                   .timeout = 60s});
}

template <class Payload>
Result<Payload, ApiFailure> payload_of(const http::ClientResponse& answer) {
  if (!answer.is_success()) return fail(ApiFailure::uncategorized(answer.status, answer.body));
  auto items = TRY(read_answer<std::vector<BatchResponseItem<Payload>>>(answer));
  if (!items.empty()) return std::move(items.front().result.data.json);
  constexpr auto explanation = "Empty batch response array";
  return fail(ApiFailure{UnexpectedResponseShape, answer.status, answer.body, explanation}.showing(
      {{"explanation", quoted_text(explanation)}, {"raw_body", quoted_in_full(answer.body)}}));
}

std::string generate_material_path(std::string_view extension) {
  using namespace std::chrono;
  auto now = floor<milliseconds>(system_clock::now());
  auto date = format_date(Date(floor<days>(now)));
  std::erase(date, '-');
  return fmt::format("materials/{}/{}-{:08x}.{}", date, now.time_since_epoch().count(), random_below(1ull << 32),
                     extension);
}

Result<std::string, ApiFailure> build_public_url(const std::string& upload_url, const VezeroHost& host) {
  auto url = Url::parse(upload_url);
  if (!url) return fail(ApiFailure::of_text(UrlParseError, url.error().message));
  return host.cdn_host + url->path;
}

constexpr std::string_view characters_page = "/app/characters";

}  // namespace

VezeroHost resolve_host() {
  VezeroHost custom{get_env_string_or_default("VEZERO_CUSTOM_API_HOST", ""),
                    base_url_from_env("VEZERO_CUSTOM_CDN_HOST", "")};
  if (!custom.api_host.empty() && !custom.cdn_host.empty()) return custom;
  return {"https://vezero.invalid", "https://cdn.vezero.invalid"};
}

std::string task_body(std::string_view business_type, std::string api_params) {
  return batch_request(TaskInput{std::string(business_type), {std::move(api_params)}});
}

VezeroTaskResult send_run_task_request(const VezeroWebClient& client, std::string body, OnViolationWarning on_warning) {
  auto answer = TRY(post(client, "workflow.runTask", std::move(body)));
  log_info("Response status: {}, body: {}", answer.status, answer.body);
  if (!answer.is_success()) return fail(categorize_vezero_web_error(answer.status, answer.body));
  auto task = TRY(payload_of<TaskResponseJson>(answer));
  if (task.violation_warning && on_warning == OnViolationWarning::Fail)
    return fail(refused_by_vezero(VideoGenerationViolation, answer.status, answer.body));
  return task;
}

VezeroTaskResult workflow_run_task_custom(const VezeroWebClient& client, std::string_view business_type,
                                          std::string api_params) {
  log_info("Requesting {} from Seedance2Pro (custom): {}", business_type, api_params);
  return send_run_task_request(client, task_body(business_type, std::move(api_params)));
}

Result<PreparedVezeroUpload, VezeroWebError> prepare_file_upload(const VezeroWebClient& client,
                                                                 std::string_view extension) {
  auto path = generate_material_path(extension);
  log_info("Preparing file upload with path: {}", path);
  auto answer = TRY(post(client, "uploads.signedUploadUrl", batch_request(UploadInput{path})));
  auto upload_url = TRY(payload_of<std::string>(answer));
  return PreparedVezeroUpload{std::move(upload_url), std::move(path)};
}

Result<std::string, VezeroWebError> upload_file(const VezeroHost& host, const std::string& upload_url,
                                                const std::filesystem::path& file) {
  auto public_url = TRY(build_public_url(upload_url, host));
  log_info("Uploading file to: {}", without_signature(upload_url));
  auto answer = TRY(call_api({.method = "PUT",
                              .url = upload_url,
                              .headers = browser_headers(host, "/", nullptr),
                              .body_file = file,
                              .timeout = 300s}));
  log_info("Upload response status: {}", answer.status);
  if (!answer.is_success()) return fail(ApiFailure::uncategorized(answer.status, answer.body));
  log_info("Public URL: {}", public_url);
  return public_url;
}

Result<CharacterResponseJson, VezeroWebError> generate_character(const VezeroWebClient& client, const std::string& name,
                                                                 const std::string& description,
                                                                 const std::vector<std::string>& reference_image_urls) {
  log_info("Creating character '{}'", name);
  auto body = batch_request(NewCharacterInput{name, description, reference_image_urls});
  auto answer = TRY(post(client, "character.createCharacter", std::move(body), characters_page));
  log_info("Create character response: status={}, body={}", answer.status, answer.body);
  return payload_of<CharacterResponseJson>(answer);
}

Result<void, VezeroWebError> update_character(const VezeroWebClient& client, const std::string& character_id,
                                              const std::string& name, const std::string& description) {
  log_info("Updating character '{}' (name='{}', description='{}')", character_id, name, description);
  auto body = batch_request(ChangedCharacterInput{character_id, name, description});
  auto answer = TRY(post(client, "character.updateCharacter", std::move(body), characters_page));
  log_info("Update character response: status={}, body={}", answer.status, answer.body);
  TRY(payload_of<UpdateCharacterResponseJson>(answer));
  return {};
}
