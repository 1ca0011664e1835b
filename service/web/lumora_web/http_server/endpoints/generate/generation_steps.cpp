#include "service/web/lumora_web/http_server/endpoints/generate/generation_steps.h"

#include "lib/text/text.h"
#include "schema/database/mysql_queries/queries/idempotency_tokens/idempotency_tokens.h"
#include "service/web/lumora_web/http_server/common_responses/media_lookups.h"
#include "service/web/lumora_web/http_server/endpoints/generate/test_triggers.h"
#include "service/web/lumora_web/http_server/validations/texts.h"
#include "service/web/lumora_web/state/server_state.h"

namespace generation_steps {

Result<void, CommonWebError> test_payment_failure(Generation& generation) {
  return payments_error_test(generation.request.prompt.value_or(""));
}

Result<void, CommonWebError> find_caller(Generation& generation) {
  auto& [request, server, _] = generation.call;
  auto user = server.session_checker.maybe_get_user_session(request);
  if (!user) {
    generation.log(LogLevel::Warn, "Session checker error: {}", user.error().debug());
    return fail(CommonWebError(Error(user.error())));
  }
  generation.user = *std::move(user);
  generation.visitor = server.visitor_cookies.get_avt_token_from_request(request);
  return {};
}

Result<void, CommonWebError> require_login(Generation& generation) {
  if (!generation.user) return fail(CommonWebError::NotAuthorized);
  return {};
}

Result<void, CommonWebError> check_token_format(Generation& generation) {
  TRY(validate_idempotency_token_format(generation.request.uuid_idempotency_token));
  return {};
}

static Result<void, CommonWebError> use_token(Generation& generation, std::string_view message) {
  auto inserted =
      mysql_queries::insert_idempotency_token(generation.call.server.mysql, generation.request.uuid_idempotency_token);
  if (inserted) return {};
  generation.log(LogLevel::Error, "Error inserting idempotency token: {}", inserted.error().debug());
  return fail(CommonWebError::bad_input(std::string(message)));
}
Result<void, CommonWebError> use_token_else_repeated(Generation& generation) {
  return use_token(generation, "repeated idempotency token");
}
Result<void, CommonWebError> use_token_else_invalid(Generation& generation) {
  return use_token(generation, "invalid idempotency token");
}

// ---- media ----

static Result<std::optional<std::vector<std::string>>, CommonWebError> look_up(const Generation& generation,
                                                                               const MediaFileTokens& tokens) {
  auto& server = generation.call.server;
  generation.log(LogLevel::Info, "Looking up image media tokens: {}", debug(tokens));
  return lookup_image_urls_as_optional_list(server.mysql, server.media_host, tokens);
}

Result<void, CommonWebError> look_up_images(Generation& generation) {
  const auto& images = generation.request.images;
  if (!images) return {};
  generation.image_urls = TRY(look_up(generation, *images));
  for (const auto& image : *images)
    generation.context_items.push_back({image, PromptContextSemanticType::ImageReference});
  return {};
}

Result<void, CommonWebError> look_up_frames(Generation& generation) {
  using enum PromptContextSemanticType;
  const auto& [start, end] = std::tie(generation.request.start_frame, generation.request.end_frame);
  if (end && !start) return fail(CommonWebError::bad_input("Media for end frame not found."));
  if (!start) return {};
  generation.context_items = {{*start, VideoStartFrame}};
  MediaFileTokens tokens{*start};
  if (end) {
    generation.context_items.push_back({*end, VideoEndFrame});
    tokens.push_back(*end);
  }
  auto urls = TRY(look_up(generation, tokens));
  generation.start_frame_url = urls->front();
  if (end) generation.end_frame_url = urls->back();
  return {};
}

Result<void, CommonWebError> require_start_frame(Generation& generation) {
  if (generation.request.start_frame) return {};
  generation.log(LogLevel::Warn, "No media file token provided");
  return fail(CommonWebError::bad_input("No media file token provided"));
}

static Result<std::string, CommonWebError> picture_url(const Generation& generation, MediaFileType type,
                                                       const mysql_queries::MediaFileLocation& location) {
  using enum MediaFileType;
  if (type != Image && type != Jpg && type != Png)
    return fail(CommonWebError::bad_input("Media file must be a JPG or PNG image"));
  return generation.call.server.media_host.url(location.bucket_path().full_object_path());
}

Result<void, CommonWebError> look_up_start_picture(Generation& generation) {
  const MediaFileToken& token = *generation.request.start_frame;
  auto file = mysql_queries::get_media_file(generation.call.server.mysql, token, false);
  if (!file) {
    generation.log(LogLevel::Warn, "Error looking up media_file: {}", debug(file.error()));
    return fail(CommonWebError(file.error()));
  }
  if (!*file) {
    generation.log(LogLevel::Warn, "MediaFile not found: {}", debug(token));
    return fail(CommonWebError::NotFound);
  }
  generation.start_frame_url = TRY(picture_url(generation, (*file)->media_type, (*file)->location));
  return {};
}

Result<void, CommonWebError> look_up_frame_pictures(Generation& generation) {
  const GenerationRequest& request = generation.request;
  MediaFileTokens tokens{*request.start_frame};
  if (request.end_frame) tokens.push_back(*request.end_frame);
  for (const auto& file : TRY(fetch_all_required_media_files(generation.call.server.mysql, tokens))) {
    auto url = TRY(picture_url(generation, file.media_type, file.location));
    (file.token == *request.start_frame ? generation.start_frame_url : generation.end_frame_url) = std::move(url);
  }
  return {};
}

Result<void, CommonWebError> trim_prompt(Generation& generation) {
  generation.request.prompt = trim(generation.request.prompt.value_or(""));
  return {};
}

}  // namespace generation_steps
