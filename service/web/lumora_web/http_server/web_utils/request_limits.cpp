#include "service/web/lumora_web/http_server/web_utils/request_limits.h"

#include "lib/json/escaped_size.h"
#include "lib/reflect/each_part.h"
#include "service/web/lumora_web/http_server/web_utils/bulk_requests.h"

using reflect::Kind;

static constexpr uint64_t any = UINT64_MAX;  // only the size of the whole request is limited

uint64_t longest_text(std::string_view route, std::string_view key) {
  constexpr uint64_t usual = 64 << 10;
  // The first matching row applies.
  static constexpr struct {
    std::string_view route_start, key_end;
    uint64_t longest;
  } listed[] = {
      // Scenes, scripts and songs need long prompts.
      {"/v1/generate/", "prompt", 256 << 10},
      {"/v1/omni_gen/", "prompt", 256 << 10},
      {"/v1/omni_api/", "prompt", 256 << 10},
      // The program that ran a job sends its images in base64.
      {"/v1/image_studio/update_job_status", "images", any},
      // Our workers send all details of a failure.
      {"/v1/internal/", "_reason", any},
      // Enough for 10,000 characters of any script. The limit isn't higher, because a response contains 50 comments,
      // each also as HTML, which may be four times as long.
      {"", "comment_markdown", 32 << 10},
      // Pages send the stored text back, which may have 64 KiB plus the escapes for its quotes and line ends.
      {"", "description_markdown", 128 << 10},
      {"", "profile_markdown", 128 << 10},
      // Twice the limit of the upload forms, so that each title from there can be sent back with its quotes escaped.
      {"", "title", 4 << 10},
      {"", "name", 4 << 10},
  };
  for (const auto& text : listed)
    if (route.starts_with(text.route_start) && key.ends_with(text.key_end)) return text.longest;
  return usual;
}

static uint64_t most_items(std::string_view key) {
  constexpr uint64_t most_references_of_a_model = 30;
  static constexpr std::pair<std::string_view, uint64_t> listed[] = {
      // Clients request everything that they show or wait for at once. The list is part of the URL, whose length is
      // limited.
      {"tokens", any},
      // Users move and tag whole selections. The endpoints have their own limits. Those that assign tags count each
      // file once.
      {"media_file_tokens", any},
      {"subfolder_tokens", any},
      // Five times the endpoints' own limit, which counts each tag once.
      {"maybe_tags_list", 500},
      // An app reports everything that happened since it was last online.
      {"reports", any},
  };
  for (const auto& [name, most] : listed)
    if (name == key) return most;
  return most_references_of_a_model;
}

static size_t escaped_size(const reflect::Type& type, const void* value) {
  if (type.kind == Kind::Text) return json::escaped_size(*static_cast<const std::string*>(value));
  if (type.kind != Kind::Map && !type.write_json) return 0;
  std::string json;
  json::write_to(json, type, value);
  return json.size();
}

Result<void, CommonWebError> check_limits(std::string_view route, const reflect::Type& record, const void* value) {
  for (const auto& field : record.fields) {
    uint64_t items = 0, size = 0, longest = longest_text(route, field.key);
    reflect::each_part(field.type(), static_cast<const char*>(value) + field.offset, [&](const auto& type, auto* part) {
      if (type.kind == Kind::List) items = std::max<uint64_t>(items, type.count(part));
      else size = std::max(size, escaped_size(type, part));
    });
    TRY(refuse_too_many(items, field.key, most_items(field.key)));
    if (size > longest)
      return fail(CommonWebError::bad_input(fmt::format("{} is longer than {} bytes", field.key, longest)));
  }
  return {};
}
