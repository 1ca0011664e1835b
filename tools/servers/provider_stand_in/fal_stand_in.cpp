/*
 * Accepts jobs over HTTP, answers at once with a request id and later posts a signed result to the
 * caller's webhook. The call operator picks the route; submit builds a Job and spawns work, which
 * sleeps, lets payload create the sample files and passes the JSON to deliver. The result names
 * addresses under /files/, which result_file serves from a temporary folder. Copies of a
 * FalStandIn share that folder, so a running job keeps it alive. Without a webhook in the query, a
 * job is accepted but no work starts.
 */
#include "tools/servers/provider_stand_in/fal_stand_in.h"

#include "lib/encoding/base64.h"
#include "lib/files/filesys/filesys.h"
#include "lib/hashing/hashing.h"
#include "lib/json/json.h"
#include "lib/log/log.h"
#include "lib/random/random.h"
#include "lib/runtime/runtime.h"
#include "lib/text/hex.h"
#include "tools/servers/provider_stand_in/sample_results.h"

namespace {

// A missing prompt counts as empty, and a missing number of images as 1.
struct Submission {
  std::optional<std::string> prompt;
  std::optional<uint32_t> num_images;
};

struct Accepted {
  std::string status = "IN_QUEUE", request_id, gateway_request_id, response_url, status_url, cancel_url;
};

struct ResultFileEntry {
  std::string url, content_type, file_name;
};

// The payload key is the name under which the result holds its file or files. The ending includes
// the dot.
struct ResultKind {
  std::vector<std::string_view> words;  // a model has this kind if its address contains one of these
  std::string payload_key, ending, content_type;
  Result<void> (*write)(const std::filesystem::path& file);
};

}  // namespace

// The fallback when no word matches. Payload recognizes this kind by its address, so it has to be
// passed on by reference and not copied.
static const ResultKind pictures{{}, "images", ".png", "image/png", write_picture};
// The first match wins.
static const ResultKind other_kinds[] = {
    {{"video", "veo", "vidu", "flux-3", "minimax", "seedance", "sora"}, "video", ".mp4", "video/mp4", write_film},
    {{"audio"}, "audio", ".mp3", "audio/mpeg", write_sound},
    {{"splat"}, "model_mesh", ".ply", "application/octet-stream", write_splat},
    {{"3d"}, "model_glb", ".glb", "model/gltf-binary", write_mesh},
};

// Goes into the webhook body as it stands, without quoting, so it has to remain valid JSON.
static constexpr std::string_view refusal_payload =
    R"({"detail":[{"loc":["body","prompt"],"type":"content_policy_violation",)"
    R"("msg":"The content could not be processed because it contained material flagged by a content checker."}]})";

struct FalStandIn::Job {
  std::string request_id, endpoint_id, webhook_url;
  std::string own_url;  // the address at which the caller reached this program
  Submission submission;

  // Searches the whole address, and the order of the rows decides: "x/video-to-audio" contains
  // both "video" and "audio" and gives a film, because that row comes first.
  const ResultKind& kind() const {
    for (const ResultKind& kind : other_kinds)
      if (std::ranges::any_of(kind.words, [&](auto word) { return endpoint_id.contains(word); })) return kind;
    return pictures;
  }
  bool is_refused() const { return submission.prompt.value_or("").contains("please fail"); }
};

static http::Response answer(int status, std::string json) {
  return {.status = status, .headers = {{"Content-Type", "application/json"}}, .body = std::move(json)};
}

static http::Response refusal(int status, std::string_view detail) {
  return answer(status, json::write(std::map<std::string, std::string>{{"detail", std::string(detail)}}));
}

Result<FalStandIn> FalStandIn::create(Settings settings) {
  return FalStandIn(std::move(settings), TRY(ScopedTempDirCreator::auto_setup().new_tempdir("fal")));
}

// The order matters. The key set is answered for any method, and after that each POST is a
// submission whose path names the model. Only submissions need the API key.
http::Response FalStandIn::operator()(http::Request& request) const {
  constexpr std::string_view files = "/files/";
  if (request.path == key_set_path) return answer(200, key_set());
  if (request.method == "POST") return submit(request);
  if (request.path.starts_with(files)) return result_file(std::string_view(request.path).substr(files.size()));
  return refusal(404, "Not Found");
}

// Checks the key before it reads the body, so a caller without it gets a 401 whatever the body
// holds. The limit is 10 MiB.
http::Response FalStandIn::submit(http::Request& request) const {
  constexpr size_t largest_body = 10 << 20;
  if (request.header("Authorization") != "Key " + settings_.api_key)
    return refusal(401, "No user found for Key ID and Secret");
  auto body = request.read_body(largest_body);
  if (!body) return refusal(body.error().status(), body.error().message);
  auto submission = json::read<Submission>(*body);
  if (!submission) return refusal(422, submission.error().display());

  // Drops the leading slash: "/a/veo" becomes the endpoint "a/veo", which can then be put into the
  // addresses below.
  Job job{.request_id = generate_random_uuid(),
          .endpoint_id = request.path.substr(1),
          .own_url = fmt::format("http://{}", request.header("Host").value_or("")),
          .submission = *std::move(submission)};
  // If the parameter is repeated, the last one wins.
  for (auto& [name, value] : http::parse_query(request.query))
    if (name == "fal_webhook") job.webhook_url = value;
  log_info("Accepted job {} for {}: {}", job.request_id, job.endpoint_id, *body);
  // The task outlives this request, so it gets copies of the job and of this object. The copied
  // key pair is the same one, so its signatures match the key set.
  if (!job.webhook_url.empty()) runtime::spawn([self = *this, job] { self.work(job); });

  auto url = fmt::format("{}/{}/requests/{}", job.own_url, job.endpoint_id, job.request_id);
  return answer(200, json::write(Accepted{.request_id = job.request_id,
                                          .gateway_request_id = job.request_id,
                                          .response_url = url,
                                          .status_url = url + "/status",
                                          .cancel_url = url + "/cancel"}));
}

http::Response FalStandIn::result_file(std::string_view name) const {
  auto file = std::make_shared<std::filesystem::path>(results_->path() / name);
  // Only files directly in the folder are served. A slash could lead out of it, and the name ".."
  // is a directory and therefore no regular file.
  if (name.contains('/') || !std::filesystem::is_regular_file(*file)) return refusal(404, "Not Found");
  return {.file = std::move(file)};
}

// Sends a webhook for refused jobs too, with the status ERROR. If the sample files cannot be
// created, it logs the error and sends nothing.
void FalStandIn::work(const Job& job) const {
  runtime::sleep_for(settings_.working_time);
  auto result = job.is_refused() ? std::string(refusal_payload) : payload(job);
  if (!result) return log_error("Job {} has no result: {}", job.request_id, result.error().display());
  auto outcome = job.is_refused() ? R"("status":"ERROR","error":"Unprocessable Entity")" : R"("status":"OK")";
  // Doubled braces stand for single ones in the format string. The outcome and the payload are
  // already JSON and are inserted unquoted.
  deliver(job, fmt::format(R"({{"request_id":"{}","gateway_request_id":"{}",{},"payload":{}}})", job.request_id,
                           job.request_id, outcome, *result));
}

Result<std::string> FalStandIn::payload(const Job& job) const {
  TRY(filesys::create_directories(results_->path()));  // the system may have removed it while this program was idle
  const ResultKind& kind = job.kind();
  // Writes one file under a fresh random name, so that jobs running at the same time do not
  // overwrite each other's results.
  auto make = [&]() -> Result<ResultFileEntry> {
    auto name = generate_random_uuid() + kind.ending;
    TRY(kind.write(results_->path() / name));
    return ResultFileEntry{fmt::format("{}/files/{}", job.own_url, name), kind.content_type, name};
  };
  auto under_its_key = [&](const auto& value) { return json::write(std::map{std::pair{kind.payload_key, value}}); };
  // Only pictures come as a list: three images give {"images":[...]} with three entries, and 0
  // gives an empty list. The other kinds hold a single file object and ignore the number.
  if (&kind != &pictures) return under_its_key(TRY(make()));
  std::vector<ResultFileEntry> files;
  for (uint32_t i = 0; i < job.submission.num_images.value_or(1); ++i) files.push_back(TRY(make()));
  return under_its_key(files);
}

// Retries until the webhook accepts the result, like fal, because this may finish a job before the server has stored
// it.
void FalStandIn::deliver(const Job& job, const std::string& body) const {
  constexpr int most_attempts = 10;
  for (int attempt = 1; attempt <= most_attempts; ++attempt) {
    // Signs anew for each attempt, so the timestamp is current and the delivery id differs, while
    // the request id in the body stays the same.
    auto taken = http::fetch(signed_delivery(job.webhook_url, body, utc_now()));
    if (taken && taken->is_success()) return log_info("Delivered job {} to {}", job.request_id, job.webhook_url);
    log_warn("Could not deliver job {} to {}: {}", job.request_id, job.webhook_url,
             taken ? fmt::format("HTTP {}", taken->status) : taken.error().message);
    // The wait doubles each time. With a working time of 1 s it is 2 s after the first attempt, 4
    // s after the second and 512 s after the ninth, which makes 1022 s before the tenth.
    runtime::sleep_for((1 << attempt) * settings_.working_time);
  }
}

std::string FalStandIn::key_set() const {
  return fmt::format(R"({{"keys":[{{"kty":"OKP","crv":"Ed25519","x":"{}"}}]}})", base64url_encode(keys_.public_key()));
}

http::ClientRequest FalStandIn::signed_delivery(std::string webhook_url, std::string body, DateTime time) const {
  auto timestamp = std::to_string(time.time_since_epoch().count());
  std::string delivery_id = generate_random_uuid(), user_id = "stand-in";
  // The receiver rebuilds this text from the headers and the body, so the order of the four parts
  // and the line breaks must stay. It has to be signed before the return statement moves the body
  // away.
  auto signature = keys_.sign(fmt::format("{}\n{}\n{}\n{}", delivery_id, user_id, timestamp, sha256_hash_bytes(body)));
  return {.method = "POST",
          .url = std::move(webhook_url),
          .headers = {{"Content-Type", "application/json"},
                      {"X-Fal-Webhook-Request-Id", delivery_id},
                      {"X-Fal-Webhook-User-Id", user_id},
                      {"X-Fal-Webhook-Timestamp", timestamp},
                      {"X-Fal-Webhook-Signature", to_hex(signature)}},
          .body = std::move(body),
          .timeout = std::chrono::minutes(5),
          .idle_timeout = std::chrono::minutes(5)};
}
