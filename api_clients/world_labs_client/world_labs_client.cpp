/*
 * Orders a world from World Labs with a single POST and returns the id of the operation. The
 * prompt becomes JSON in body_for, and an answer that isn't a success goes through classify_answer
 * to get its error kind. A failed connection and a success whose body can't be read have kinds of
 * their own, so a caller can tell the three apart. Nothing is kept between calls.
 */
#include "api_clients/world_labs_client/world_labs_client.h"

#include "lib/http_client/http_client.h"
#include "lib/json/json.h"
#include "lib/log/log.h"
#include "lib/text/text.h"
#include "lib/text/utf8.h"

using enum WorldLabsError::Kind;
constexpr auto words_of(WorldLabsError::Kind) {
  return words("InsufficientCredits", "NsfwContentPolicyRejected", "UncategorizedBadResponseWithStatusAndBody",
               "ResponseParseErrorWithBody", "HttpError");
}

namespace {

struct ContentReference {
  std::string source, uri;
};
// `type` says which prompt leads. A prompt that isn't set is left out of the JSON.
struct WorldPromptBody {
  std::string type;
  reflect::OmitEmpty<ContentReference> image_prompt;
  reflect::OmitEmpty<std::string> text_prompt;
};
struct GenerateWorldRequest {
  WorldPromptBody world_prompt;
  std::string model;
};
struct GenerateWorldResponse {
  std::string operation_id;
};

// An image decides the type even if there is text too: with both, the type is "image" and the text
// goes along as `text_prompt`.
std::string body_for(const WorldLabsModel& model, const WorldPrompt& prompt) {
  GenerateWorldRequest request{.world_prompt = {.type = prompt.image_url ? "image" : "text"},
                               .model = std::string(model.api_name)};
  if (prompt.image_url) request.world_prompt.image_prompt = ContentReference{"uri", *prompt.image_url};
  if (prompt.text) request.world_prompt.text_prompt = *prompt.text;
  return json::write(request);
}

// 402 is decided by the status alone. A 403 also needs one of the two words in its body, in upper
// or lower case, so "NSFW" counts. A 500 that mentions "nsfw" stays uncategorized.
WorldLabsError classify_answer(int status, std::string body) {
  if (status == 402) return {InsufficientCredits, std::move(body), status};
  auto lower = to_ascii_lower(body);
  bool is_about_content = status == 403 && (lower.contains("nsfw") || lower.contains("sexuality"));
  return {is_about_content ? NsfwContentPolicyRejected : UncategorizedBadResponseWithStatusAndBody, std::move(body),
          status};
}

}  // namespace

std::string WorldLabsError::display() const { return fmt::format("{} ({}): {}", kind, status, message); }

Result<std::string, WorldLabsError> generate_world(const ProviderSettings& world_labs, const WorldLabsModel& model,
                                                   const WorldPrompt& prompt) {
  // Allowing no redirects keeps the key and the paid order at this one address.
  auto answer = http::fetch({.method = "POST",
                             .url = world_labs.base_url + "/marble/v1/worlds:generate",
                             .headers = {{"WLT-Api-Key", world_labs.api_key}, {"Content-Type", "application/json"}},
                             .body = body_for(model, prompt),
                             .connect_timeout = {},
                             .timeout = {},
                             .idle_timeout = {},
                             .redirects = 0});
  if (!answer) {
    log_error("Error during generate_world request: {}", quoted_text(answer.error().message));
    // No answer came, so `status` stays 0, and display() shows it as "HttpError (0)" with the
    // message.
    return fail(WorldLabsError{HttpError, answer.error().message});
  }
  // The same cleaned text is used for the log, the error's message and the parser.
  auto body = to_valid_utf8(answer->body);
  if (!answer->is_success()) {
    // Must come before the next line, which moves the body into the error.
    log_error("generate_world returned error (code {}): {}", answer->status, quoted_text(body));
    return fail(classify_answer(answer->status, std::move(body)));
  }
  auto operation = json::read<GenerateWorldResponse>(body);
  // The status here is that of a success. The order may have been accepted although its id
  // couldn't be read, so sending it again could order a second world.
  if (!operation) return fail(WorldLabsError{ResponseParseErrorWithBody, std::move(body), answer->status});
  return std::move(operation->operation_id);
}
