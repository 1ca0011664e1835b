// World Labs makes worlds of splats from a prompt, from an image or from both.
#include "api_clients/worldlabs_api_client/worldlabs_api_client.h"

#include "service/web/lumora_web/http_server/endpoints/generate/generation_steps.h"
#include "service/web/lumora_web/http_server/endpoints/generate/provider_errors.h"
#include "service/web/lumora_web/state/server_state.h"

using namespace generation_steps;

// The message uses the client's name for the field, so it must match the fields of both models
// below.
static Result<void, CommonWebError> require_prompt_or_image(Generation& generation) {
  if (generation.request.image || generation.request.prompt) return {};
  return fail(CommonWebError::bad_input("At least one of image_media_file_token or prompt must be provided"));
}

// A request with a prompt alone has nothing to look up and passes.
static Result<void, CommonWebError> look_up_reference(Generation& generation) {
  const auto& image = generation.request.image;
  if (!image) return {};
  return look_up_media(generation, {{*image, PromptContextSemanticType::ImageReference}});
}

// A request with neither input is refused before the caller is looked up. The reference must be
// looked up before submit() runs, which asks for its URL.
static constexpr GenerationStep steps[] = {test_payment_failure,    require_prompt_or_image, check_token_format,
                                           find_caller_else_refuse, require_login,           use_token_else_repeated,
                                           look_up_reference};

// Called through the lambda in order_world(). If both inputs were sent, the world is of type Image
// and keeps the text as well. With a prompt alone, the type stays at its default.
static Result<ProviderIds, CommonWebError> submit(const Generation& generation, WorldLabsModel model) {
  const auto& request = generation.request;
  WorldPrompt prompt;
  prompt.text_prompt = request.prompt;
  if (auto image_url = generation.url_of(request.image)) {
    prompt.type = WorldPromptType::Image;
    prompt.image_prompt = ContentReference::of_uri(*image_url);
  }
  auto operation = generate_world(generation.call.server.world_labs, {std::move(prompt), model});
  if (operation) return ProviderIds{std::move(operation->operation_id)};
  // The full error goes to our log, while the client gets the version from
  // classify_worldlabs_error().
  generation.log(LogLevel::Warn, "World Labs generate_world error: {}", operation.error().display());
  return fail(classify_worldlabs_error(operation.error()));
}

template <WorldLabsModel model>
static GenerationOrder order_world(const Generation& generation) {
  // An image decides the price even if there is a prompt too, which matches the type that submit()
  // chooses.
  auto input = generation.request.image ? WorldLabsInputKind::Image : WorldLabsInputKind::Text;
  // One credit is one US cent. The texts in charged_for begin with a space because they continue
  // an amount. Any model other than Mini is described as plus, so a third model needs its own
  // text. The lambda holds a reference to the generation, so the order must not outlive it.
  return {.credits = calculate_cost(model, input).usd_cents,
          .charged_for = model == WorldLabsModel::Marble0p1Mini ? " cents for Marble 0.1-mini splat"
                                                                : " cents for Marble 0.1-plus splat",
          .recorded_as = CommonGenerationMode::Reference,
          .queue = "WorldLabs",
          .submit = [&generation] { return submit(generation, model); },
          .insert_job = mysql_queries::insert_generic_inference_job_for_worldlabs_queue_with_apriori_job_token};
}

// Sets .order in place of .modes and .credits, because this provider isn't reached through fal.
static const GenerationModel mini{
    .type = CommonModelType::Marble0p1Mini,
    .request_name = "GenerateWorldlabsMarble0p1MiniSplatRequest",
    .fields = {{"image", "image_media_file_token"}, {"prompt"}},
    .first_steps = steps,
    .order = order_world<WorldLabsModel::Marble0p1Mini>,
};
http::Response generate_worldlabs_marble_0p1_mini_splat_handler(Call& call) { return generate(call, mini); }

// Differs from mini in its type, its request name and the model given to order_world.
static const GenerationModel plus{
    .type = CommonModelType::Marble0p1Plus,
    .request_name = "GenerateWorldlabsMarble0p1PlusSplatRequest",
    .fields = {{"image", "image_media_file_token"}, {"prompt"}},
    .first_steps = steps,
    .order = order_world<WorldLabsModel::Marble0p1Plus>,
};
http::Response generate_worldlabs_marble_0p1_plus_splat_handler(Call& call) { return generate(call, plus); }
