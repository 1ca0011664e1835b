/*
 * Orders worlds, polls for them and uploads the files they are made from. Calls to the API go
 * through `send`, which adds the address and the key, logs failures and turns a bad status into an
 * error, so that read_answer parses successes only. To use a file, prepare_upload comes first,
 * then upload_to_signed_url with the URL it returned, and last generate_world with the asset's id
 * in its prompt. The upload bypasses `send`, because its URL is already complete and the API key
 * must not go there.
 */
#include "api_clients/worldlabs_api_client/worldlabs_api_client.h"

#include "api_clients/worldlabs_api_client/get_operation.h"
#include "lib/json/omit_empty.h"
#include "lib/log/log.h"
#include "lib/text/text.h"

using enum ApiFailure::Kind;

namespace {

struct Marble {
  std::string_view api_name;
  // The index is the number of a WorldLabsInputKind: text, image, panorama, several images, video.
  // Reordering that enum would change prices without an error.
  std::array<uint64_t, 5> credits;  // by kind of input
};

// Two pairs of models share an API name and prices: Marble0p1Mini is ordered as the 1.0 draft, and
// Marble0p1Plus as 1.0.
Marble marble_of(WorldLabsModel model) {
  switch (model) {
    case WorldLabsModel::Marble0p1Mini:
    case WorldLabsModel::Marble1p0Draft: return {"marble-1.0-draft", {230, 230, 150, 250, 250}};
    case WorldLabsModel::Marble0p1Plus:
    case WorldLabsModel::Marble1p0: return {"marble-1.0", {1580, 1580, 1500, 1600, 1600}};
    case WorldLabsModel::Marble1p1: return {"marble-1.1", {1580, 1580, 1500, 1600, 1600}};
    case WorldLabsModel::Marble1p1Plus: return {"marble-1.1-plus", {3080, 3080, 3000, 3100, 3100}};
  }
  // Every enumerator returns above. A new model needs a case of its own, since reaching this line
  // is undefined behaviour.
  std::unreachable();
}

// The field names become the JSON keys. generate_world fills this by position, so a change of
// order here must be made there too.
struct RawRequest {
  WorldPrompt world_prompt;
  reflect::OmitEmpty<std::string> display_name;
  std::string model;
  reflect::OmitEmpty<uint32_t> seed;
  reflect::OmitEmpty<std::vector<std::string>> tags;
  reflect::OmitEmpty<WorldPermission> permission;
};
struct RawResponse {
  std::string operation_id;
  std::optional<bool> done;
};
struct RawUploadRequest {
  std::string file_name, kind, extension;
};

// `call` is just the name used in the logs. The request's URL is overwritten, so callers pass a
// path below /marble/v1/ instead.
Result<http::ClientResponse, WorldLabsError> send(const ProviderSettings& world_labs, std::string_view call,
                                                  std::string_view path, http::ClientRequest request) {
  request.url = fmt::format("{}/marble/v1/{}", world_labs.base_url, path);
  request.headers.add("WLT-Api-Key", world_labs.api_key);
  auto answer = call_api(std::move(request));
  if (!answer) {
    log_error("Error during {} request: {}", call, quoted_text(answer.error().message));
    return fail(answer.error());
  }
  // An answer with an error status still counts as an answer for call_api, so the status has to be
  // checked here.
  auto error = filter_world_labs_http_error(answer->status, answer->body);
  if (!error) return *std::move(answer);
  log_error("{} returned error (code {}): {}", call, answer->status, quoted_text(answer->body));
  return fail(*std::move(error));
}

Result<http::ClientResponse, WorldLabsError> post(const ProviderSettings& world_labs, std::string_view call,
                                                  std::string_view path, std::string body,
                                                  std::chrono::milliseconds timeout) {
  return send(world_labs, call, path,
              {.method = "POST",
               .headers = {{"Content-Type", "application/json"}},
               .body = std::move(body),
               .timeout = timeout});
}

}  // namespace

// 402 means missing credits whatever the body says. A 403 is a content rejection only if the body
// has one of the two words in any case; otherwise it is uncategorized like other failures, such as
// a 500.
std::optional<WorldLabsError> filter_world_labs_http_error(int status, const std::string& body) {
  if (status >= 200 && status < 300) return std::nullopt;
  if (status == 402) return ApiFailure{InsufficientCredits, status, body};
  auto lower = to_lower(body);
  if (status == 403 && (lower.contains("nsfw") || lower.contains("sexuality")))
    return ApiFailure{NsfwContentPolicyRejected, status, body, body}.showing({{"message", quoted_in_full(body)}});
  return ApiFailure::uncategorized(status, body);
}

WorldLabsCost calculate_cost(WorldLabsModel model, WorldLabsInputKind input) {
  auto credits = marble_of(model).credits[std::to_underlying(input)];
  // Eight cents buy 100 credits, and fractions of a cent are dropped: 1580 credits give 12640 /
  // 100 = 126 cents. Dividing first would lose more: 230 credits would cost 16 cents instead of
  // 18.
  return {credits, credits * 8 / 100};
}

Result<StartedWorld, WorldLabsError> generate_world(const ProviderSettings& world_labs,
                                                    const GenerateWorldRequest& request,
                                                    std::chrono::milliseconds timeout) {
  RawRequest raw{
      request.world_prompt,     omit_empty(request.display_name), std::string(marble_of(request.model).api_name),
      omit_empty(request.seed), omit_empty(request.tags),         omit_empty(request.permission)};
  auto answer = TRY(post(world_labs, "generate_world", "worlds:generate", json::write(raw), timeout));
  auto operation = TRY(read_answer<RawResponse>(answer));
  // An answer without `done` counts as not finished, so the caller goes on to poll.
  return StartedWorld{std::move(operation.operation_id), operation.done.value_or(false)};
}

Result<GetOperationResponse, WorldLabsError> get_operation(const ProviderSettings& world_labs,
                                                           std::string_view operation_id,
                                                           std::chrono::milliseconds timeout) {
  auto answer =
      TRY(send(world_labs, "get_operation", fmt::format("operations/{}", operation_id), {.timeout = timeout}));
  auto operation = TRY(read_answer<GetOperationResponse>(answer));
  // A caller that finds a world can thus rely on its id. The rest of the operation is kept, so
  // `done` may be true although there is no world.
  if (operation.world && !operation.world->world_id) {
    log_warn("Operation response present but missing world_id — skipping world parse");
    operation.world.reset();
  }
  return operation;
}

Result<PreparedWorldLabsUpload, WorldLabsError> prepare_upload(const ProviderSettings& world_labs,
                                                               const std::string& file_name, const std::string& kind,
                                                               std::chrono::milliseconds timeout) {
  auto body = json::write(RawUploadRequest{file_name, kind, extension_from_file_name(file_name)});
  auto answer = TRY(post(world_labs, "prepare_upload", "media-assets:prepare_upload", std::move(body), timeout));
  return read_answer<PreparedWorldLabsUpload>(answer);
}

Result<void, WorldLabsError> upload_to_signed_url(const RawUploadInfo& upload, const std::filesystem::path& file,
                                                  const std::string& content_type, std::chrono::milliseconds timeout) {
  http::Headers headers{{"Content-Type", content_type}};
  // These are set after the content type, so that a required Content-Type takes the place of the
  // one passed in.
  if (upload.required_headers)
    for (const auto& [name, value] : *upload.required_headers) headers.set(name, value);
  auto answer = call_api({.method = "PUT",
                          .url = upload.upload_url,
                          .headers = std::move(headers),
                          .body_file = file,
                          .timeout = timeout});
  if (!answer) {
    log_error("Error during signed URL upload: {}", quoted_text(answer.error().message));
    return fail(answer.error());
  }
  if (answer->is_success()) return {};
  log_error("Signed URL upload failed (code {}): {}", answer->status, quoted_text(answer->body));
  // The body isn't searched for content words as in filter_world_labs_http_error: a 403 here comes
  // from the storage and says nothing about the prompt.
  return fail(ApiFailure::of_answer(GoogleUploadFailed, answer->status, answer->body));
}

std::string extension_from_file_name(std::string_view name) {
  auto dot = name.rfind('.');
  // Only the last dot counts: "a.b.JPG" gives "jpg". A name that ends in a dot gives an empty
  // extension, not "png".
  return dot == name.npos ? "png" : to_lower(name.substr(dot + 1));
}
