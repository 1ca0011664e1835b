#include "service/web/lumora_web/http_server/answer.h"

#include "lib/runtime/offload_if_many.h"
#include "schema/database/mysql_queries/as_compared.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"
#include "service/web/lumora_web/http_server/web_utils/texts.h"

using reflect::Kind;

static void strip_text(void* value) {
  auto& text = *static_cast<std::string*>(value);
  text = mysql_queries::as_compared(text);
}

void strip_tokens(const reflect::Type& type, void* value) {
  bool is_token = type.kind == Kind::Text && !type.name.empty();
  if (is_token) {
    strip_text(value);
  } else if (type.kind == Kind::Optional) {
    if (auto* element = type.get(value)) strip_tokens(type.element(), const_cast<void*>(element));
  } else if (type.kind == Kind::Choice) {
    if (auto alternative = type.alternatives[type.chosen(value)])
      strip_tokens(alternative(), const_cast<void*>(type.content(value)));
  } else if (type.kind == Kind::List) {
    for (size_t i = 0; i < type.count(value); ++i) strip_tokens(type.element(), const_cast<void*>(type.at(value, i)));
  }
  for (const auto& field : type.fields) strip_tokens(field.type(), static_cast<char*>(value) + field.offset);
}

bool Arguments::refuse(int status, std::string text) {
  refusal = http::Response{
      .status = status, .headers = {{"Content-Type", "text/plain; charset=utf-8"}}, .body = std::move(text)};
  return false;
}

bool Arguments::path_value(const reflect::Type& type, void* into) {
  const auto& text = call_.request.path_values.at(next_path_value_++).second;
  auto read = query_string::read_value(text, type, into);
  if (!read) return refuse(404, read.error().message);
  if (type.kind == Kind::Text) strip_text(into);  // also a plain one: it names something
  return true;
}

bool Arguments::query(const reflect::Type& type, void* into) {
  auto read = query_string::read_into(call_.request.query, type, into);
  if (!read) return refuse(400, "Query deserialize error: " + read.error().message);
  strip_tokens(type, into);
  return true;
}

bool Arguments::repeated_query(const reflect::Type& type, void* into) {
  auto read = query_string::read_into(call_.request.query, type, into);
  if (read) return strip_tokens(type, into), true;
  const auto& key = read.error().key;
  return refuse(422, "Query deserialization failed" + (key.empty() ? key : "\n at path: " + key));
}

// "application/json; charset=utf-8" and "application/problem+json" are JSON.
static bool is_json(std::string_view content_type) {
  auto media_type = content_type.substr(0, content_type.find(';'));
  while (media_type.ends_with(' ')) media_type.remove_suffix(1);
  auto slash = media_type.find('/');
  if (slash == media_type.npos) return false;
  auto subtype = media_type.substr(slash + 1);
  return http::equals_ignoring_case(subtype.substr(subtype.rfind('+') + 1), "json");
}

static size_t text_size(const reflect::Type& type, const void* value) {
  if (type.kind == reflect::Kind::Text) return static_cast<const std::string*>(value)->size();
  const void* present = type.kind == reflect::Kind::Optional ? type.get(value) : nullptr;
  return present ? text_size(type.element(), present) : 0;
}

// Null when all fit.
static const reflect::Field* find_too_long_text(const reflect::Type& record, const void* value) {
  for (const auto& field : record.fields)
    if (text_size(field.type(), static_cast<const char*>(value) + field.offset) > longest_text(field.key))
      return &field;
  return nullptr;
}

bool Arguments::json_body(const reflect::Type& type, void* into) {
  auto& request = call_.request;
  if (!is_json(request.header("Content-Type").value_or(""))) return refuse(400, "Content type error");
  auto announced = request.header("Content-Length");
  if (announced && std::strtoull(std::string(*announced).c_str(), nullptr, 10) > call_.json_limit)
    return refuse(413, fmt::format("JSON payload ({} bytes) is larger than allowed (limit: {} bytes).", *announced,
                                   call_.json_limit));
  auto body = request.read_body(call_.json_limit);
  if (!body) {
    if (body.error().kind == http::BodyError::Kind::TooLarge)
      return refuse(413, fmt::format("JSON payload has exceeded limit ({} bytes).", call_.json_limit));
    return refuse(body.error().status(), "Error that occur during reading payload: " + body.error().message);
  }
  auto read = json::read_into(*body, type, into);
  if (!read) return refuse(400, "Json deserialize error: " + read.error().display());
  strip_tokens(type, into);
  const auto* field = find_too_long_text(type, into);
  if (!field) return true;
  auto message = fmt::format("{} is longer than {} bytes", field->key, longest_text(field->key));
  refusal = CommonWebError::bad_input(message).error_response();
  return false;
}

// In all its lists, but not within their items.
static size_t count_items(const reflect::Type& type, const void* value) {
  size_t count = type.count ? type.count(value) : 0;
  for (const reflect::Field& field : type.fields)
    count += count_items(field.type(), static_cast<const char*>(value) + field.offset);
  return count;
}

http::Response write_reply(const reflect::Type& type, const void* reply) {
  std::string body;
  runtime::offload_if_many(count_items(type, reply), [&] { json::write_to(body, type, reply); });
  return json_response(std::move(body));
}
