/*
 * Reads a multipart form into a record and one file, or turns what is wrong with it into an error
 * response. read_form first lists the fields that it expects and their largest sizes, then stores
 * each part as it arrives, and only afterwards looks for missing fields and checks the route's
 * limits. While an endpoint is merely being described, it notes the form's shape and reads
 * nothing.
 */
#include "service/web/lumora_web/http_server/form.h"

#include <set>

#include "lib/http_server/form.h"
#include "lib/text/utf8.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"
#include "service/web/lumora_web/http_server/web_utils/request_limits.h"

static http::BodyError field_error(std::string_view reason, std::string_view name) {
  return {http::BodyError::Kind::BadForm, fmt::format("{}: {}", reason, name)};
}

static http::Response refuse_missing(std::string_view name) {
  return handle_multipart_error(field_error("Required field is missing", name));
}

// "text/plain; charset=utf-8"
static bool is_plain(std::string_view content_type) {
  // For "text/plain; charset=utf-8", the cut at the first ";" or space leaves "text/plain", and
  // "plain" follows the last "/". Without a "/" or "+", find_last_of returns npos, and npos + 1
  // wraps to 0, so the whole text is compared.
  auto media_type = content_type.substr(0, content_type.find_first_of("; "));
  return http::equals_ignoring_case(media_type.substr(media_type.find_last_of("/+") + 1), "plain");
}

static bool read_text(const http::FormPart& part, const reflect::Type& type, void* into) {
  bool is_text = is_plain(part.content_type.value_or("text/plain")) && is_utf8(part.bytes);
  if (!is_text || !query_string::read_value(part.bytes, type, into)) return false;
  strip_tokens(type, into);
  return true;
}

std::optional<http::Response> read_form(Call& call, const reflect::Type& record, void* into, http::FormPart& file,
                                        FormSizes largest, std::string_view file_field) {
  if (call.description) {
    call.description->takes_form(record, file_field);
    return std::nullopt;
  }
  http::FormFields wanted{.fields = {{file_field, true, largest.file}}, .rejects_repeated_fields = true};
  // largest.text is UINT64_MAX unless the record sets it, and then longest_text() alone decides.
  for (const auto& field : record.fields)
    wanted.fields.push_back({field.key, false, std::min(largest.text, longest_text(call.request.route, field.key))});
  std::set<std::string> arrived;
  auto read = http::read_form(call.request, wanted, [&](http::FormPart part) -> Result<void, http::BodyError> {
    arrived.insert(part.name);
    auto field = std::ranges::find(record.fields, part.name, &reflect::Field::key);
    // A part that matches no key of the record is taken as the file, whatever its name.
    if (field == record.fields.end()) file = std::move(part);
    else if (!read_text(part, field->type(), static_cast<char*>(into) + field->offset))
      return fail(field_error("An error occurred processing field", part.name));
    return {};
  });
  if (!read) return handle_multipart_error(read.error());

  bool has_file = arrived.contains(std::string(file_field));
  for (const auto& field : record.fields) {
    if (!arrived.contains(std::string(field.key)) && !field.type().may_be_missing) return refuse_missing(field.key);
    if (!has_file) break;  // a missing file is reported after the first field, but before the others
  }
  if (!has_file) return refuse_missing(file_field);
  auto fits = check_limits(call.request.route, record, into);
  return fits ? std::nullopt : std::optional(fits.error().error_response());
}
