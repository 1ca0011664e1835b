/*
 * Turns request data into typed records and replies into JSON, guided by runtime type
 * descriptions. Each reader in Arguments returns true to go on, or false after storing an error
 * response in refusal. If the call carries a description, the readers only report the expected
 * type and leave the target untouched. Records from the query or body are then stripped and
 * checked against the limits before the endpoint gets them.
 */
#include "service/web/lumora_web/http_server/answer.h"

#include "lib/reflect/each_part.h"
#include "lib/runtime/offload_if_many.h"
#include "schema/database/mysql_queries/strip_trailing_spaces.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"
#include "service/web/lumora_web/http_server/web_utils/request_limits.h"
#include "service/web/lumora_web/http_server/web_utils/shorten_texts.h"

using reflect::each_part, reflect::Kind;

// The pointer must refer to a std::string; callers check for Kind::Text first.
static void strip_text(void* value) {
  auto& text = *static_cast<std::string*>(value);
  text = mysql_queries::strip_trailing_spaces(text);
}

void strip_tokens(const reflect::Type& type, void* value) {
  each_part(type, value, [](const reflect::Type& type, const void* part) {
    // Only text types with a name of their own count as tokens. Plain strings keep their trailing
    // spaces, since these may be part of what the user wrote.
    bool is_token = type.kind == Kind::Text && !type.name.empty();
    if (is_token) strip_text(const_cast<void*>(part));
  });
}

// The constant false lets callers refuse and leave in a single return statement.
bool Arguments::refuse(int status, std::string text) {
  refusal = http::Response{
      .status = status, .headers = {{"Content-Type", "text/plain; charset=utf-8"}}, .body = std::move(text)};
  return false;
}

// Checks a record that was read from the query or the body.
static bool accept(const Call& call, const reflect::Type& type, void* into, std::optional<http::Response>& refusal) {
  // Stripping comes first so that the limits apply to the value the endpoint will see.
  strip_tokens(type, into);
  auto fits = check_limits(call.request.route, type, into);
  if (!fits) refusal = fits.error().error_response();
  return fits.has_value();
}

// True means that a description is being made, so the caller must return at once without reading
// the request.
bool Arguments::describe(EndpointDescription::Source source, const reflect::Type& type) {
  if (call_.description) call_.description->takes(source, type);
  return call_.description;
}

// Each call consumes the next path value, so calls must follow the order of the values in the
// route. A value that can't be read gives 404, because such a path names nothing.
bool Arguments::path_value(const reflect::Type& type, void* into) {
  if (describe(EndpointDescription::Source::Path, type)) return true;
  const auto& text = call_.request.path_values.at(next_path_value_++).second;
  auto read = query_string::read_value(text, type, into);
  if (!read) return refuse(404, read.error().message);
  if (type.kind == Kind::Text) strip_text(into);  // plain texts, too, because they name something
  return true;
}

bool Arguments::query(const reflect::Type& type, void* into) {
  if (describe(EndpointDescription::Source::Query, type)) return true;
  auto read = query_string::read_into(call_.request.query, type, into);
  return read ? accept(call_, type, into, refusal) : refuse(400, "Query deserialize error: " + read.error().message);
}

bool Arguments::query_or_422(const reflect::Type& type, void* into) {
  if (describe(EndpointDescription::Source::Query, type)) return true;
  auto read = query_string::read_into(call_.request.query, type, into);
  if (read) return accept(call_, type, into, refusal);
  // An empty key adds nothing to the message; otherwise the key tells where reading failed.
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
  // Without a plus sign rfind gives npos, and npos + 1 wraps to 0, so the whole subtype is
  // compared.
  return http::equals_ignoring_case(subtype.substr(subtype.rfind('+') + 1), "json");
}

static size_t text_size(const reflect::Type& type, const void* value) {
  return type.kind == Kind::Text ? static_cast<const std::string*>(value)->size() : 0;
}

bool Arguments::json_body(const reflect::Type& type, void* into) {
  if (describe(EndpointDescription::Source::Json, type)) return true;
  auto& request = call_.request;
  if (!is_json(request.header("Content-Type").value_or(""))) return refuse(400, "Content type error");
  auto announced = request.header("Content-Length");
  // Refuses early, before reading the body. A missing or non-numeric length passes, and read_body
  // then applies the limit.
  if (announced && std::strtoull(std::string(*announced).c_str(), nullptr, 10) > call_.json_limit)
    return refuse(413, fmt::format("JSON payload ({} bytes) is larger than allowed (limit: {} bytes).", *announced,
                                   call_.json_limit));
  auto body = request.read_body(call_.json_limit);
  if (!body) {
    if (body.error().kind == http::BodyError::Kind::TooLarge)
      return refuse(413, fmt::format("JSON payload has exceeded limit ({} bytes).", call_.json_limit));
    return refuse(body.error().status(), "Error that occur during reading payload: " + body.error().message);
  }
  constexpr size_t about_a_millisecond = 64 << 10, most_items = 10'000;
  auto take = [&] {
    auto read = json::read_into(*body, type, into, most_items);
    if (!read) return refuse(400, "Json deserialize error: " + read.error().display());
    return accept(call_, type, into, refusal);
  };
  // Bodies up to 65,536 bytes are parsed here; larger ones are offloaded. The lambda refers to
  // local variables, so it must finish before this method returns.
  return body->size() <= about_a_millisecond ? take() : runtime::offload(take);
}

// Counts the items of all lists in the record, but not those of lists within the items.
static size_t count_items(const reflect::Type& type, const void* value) {
  // A record with a list of 3 and a nested record holding a list of 2 gives 5.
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

// Shortens the texts in place despite the const pointer, so the reply must not be an object
// declared const. Items are counted up front, while the byte count is passed as a function.
http::Response write_reply(const reflect::Type& type, const void* reply) {
  auto write = [&]() -> Result<std::string> {
    shorten_texts(type, const_cast<void*>(reply));  // the caller doesn't use the reply again
    std::string body;
    json::write_to(body, type, reply);
    return body;
  };
  auto body = runtime::offload_if_many(count_items(type, reply), [&] { return count_bytes(type, reply); }, write);
  return json_response(std::move(body).value_or(""));  // fails only if the client has disconnected
}
