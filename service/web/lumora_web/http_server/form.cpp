#include "service/web/lumora_web/http_server/form.h"

#include "lib/http_server/form.h"
#include "lib/text/utf8.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"

static http::Response refuse_field(std::string_view reason, std::string_view name) {
  return handle_multipart_error({http::BodyError::Kind::BadForm, fmt::format("{}: {}", reason, name)});
}

// "text/plain; charset=utf-8"
static bool is_plain(std::string_view content_type) {
  auto media_type = content_type.substr(0, content_type.find_first_of("; "));
  return http::equals_ignoring_case(media_type.substr(media_type.find_last_of("/+") + 1), "plain");
}

static bool read_text(const http::FormPart& part, const reflect::Type& type, void* into) {
  bool is_text = is_plain(part.content_type.value_or("text/plain")) && is_utf8(part.bytes);
  return is_text && query_string::read_value(part.bytes, type, into);
}

std::optional<http::Response> read_form(Call& call, const reflect::Type& record, void* into, http::FormPart& file,
                                        FormSizes largest, std::string_view file_field) {
  http::FormFields wanted{.fields = {{file_field, true, largest.file}}, .each_once = true};
  for (const auto& field : record.fields) wanted.fields.push_back({field.key, false, largest.text});
  auto parts = http::read_form(call.request, wanted);
  if (!parts) return handle_multipart_error(parts.error());
  auto find = [&](std::string_view name) {
    auto part = std::ranges::find(*parts, name, &http::FormPart::name);
    return part == parts->end() ? nullptr : &*part;
  };

  auto* uploaded = find(file_field);
  for (const auto& field : record.fields) {
    auto* part = find(field.key);
    if (part && !read_text(*part, field.type(), static_cast<char*>(into) + field.offset))
      return refuse_field("An error occurred processing field", field.key);
    if (!part && !field.type().may_be_missing) return refuse_field("Required field is missing", field.key);
    if (!uploaded) break;  // the file counts as the second field
  }
  if (!uploaded) return refuse_field("Required field is missing", file_field);
  file = std::move(*uploaded);
  return std::nullopt;
}
