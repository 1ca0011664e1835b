// Beeble's SwitchX re-renders a video according to a prompt, an image or both. It is free for the user.
#include "api_clients/beeble_client/beeble_client.h"
#include "lib/files/filesys/filesys.h"
#include "lib/http_client/download.h"
#include "lib/text/text.h"
#include "lib/url_utils/url.h"
#include "schema/database/mysql_queries/queries/media_files/get_media_files.h"
#include "service/web/lumora_web/http_server/endpoints/generate/generation_steps.h"
#include "service/web/lumora_web/http_server/web_utils/unpaid_fetch.h"
#include "service/web/lumora_web/state/server_state.h"

using namespace generation_steps;

namespace {

// Later code dereferences `request.video` without checking it, so this step must stay ahead of
// look_up_source_and_reference.
Result<void, CommonWebError> require_source(Generation& generation) {
  if (generation.request.video) return {};
  return fail(CommonWebError::bad_input("source_video_media_token is required"));
}

// The prompt is trimmed only for this test. The request keeps its original text, which `submit`
// passes on.
Result<void, CommonWebError> require_prompt_or_reference(Generation& generation) {
  if (trim_or_empty(generation.request.prompt) || generation.request.image) return {};
  return fail(CommonWebError::bad_input("Either prompt or reference_image_media_token must be provided"));
}

// The video is listed first and the optional image second, each with the role under which it is
// recorded as context of the prompt.
Result<void, CommonWebError> look_up_source_and_reference(Generation& generation) {
  const auto& request = generation.request;
  std::vector<mysql_queries::PromptContextItem> items{{*request.video, PromptContextSemanticType::VideoReference}};
  if (request.image) items.push_back({*request.image, PromptContextSemanticType::ImageReference});
  auto found = look_up_media(generation, std::move(items));
  if (!found) log_warn("Error looking up media files: {}", found.error().debug());
  return found;
}

// The result is stored in the generation rather than in a local variable, so it outlives this
// step. If it can't be obtained, TRY ends the step with that error.
Result<void, CommonWebError> begin_fetch(Generation& generation) {
  generation.unpaid_fetch.emplace(TRY(begin_unpaid_fetch()));
  return {};
}

// The order matters. The presence checks come before the look-up that depends on them, and
// begin_fetch comes before use_token_else_repeated, so a request refused there hasn't used up its
// idempotency token.
constexpr GenerationStep steps[] = {test_payment_failure, find_caller_else_refuse,     require_login,
                                    require_source,       require_prompt_or_reference, check_token_format,
                                    begin_fetch,          use_token_else_repeated,     look_up_source_and_reference};

// One file on its way to Beeble: `url` is where it is downloaded from, while `file_name` and
// `content_type` describe it to the upload call.
struct Input {
  std::string_view role, capitalized_role, medium;  // for the log
  std::string url, file_name, content_type;
};

// Some files are stored without an extension. Then, a video whose exact type isn't known counts as MP4.
std::string extension_of(const mysql_queries::MediaFileThumbnailRow& file) {
  // A stored extension wins over the type. For example, a file of type Video without an extension
  // gets ".mp4", but one stored with ".mov" keeps that.
  auto type = file.media_type == MediaFileType::Video ? MediaFileType::Mp4 : file.media_type;
  return trim_or_empty(file.location.maybe_public_bucket_extension).value_or(fmt::format(".{}", type));
}

// Fails unless the video is an MP4 or MOV file. Beeble accepts no others.
Result<Input, CommonWebError> source_video(const Generation& generation) {
  const MediaFileToken& token = *generation.request.video;
  auto files = TRY(mysql_queries::batch_get_media_file_thumbnails_by_tokens(generation.call.server.mysql, {token}));
  if (files.empty()) return fail(CommonWebError(CommonWebError::NotFound));
  auto extension = extension_of(files.front());
  // The decision rests on the extension alone; the file's content isn't inspected, and nothing has
  // been downloaded yet.
  auto type = try_from_filename_or_extension(extension);
  if (type != MediaFileType::Mp4 && type != MediaFileType::Mov)
    return fail(CommonWebError::bad_input("The source video must be an MP4 or MOV file"));
  // Only these exact lower-case spellings get a video type. Any other spelling that passed the
  // check above is sent as application/octet-stream.
  auto content_type = extension == ".mp4"   ? "video/mp4"
                      : extension == ".mov" ? "video/quicktime"
                                            : "application/octet-stream";
  return Input{"source", "Source", "video", *generation.url_of(token), token.text + extension, content_type};
}

Input reference_image(const MediaFileToken& token, std::string url) {
  return {"reference", "Reference", "image", std::move(url), token.text + ".jpg", "image/jpeg"};
}

// Copies the file to Beeble and returns the copy's URI there.
Result<std::string, CommonWebError> copy_to_beeble(const ProviderSettings& beeble, const Input& input) {
  log_info("Downloading {} {} from CDN: {}", input.role, input.medium, input.url);
  auto file = http_download_url_to_file(input.url, UrlFrom::OurselvesOrProvider);
  if (!file) {
    log_error("Failed to download {} {}: {}", input.role, input.medium, file.error().display());
    return fail(file.error());
  }
  // The TRY sits inside the log call, so failing to read the file's size ends the copy before the
  // upload.
  log_info("Downloaded {} {}: {} bytes", input.role, input.medium, TRY(filesys::file_size(file->path())));
  auto upload = upload_file_to_beeble(beeble, input.file_name, file->path(), input.content_type);
  if (!upload) {
    log_error("Beeble {} upload failed: {}", input.medium, upload.error().debug());
    return fail(upload.error());
  }
  log_info("{} {} uploaded to Beeble: {}", input.capitalized_role, input.medium, upload->beeble_uri);
  return std::move(upload->beeble_uri);
}

// Too many frames is something the user can correct, so it becomes a bad-input error with both
// counts. If the message yields 300 and 240, the text begins "Video has too many frames: 300 (max:
// 240)". Other kinds convert to the web error directly.
CommonWebError classify_beeble_error(const BeebleError& error) {
  if (error.kind != BeebleError::Kind::VideoHasTooManyFrames) return error;
  auto [detected, most] = extract_frame_counts(error.message);
  return CommonWebError::bad_input(
      fmt::format("Video has too many frames: {} (max: {}); {}", detected, most, error.message));
}

// The source's format and the webhook URL are checked before any file is copied, so a request that
// fails on either uploads nothing. Then the files are copied, because the order itself refers to
// them by their URIs at Beeble.
Result<ProviderIds, CommonWebError> submit(const Generation& generation) {
  const auto& request = generation.request;
  const auto& beeble = generation.call.server.beeble;
  auto source = TRY(source_video(generation));
  auto webhook_url = beeble.webhook_url.value_or("");
  // Beeble is never polled for its jobs, so a job would never end without the webhook.
  if (!Url::parse(webhook_url))
    return fail(CommonWebError::server_error_with_message("BEEBLE_WEBHOOK_URL is not a valid URL"));
  // The client's idempotency token doubles as Beeble's idempotency key.
  StartGenerationRequestBody body{.generation_type = BeebleGenerationType::Video,
                                  .alpha_mode = BeebleAlphaMode::Auto,
                                  .max_resolution = 1080,
                                  .callback_url = webhook_url,
                                  .idempotency_key = request.uuid_idempotency_token};
  body.prompt = request.prompt;
  body.source_uri = TRY(copy_to_beeble(beeble, source));
  // Without a reference image `url_of` yields nothing and reference_image_uri stays unset.
  if (auto url = generation.url_of(request.image))
    body.reference_image_uri = TRY(copy_to_beeble(beeble, reference_image(*request.image, *url)));

  // Only errors from this call go through classify_beeble_error; a failed copy has already
  // returned its own error above.
  auto started = start_generation(beeble, body);
  if (!started) {
    log_warn("Beeble start_generation failed: {}", started.error().debug());
    return fail(classify_beeble_error(started.error()));
  }
  log_info("Beeble job started: id={}, status={}", started->id, started->status);
  return ProviderIds{std::move(started->id)};
}

// The lambda holds a reference to the generation, which must therefore outlive the returned order.
// No credits are set, as the edit costs the user nothing.
GenerationOrder order_edit(const Generation& generation) {
  return {.recorded_as = CommonGenerationMode::Edit,
          .queue = "Beeble",
          .submit = [&generation] { return submit(generation); },
          .insert_job = mysql_queries::insert_generic_inference_job_for_beeble_queue_with_apriori_job_token};
}

// Each field pairs the name used in the code with the name in the client's JSON, so "video"
// arrives as source_video_media_token; a single name serves for both. There are no modes here,
// because order_edit supplies the whole order.
const GenerationModel switchx{
    .type = CommonModelType::SwitchX,
    .request_name = "BeebleSwitchXEditVideoRequest",
    .fields = {{"video", "source_video_media_token"}, {"image", "reference_image_media_token"}, {"prompt"}},
    .first_steps = steps,
    .order = order_edit,
    .copies_media = true,
};

}  // namespace

http::Response beeble_switchx_edit_video_gen_handler(Call& call) { return generate(call, switchx); }
