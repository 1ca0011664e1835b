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

// Calls visit(type, part) for all that a value consists of in the end. A map is visited whole.
template <class Visit>
static void each_part(const reflect::Type& type, const void* value, const Visit& visit) {
  if (type.kind == Kind::Optional) {
    if (auto* element = type.get(value)) each_part(type.element(), element, visit);
  } else if (type.kind == Kind::Choice) {
    if (auto alternative = type.alternatives[type.chosen(value)]) each_part(alternative(), type.content(value), visit);
  } else if (type.kind == Kind::List) {
    for (size_t i = 0, count = type.count(value); i < count; ++i) each_part(type.element(), type.at(value, i), visit);
  } else if (type.kind == Kind::Record) {
    for (const auto& field : type.fields)
      each_part(field.type(), static_cast<const char*>(value) + field.offset, visit);
  } else {
    visit(type, value);
  }
}

void strip_tokens(const reflect::Type& type, void* value) {
  each_part(type, value, [](const reflect::Type& type, const void* part) {
    bool is_token = type.kind == Kind::Text && !type.name.empty();
    if (is_token) strip_text(const_cast<void*>(part));
  });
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
  return type.kind == Kind::Text ? static_cast<const std::string*>(value)->size() : 0;
}

// A row keeps maps, and values with a form of their own, as the JSON that they make.
static size_t size_in_row(const reflect::Type& type, const void* value) {
  if (type.kind != Kind::Map && !type.write_json) return text_size(type, value);
  std::string json;
  json::write_to(json, type, value);
  return json.size();
}

static Result<void, CommonWebError> check_texts(std::string_view route, const reflect::Type& record,
                                                const void* value) {
  for (const auto& field : record.fields) {
    uint64_t size = 0, longest = longest_text(route, field.key);
    each_part(field.type(), static_cast<const char*>(value) + field.offset,
              [&](const auto& type, const void* part) { size = std::max(size, size_in_row(type, part)); });
    if (size > longest)
      return fail(CommonWebError::bad_input(fmt::format("{} is longer than {} bytes", field.key, longest)));
  }
  return {};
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
  auto fits = check_texts(request.route, type, into);
  if (!fits) refusal = fits.error().error_response();
  return fits.has_value();
}

// In all its lists, but not within their items.
static size_t count_items(const reflect::Type& type, const void* value) {
  size_t count = type.count ? type.count(value) : 0;
  for (const reflect::Field& field : type.fields)
    count += count_items(field.type(), static_cast<const char*>(value) + field.offset);
  return count;
}

static size_t count_bytes(const reflect::Type& type, const void* value) {
  size_t bytes = 0;
  each_part(type, value, [&](const auto& type, const void* part) { bytes += text_size(type, part); });
  return bytes;
}

http::Response write_reply(const reflect::Type& type, const void* reply) {
  std::string body;
  runtime::offload_if_many(
      count_items(type, reply), [&] { return count_bytes(type, reply); }, [&] { json::write_to(body, type, reply); });
  return json_response(std::move(body));
}
