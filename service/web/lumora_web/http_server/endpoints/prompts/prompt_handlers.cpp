// Endpoints for prompts. Anyone who knows a prompt's token may read it, and public media files reveal theirs.
#include "lib/deprecated/http_server_common/request.h"
#include "lib/text/text.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/prompt_context_items/prompt_context_items.h"
#include "schema/database/mysql_queries/queries/prompts/prompts.h"
#include "service/web/lumora_web/http_server/common_responses/media_file_links.h"
#include "service/web/lumora_web/http_server/common_responses/source_files.h"
#include "service/web/lumora_web/http_server/session/ended_session.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/http_server/web_utils/idempotency.h"
#include "service/web/lumora_web/http_server/web_utils/limit_storing.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::log_failure;

namespace {

// ---- What all readers see ----

struct GetPromptImageContextItem {
  MediaFileToken media_token;
  PromptContextSemanticType semantic;
  MediaLinks media_links;
};
using ContextImages = std::vector<GetPromptImageContextItem>;

// Only their creator and staff see private and deleted files.
void add(ContextImages& images, const ServerState& server, const std::optional<SessionUserRecord>& viewer,
         const mysql_queries::StoredPromptContextItem& item) {
  // An item without a creator matches no user, so if it is private only moderators see it.
  bool sees_private = viewer && (item.maybe_creator_user_token == viewer->user_token || is_moderator(*viewer));
  // This permission opens deleted files but not private ones. The check for private files comes
  // first, so a file that is both stays hidden from such staff.
  bool sees_deleted = sees_private || (viewer && viewer->permissions.can_delete_other_users_tts_results);
  if (item.creator_set_visibility == Visibility::Private && !sees_private) return;
  if (item.is_deleted && !sees_deleted) return;
  images.push_back({item.media_token, item.context_semantic_type,
                    media_links_of(server.media_host, item.location, item.created_at)});
}

// Shared by the single and the batch answer, which both flatten it into their own fields. A field
// added here shows up in both.
struct PromptSettings {
  std::optional<CommonModelType> maybe_model_type;
  std::optional<CommonModelClass> maybe_model_class;
  std::optional<GenerationProvider> maybe_generation_provider;
  std::optional<std::string> maybe_positive_prompt, maybe_negative_prompt;
  std::optional<CommonGenerationMode> maybe_generation_mode;
  std::optional<CommonAspectRatio> maybe_aspect_ratio;
  std::optional<CommonResolution> maybe_resolution;
  std::optional<CommonBitrate> maybe_bitrate;
  std::optional<uint8_t> maybe_batch_count;
  std::optional<bool> maybe_generate_audio;
  std::optional<uint32_t> maybe_duration_seconds;
  // Missing, not an empty list, if there are no images that the viewer may see.
  std::optional<ContextImages> maybe_context_images;
};

// Takes any row type with these field names, so the single and the batch query can share it. A
// column added here must exist in both row types.
template <class Row>
PromptSettings settings_of(const Row& row, ContextImages images) {
  PromptSettings settings{
      .maybe_model_type = row.maybe_model_type,
      .maybe_generation_provider = row.maybe_generation_provider,
      .maybe_positive_prompt = row.maybe_positive_prompt,
      .maybe_negative_prompt = row.maybe_negative_prompt,
      .maybe_generation_mode = row.maybe_generation_mode,
      .maybe_aspect_ratio = row.maybe_aspect_ratio,
      .maybe_resolution = row.maybe_resolution,
      .maybe_bitrate = row.maybe_bitrate,
      .maybe_batch_count = row.maybe_batch_count,
      .maybe_generate_audio = row.maybe_generate_audio,
      .maybe_duration_seconds = row.maybe_duration_seconds,
  };
  // Not stored with the prompt but derived from the model type, so it is missing if the type is.
  if (row.maybe_model_type) settings.maybe_model_class = get_model_class(*row.maybe_model_type);
  if (!images.empty()) settings.maybe_context_images = std::move(images);
  return settings;
}

// ---- One prompt ----

struct PromptInfoModeratorFields {
  // PromptInfo shows this duration to all readers as well; the workflows below are shown only
  // here.
  std::optional<uint64_t> maybe_inference_duration_millis;
  std::optional<std::string> main_ipa_workflow, face_detailer_workflow, upscaler_workflow;
};

struct PromptInfo {
  PromptToken token;
  PromptType prompt_type;
  reflect::Flattened<PromptSettings> settings;
  std::optional<std::string> maybe_travel_prompt;
  std::optional<StyleTransferName> maybe_style_name;
  std::optional<uint64_t> maybe_inference_duration_millis;
  std::optional<float> maybe_strength;
  std::optional<uint8_t> maybe_frame_skip;
  bool used_face_detailer, used_upscaler, lipsync_enabled, lcm_disabled, use_cinematic;
  std::optional<MediaFileToken> maybe_global_ipa_image_token;
  // Set only if the caller may ban users.
  std::optional<PromptInfoModeratorFields> maybe_moderator_fields;
  DateTime created_at;
};

struct GetPromptSuccessResponse {
  bool success = true;
  PromptInfo prompt;
};

PromptInfo describe(const mysql_queries::Prompt& prompt, ContextImages images, bool for_moderator) {
  // A prompt without other arguments gets a default payload, so the lines below need no check of
  // their own: optional values stay missing and the flags become false.
  auto more = prompt.maybe_other_args.value_or(mysql_queries::PromptInnerPayload());
  PromptInfo info{
      .token = prompt.token,
      .prompt_type = prompt.prompt_type,
      .settings = settings_of(prompt, std::move(images)),
      .maybe_travel_prompt = more.travel_prompt,
      .maybe_style_name = mysql_queries::to_style_name(more.style_name.value_or("")),
      .maybe_inference_duration_millis = more.inference_duration,
      .maybe_strength = more.strength,
      .maybe_frame_skip = more.frame_skip,
      .used_face_detailer = more.face_detailer.value_or(false),
      .used_upscaler = more.used_upscaler.value_or(false),
      .lipsync_enabled = more.lipsync_enabled.value_or(false),
      .lcm_disabled = more.disable_lcm.value_or(false),
      .use_cinematic = more.use_cinematic.value_or(false),
      .maybe_global_ipa_image_token = more.global_ipa_token,
      .created_at = prompt.created_at,
  };
  if (for_moderator)
    info.maybe_moderator_fields = {more.inference_duration, more.main_ipa_workflow, more.face_detailer_workflow,
                                   more.upscaler_workflow};
  return info;
}

// Reads one prompt for its token. The prompt itself is shown to anyone, while its context images
// and the global image token are filtered by who is asking.
Result<GetPromptSuccessResponse, CommonWebError> get_prompt(Call& call, PathToken<PromptToken> token) {
  const ServerState& server = call.server;
  // `caller` is the signed-in user and may be empty; an error in the session lookup ends the
  // request. find_viewer is asked only if there is no such user.
  auto caller = TRY(server.session_checker.maybe_get_user_session(call.request));
  auto viewer = caller ? caller : TRY(find_viewer(call));  // programs see their owner's images, but no staff fields
  auto prompt = TRY(log_failure(LogLevel::Warn, "query error", mysql_queries::get_prompt(server.mysql, token)));
  // A failed query has already returned above, so an empty result here means that there is no such
  // prompt.
  if (!prompt) return fail(CommonWebError(CommonWebError::NotFound));

  ContextImages images;
  // Context images are an extra: if listing them fails, this is logged and the prompt is still
  // returned, without images.
  if (auto items = log_failure(LogLevel::Warn, "Error listing prompt context items",
                               mysql_queries::list_prompt_context_items(server.mysql, token)))
    for (const auto& item : *items) add(images, server, viewer, item);
  bool for_moderator = caller && caller->permissions.can_ban_users;
  auto info = describe(*prompt, std::move(images), for_moderator);
  // The callback clears the token inside `info`, so this must happen before `info` is moved into
  // the response. If the check itself fails, the whole request fails instead of revealing the
  // token.
  if (auto& image = info.maybe_global_ipa_image_token)
    TRY(hide_private_sources(call, {{*image, {prompt->maybe_creator_user_token, {}}, [&] { image.reset(); }}}));
  return GetPromptSuccessResponse{.prompt = std::move(info)};
}

// ---- Many prompts ----

struct BatchGetPromptsQuery {
  std::vector<std::string> tokens;
};

struct BatchPromptInfo {
  PromptToken token;
  reflect::Flattened<PromptSettings> settings;
  DateTime created_at;
};

struct BatchGetPromptsResponse {
  bool success = true;
  std::vector<BatchPromptInfo> prompts;
};

// The batch leaves out these three kinds, whereas get_prompt returns context items of each kind.
bool is_shown_in_batch(PromptContextSemanticType type) {
  using enum PromptContextSemanticType;
  return type != ImageSource && type != ImageMask && type != AudioReference;
}

// Removes duplicates twice: first among the texts as given, then after trimming. " a" and "a" thus
// count as two towards the limit but give one token. The views in `given` point into the query's
// strings, which must outlive them.
Result<std::vector<PromptToken>, CommonWebError> tokens_to_read(const BatchGetPromptsQuery& query) {
  constexpr size_t most = 100;
  std::set<std::string_view> given(query.tokens.begin(), query.tokens.end());
  // Counts distinct texts, so 150 copies of one token pass, while 101 different ones are refused
  // before any query.
  if (given.size() > most)
    return fail(CommonWebError::bad_input(fmt::format("tokens must contain at most {} items", most)));
  std::set<PromptToken> tokens;
  // Blank entries are dropped without an error, so the result can be empty.
  for (auto token : given)
    if (auto trimmed = trim(token); !trimmed.empty()) tokens.emplace(std::string(trimmed));
  // The set returns the tokens sorted, not in the client's order. Clients should match prompts by
  // their token, not by position.
  return std::vector(tokens.begin(), tokens.end());
}

Result<BatchGetPromptsResponse, CommonWebError> batch_get_prompts(Call& call, Query<BatchGetPromptsQuery> query) {
  const ServerState& server = call.server;
  auto tokens = TRY(tokens_to_read(*query));
  // Any error here is treated as a visitor who isn't signed in, who still gets the public images.
  // get_prompt is stricter and returns such errors.
  auto viewer = find_viewer(call).value_or(std::nullopt);  // anyone may ask, even with an invalid cookie
  auto prompts = TRY(log_failure(LogLevel::Warn, "Batch get prompts query error",
                                 mysql_queries::batch_get_prompts(server.mysql, tokens)));
  // Unlike in get_prompt, a failure to list the items fails the whole batch.
  auto items = TRY(log_failure(LogLevel::Warn, "Batch list prompt context items query error",
                               mysql_queries::batch_list_prompt_context_items(server.mysql, tokens)));
  std::map<PromptToken, ContextImages> images;
  // The index creates a list for the prompt even if add then hides the image. That does no harm,
  // because settings_of leaves out empty lists.
  for (const auto& item : items)
    if (is_shown_in_batch(item.context_semantic_type)) add(images[item.prompt_token], server, viewer, item);

  BatchGetPromptsResponse response;
  // Goes by the rows found, so a token without a row is simply absent from the answer. The index
  // gives an empty list for a prompt without images; moving the list out relies on each token
  // having one row.
  for (const auto& prompt : prompts)
    response.prompts.push_back({.token = prompt.token,
                                .settings = settings_of(prompt, std::move(images[prompt.token])),
                                .created_at = prompt.created_at});
  return response;
}

// ---- Storing a client's own prompt ----

struct CreatePromptRequest {
  // Good for one stored prompt: create_prompt spends it before inserting.
  std::string uuid_idempotency_token;
  std::optional<std::string> positive_prompt, negative_prompt;
  std::optional<CommonModelType> model_type;
  std::optional<GenerationProvider> generation_provider;
  std::optional<CommonGenerationMode> maybe_generation_mode;
  std::optional<CommonAspectRatio> maybe_aspect_ratio;
  std::optional<CommonResolution> maybe_resolution;
  std::optional<uint8_t> maybe_batch_count;
  std::optional<bool> maybe_generate_audio;
  std::optional<uint32_t> maybe_duration_seconds;
};

struct CreatePromptResponse {
  bool success = true;
  PromptToken prompt_token;
};

// A missing text stays missing, but one of only blanks becomes an empty string.
std::optional<std::string> trimmed(const std::optional<std::string>& text) {
  return text ? std::optional<std::string>(trim(*text)) : std::nullopt;
}

// The order matters: the session and limit checks come before the token is spent, so a client
// refused by them can try again with the same token. If the insert fails after that, the token is
// already used up and a new one is needed.
Result<CreatePromptResponse, CommonWebError> create_prompt(Call& call, CreatePromptRequest request) {
  auto creator = TRY(find_user_session(call));
  TRY(reject_ended_session(call));
  TRY(limit_storing(call, creator));
  if (!spend_idempotency_token(call.server.mysql, request.uuid_idempotency_token))
    return fail(CommonWebError::bad_input("invalid idempotency token"));
  mysql_queries::InsertPromptArgs prompt{
      .maybe_model_type = request.model_type,
      .maybe_generation_provider = request.generation_provider,
      .maybe_positive_prompt = trimmed(request.positive_prompt),
      .maybe_negative_prompt = trimmed(request.negative_prompt),
      .maybe_generation_mode = request.maybe_generation_mode,
      .maybe_aspect_ratio = request.maybe_aspect_ratio,
      .maybe_resolution = request.maybe_resolution,
      .maybe_batch_count = request.maybe_batch_count,
      .maybe_generate_audio = request.maybe_generate_audio,
      .maybe_duration_seconds = request.maybe_duration_seconds,
      .creator_ip_address = get_request_ip(call.request),
  };
  // Signed-out clients may store prompts too. Theirs have no creator, only the IP address.
  if (creator) prompt.maybe_creator_user_token = creator->user_token;
  auto token = TRY(
      log_failure(LogLevel::Error, "error inserting prompt", mysql_queries::insert_prompt(call.server.mysql, prompt)));
  return CreatePromptResponse{.prompt_token = std::move(token)};
}

}  // namespace

http::Response get_prompt_handler(Call& call) { return answer(call, get_prompt); }
http::Response batch_get_prompts_handler(Call& call) { return answer(call, batch_get_prompts); }
http::Response create_prompt_handler(Call& call) { return answer(call, create_prompt); }
