/*
 * Turns a raw webhook payload into one of three outcomes: the results of a job, the reason it
 * failed, or a note that its result couldn't be delivered. hydrate_webhook_contents picks the
 * outcome from the status and parses the inner payload. It then hands the parsed object to
 * contents_of, which gathers files by key, or to error_of, which reads the first reported error.
 * Both rely on small readers that return nullopt for a missing or wrongly typed value, so odd JSON
 * costs single fields and not the whole result.
 */
#include "api_clients/fal_client/fal_webhook.h"

#include <boost/json.hpp>

// Results are read leniently: a value of an unexpected type is treated as missing, and the rest is still used.

namespace {

using boost::json::object;

// Returns null if the key is absent. The pointer leads into the parent, so it's valid only while
// the parsed document lives.
const boost::json::value* find(const object& parent, std::string_view key) { return parent.if_contains(key); }

std::optional<std::string> read_text(const object& parent, std::string_view key) {
  auto value = find(parent, key);
  if (!value || !value->is_string()) return std::nullopt;
  return std::string(value->get_string());
}

std::optional<double> read_real(const object& parent, std::string_view key) {
  auto value = find(parent, key);
  // The check has to come first, because to_number without an error code throws if the value isn't
  // a number. Whole numbers pass too, so 2 is read as 2.0.
  if (!value || !value->is_number()) return std::nullopt;
  return value->to_number<double>();
}

std::optional<uint64_t> read_count(const object& parent, std::string_view key) {
  auto value = find(parent, key);
  boost::json::error_code error;
  if (!value) return std::nullopt;
  // The error code covers text, null, negative numbers and fractions alike: 7 gives 7, while 1.5
  // or -1 gives nullopt.
  auto count = value->to_number<uint64_t>(error);
  return error ? std::nullopt : std::optional(count);
}

FalFile file_of(const object& file) {
  return {.content_type = read_text(file, "content_type"),
          .file_name = read_text(file, "file_name"),
          .file_size = read_count(file, "file_size"),
          .url = read_text(file, "url"),
          .height = read_count(file, "height"),
          .width = read_count(file, "width"),
          .duration = read_real(file, "duration")};
}

std::optional<FalFile> read_file(const object& parent, std::string_view key) {
  auto value = find(parent, key);
  // Any object counts as a file, even an empty one, which gives a FalFile whose fields are all
  // absent.
  return value && value->is_object() ? std::optional(file_of(value->get_object())) : std::nullopt;
}

std::optional<std::vector<FalFile>> read_files(const object& parent, std::string_view key) {
  auto value = find(parent, key);
  if (!value || !value->is_array()) return std::nullopt;
  std::vector<FalFile> files;
  // Elements that aren't objects are skipped, so a position in the result can differ from the one
  // in the JSON. An empty array gives an empty list, not nullopt, and so still counts as a result
  // in contents_of.
  for (const auto& element : value->get_array())
    if (element.is_object()) files.push_back(file_of(element.get_object()));
  return files;
}

std::optional<FalModelUrls> read_model_urls(const object& parent) {
  auto value = find(parent, "model_urls");
  if (!value || !value->is_object()) return std::nullopt;
  const auto& urls = value->get_object();
  return FalModelUrls{read_file(urls, "glb"), read_file(urls, "base_model"), read_file(urls, "pbr_model")};
}

std::optional<ExtractedContents> contents_of(const object& payload) {
  // Pairs a JSON key with the member it fills, so that one loop can handle all the single files.
  struct Entry {
    std::string_view key;
    std::optional<FalFile> ExtractedContents::* file;
  };
  static constexpr Entry entries[] = {{"image", &ExtractedContents::image},
                                      {"video", &ExtractedContents::video},
                                      {"audio", &ExtractedContents::audio},
                                      {"model_glb", &ExtractedContents::model_glb},
                                      {"model_glb_pbr", &ExtractedContents::model_glb_pbr},
                                      {"model_mesh", &ExtractedContents::model_mesh},
                                      {"model_obj", &ExtractedContents::model_obj},
                                      {"thumbnail", &ExtractedContents::thumbnail},
                                      {"rendered_image", &ExtractedContents::rendered_image},
                                      {"preprocessed_image", &ExtractedContents::preprocessed_image}};
  ExtractedContents contents;
  bool is_known = false;
  // The assignment happens inside the condition. The operator |= evaluates its right side even if
  // is_known is already true, whereas || would stop filling members after the first file found.
  for (const auto& [key, file] : entries) is_known |= (contents.*file = read_file(payload, key)).has_value();
  is_known |= (contents.images = read_files(payload, "images")).has_value();
  is_known |= (contents.result_files = read_files(payload, "result_files")).has_value();
  is_known |= (contents.model_urls = read_model_urls(payload)).has_value();
  return is_known ? std::optional(std::move(contents)) : std::nullopt;
}

// Reads the first error of a list such as {"detail": [{"msg": "...", "type": "..."}]}.
ErrorData error_of(const object& payload) {
  auto details = find(payload, "detail");
  if (!details || !details->is_array() || details->get_array().empty()) return {};
  auto first = details->get_array()[0].if_object();
  if (!first) return {};
  ErrorData error{.message = read_text(*first, "msg")};
  if (auto type = read_text(*first, "type")) {
    // A word that isn't in the list becomes Unknown, and the next line keeps the word itself so
    // that it can still be shown.
    error.error_type = find_str<WebhookErrorType>(*type).value_or(WebhookErrorType::Unknown);
    if (error.error_type == WebhookErrorType::Unknown) error.unknown_error_type = *type;
  }
  return error;
}

}  // namespace

std::string ErrorData::error_type_debug() const {
  if (!error_type) return "None";
  if (error_type == WebhookErrorType::Unknown) return fmt::format("Some(Unknown({}))", quoted_text(unknown_error_type));
  return fmt::format("Some({})", variant_name(*error_type));
}

WebhookContents hydrate_webhook_contents(const RawWebhookPayload& payload) {
  // A payload takes precedence over payload_error: the error counts only if the status is Ok and
  // there is no payload.
  if (payload.status == RawWebhookStatus::Ok && !payload.payload && payload.payload_error)
    return PayloadError{*payload.payload_error};
  boost::json::error_code error;
  // A missing payload is parsed as an empty object, so it takes the same path as one without known
  // keys.
  auto value = boost::json::parse(payload.payload ? payload.payload->text : "{}", error);
  // Stands in for a payload that is malformed or not an object. It needs a name because the
  // reference below must stay valid until the return.
  const object nothing;
  const object& contents = !error && value.is_object() ? value.get_object() : nothing;
  if (payload.status == RawWebhookStatus::Error) return error_of(contents);
  return WebhookSuccessData{contents_of(contents)};
}
