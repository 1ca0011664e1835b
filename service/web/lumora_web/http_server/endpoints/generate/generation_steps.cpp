#include "service/web/lumora_web/http_server/endpoints/generate/generation_steps.h"

#include "lib/deprecated/http_server_common/request.h"
#include "lib/json/json.h"
#include "lib/runtime/anonymous_callers.h"
#include "lib/text/text.h"
#include "service/web/lumora_web/http_server/endpoints/generate/test_triggers.h"
#include "service/web/lumora_web/http_server/session/ended_session.h"
#include "service/web/lumora_web/http_server/validations/texts.h"
#include "service/web/lumora_web/http_server/web_utils/idempotency.h"
#include "service/web/lumora_web/state/server_state.h"

namespace generation_steps {

using mysql_queries::PromptContextItem;
using enum PromptContextSemanticType;

Result<void, CommonWebError> test_payment_failure(Generation& generation) {
  return payments_error_test(generation.request.prompt.value_or(""));
}

static Result<void, SessionCheckerError> read_caller(Generation& generation) {
  auto& server = generation.call.server;
  auto user = server.session_checker.maybe_get_user_session(generation.call.request);
  if (!user) {
    generation.log(LogLevel::Warn, "Session checker error: {}", user.error().debug());
    return fail(std::move(user).error());
  }
  generation.user = *std::move(user);
  generation.visitor = server.visitor_cookies.get_avt_token_from_request(generation.call.request);
  return {};
}

static Result<void, CommonWebError> check_caller(const Generation& generation) {
  if (!generation.user || !generation.user->is_banned) return reject_ended_session(generation.call);
  generation.log(LogLevel::Warn, "user is banned: {}", quoted_text(generation.user->user_token.text));
  return fail(CommonWebError(CommonWebError::NotAuthorized));
}

Result<void, CommonWebError> find_caller(Generation& generation) {
  auto read = read_caller(generation);
  if (!read) return fail(CommonWebError::from_error(read.error()));  // 500 for any error
  return check_caller(generation);
}

Result<void, CommonWebError> find_caller_else_refuse(Generation& generation) {
  TRY(read_caller(generation));
  return check_caller(generation);
}

Result<void, CommonWebError> require_login(Generation& generation) {
  if (!generation.user) return fail(CommonWebError(CommonWebError::NotAuthorized));
  return {};
}

Result<void, CommonWebError> write_debug_log(Generation& generation) {
  auto& request = generation.call.request;
  generation.debug_log = {.maybe_creator_user_token = generation.user->user_token,
                          .maybe_ip_address = get_request_ip(request),
                          .maybe_url = request.target};
  std::string body;
  json::write_to(body, RequestType(generation.model.request_name, generation.model.fields), &generation.request);
  generation.debug_log->write(generation.call.server.mysql, DebugLogType::HttpRequest, std::move(body));
  return {};
}

Result<void, CommonWebError> check_token_format(Generation& generation) {
  TRY(validate_idempotency_token_format(generation.request.uuid_idempotency_token));
  return {};
}

static Result<void, CommonWebError> use_token(Generation& generation, std::string message) {
  if (!runtime::may_call_third_parties()) return fail(CommonWebError(CommonWebError::TooManyRequests));
  if (spend_idempotency_token(generation.call.server.mysql, generation.request.uuid_idempotency_token)) return {};
  return fail(CommonWebError::bad_input(std::move(message)));
}
Result<void, CommonWebError> use_token_else_repeated(Generation& generation) {
  return use_token(generation, "repeated idempotency token");
}
Result<void, CommonWebError> use_token_else_invalid(Generation& generation) {
  return use_token(generation, "invalid idempotency token");
}

// ---- Media ----

static bool limits_size(const GenerationModel& model) {
  return model.type && get_model_class(*model.type) != CommonModelClass::Image && !model.copies_media;
}

Result<void, CommonWebError> look_up_media(Generation& generation, std::vector<PromptContextItem> items) {
  auto& server = generation.call.server;
  MediaFileTokens tokens;
  for (const auto& item : items) tokens.push_back(item.media_token);
  generation.context_items = std::move(items);
  if (tokens.empty()) return {};
  generation.log(LogLevel::Info, "Looking up image media tokens: {}", debug(tokens));
  generation.media =
      TRY(lookup_image_urls_as_map(server.mysql, server.media_host, tokens, limits_size(generation.model)));
  return {};
}

Result<void, CommonWebError> look_up_images(Generation& generation) {
  auto& images = generation.request.images;
  if (images && images->empty()) images.reset();
  std::vector<PromptContextItem> items;
  for (const auto& image : images.value_or(MediaFileTokens{})) items.push_back({image, ImageReference});
  return look_up_media(generation, std::move(items));
}

Result<void, CommonWebError> look_up_any_frame(Generation& generation) {
  std::vector<PromptContextItem> items;
  if (const auto& first = generation.request.image) items.push_back({*first, VideoStartFrame});
  if (const auto& last = generation.request.end_image) items.push_back({*last, VideoEndFrame});
  return look_up_media(generation, std::move(items));
}

Result<void, CommonWebError> look_up_frames(Generation& generation) {
  if (generation.request.end_image && !generation.request.image)
    return fail(CommonWebError::bad_input("Media for end frame not found."));
  return look_up_any_frame(generation);
}

Result<void, CommonWebError> require_image(Generation& generation) {
  if (generation.request.image) return {};
  generation.log(LogLevel::Warn, "No media file token provided");
  return fail(CommonWebError::bad_input("No media file token provided"));
}

static Result<void, CommonWebError> require_picture(MediaFileType type) {
  if (type == MediaFileType::Image || type == MediaFileType::Jpg || type == MediaFileType::Png) return {};
  return fail(CommonWebError::bad_input("Media file must be a JPG or PNG image"));
}

Result<void, CommonWebError> look_up_image(Generation& generation) {
  auto& server = generation.call.server;
  const MediaFileToken& token = *generation.request.image;
  auto files = mysql_queries::batch_get_media_file_thumbnails_by_tokens(server.mysql, {token});
  if (!files) {
    generation.log(LogLevel::Warn, "Error looking up media_file: {}", debug(files.error()));
    return fail(CommonWebError(files.error()));
  }
  if (files->empty()) {
    generation.log(LogLevel::Warn, "MediaFile not found: {}", debug(token));
    return fail(CommonWebError(CommonWebError::NotFound));
  }
  TRY(require_picture(files->front().media_type));
  generation.media[token] = url_for_provider(server.media_host, files->front(), limits_size(generation.model));
  return {};
}

Result<void, CommonWebError> fetch_media(Generation& generation, const MediaFileTokens& tokens, bool must_be_pictures) {
  auto& server = generation.call.server;
  for (const auto& file : TRY(fetch_all_required_media_files(server.mysql, tokens))) {
    if (must_be_pictures) TRY(require_picture(file.media_type));
    generation.media[file.token] = url_for_provider(server.media_host, file, limits_size(generation.model));
  }
  return {};
}

Result<void, CommonWebError> require_and_look_up_images(Generation& generation) {
  const auto& images = generation.request.images;
  if (!images) {
    generation.log(LogLevel::Warn, "No image media tokens provided");
    return fail(CommonWebError::bad_input("No image media tokens provided"));
  }
  for (const auto& image : *images) generation.context_items.push_back({image, ImageReference});
  return fetch_media(generation, *images);
}

Result<void, CommonWebError> look_up_first_and_last(Generation& generation) {
  MediaFileTokens tokens{*generation.request.image};
  if (const auto& last = generation.request.end_image) tokens.push_back(*last);
  return fetch_media(generation, tokens, true);
}

Result<void, CommonWebError> trim_prompt(Generation& generation) {
  generation.request.prompt = trim(generation.request.prompt.value_or(""));
  return {};
}

}  // namespace generation_steps
