#include "service/web/lumora_web/http_server/endpoints/media_files/upload/older_upload_form.h"

#include "lib/http_server/form.h"
#include "lib/json/escaped_size.h"
#include "lib/log/log.h"
#include "service/web/lumora_web/http_server/endpoints/media_files/upload/uploaded_file.h"
#include "service/web/lumora_web/http_server/web_utils/multipart_fields.h"
#include "service/web/lumora_web/http_server/web_utils/request_limits.h"

namespace {

struct TextField {
  std::string_view name;
  std::optional<std::string> OlderUploadForm::* value;
};
using TextFields = std::span<const TextField>;

constexpr TextField media_file_fields[] = {
    {"uuid_idempotency_token", &OlderUploadForm::uuid_idempotency_token},
    {"title", &OlderUploadForm::title},
    {"visibility", &OlderUploadForm::visibility},
    {"source", &OlderUploadForm::source},
    {"maybe_generation_provider", &OlderUploadForm::maybe_generation_provider},
};
constexpr TextField media_upload_fields[] = {
    {"uuid_idempotency_token", &OlderUploadForm::uuid_idempotency_token},
    {"dataset_token", &OlderUploadForm::dataset_token},
    {"source", &OlderUploadForm::source},
};

Result<void> take(http::FormPart part, TextFields text_fields, OlderUploadForm& form) {
  auto field = std::ranges::find(text_fields, part.name, &TextField::name);
  if (field != text_fields.end()) form.*field->value = TRY(read_multipart_field_as_text(part));
  else form.file = TRY(checked_multipart_file(std::move(part)));
  return {};
}

Result<OlderUploadForm, MediaFileUploadError> read_fields(const Call& call, TextFields text_fields) {
  http::FormFields wanted{.fields = {{"file", true}}, .skips_nameless = true};
  for (const auto& field : text_fields)
    wanted.fields.push_back({field.name, false, longest_text(call.request.route, field.name)});
  OlderUploadForm form;
  auto read = http::read_form(call.request, wanted, [&](http::FormPart part) -> Result<void, http::BodyError> {
    auto name = part.name;
    auto taken = take(std::move(part), text_fields, form);
    if (taken) return {};
    return fail(http::BodyError{http::BodyError::Kind::BadForm, fmt::format("{}: {}", name, taken.error().debug())});
  });
  bool fits = std::ranges::all_of(text_fields, [&](const TextField& field) {
    return json::escaped_size((form.*field.value).value_or("")) <= longest_text(call.request.route, field.name);
  });
  if (!fits) return refuse_upload("bad request");
  if (read) return form;
  if (read.error().kind == http::BodyError::Kind::Storage)
    return upload_server_error("Error reading file", read.error());
  log_warn("Error reading form: {}", read.error().message);
  return refuse_upload("bad request");
}

}  // namespace

Result<OlderUploadForm, MediaFileUploadError> drain_multipart_request(const Call& call) {
  return read_fields(call, media_file_fields);
}

Result<OlderUploadForm, MediaFileUploadError> drain_media_upload_request(const Call& call) {
  return read_fields(call, media_upload_fields);
}

Result<CheckedOlderUpload, MediaFileUploadError> check_older_upload(const Call& call, OlderUploadForm& form) {
  if (!form.uuid_idempotency_token) return refuse_upload("no uuid");
  TRY(validate_and_spend_idempotency_token(call, *form.uuid_idempotency_token));
  auto visibility = form.visibility.and_then(find_str<Visibility>);
  if (form.visibility && !visibility) {
    log_error("Invalid visibility: {}", quoted_text(*form.visibility));
    return refuse_upload("invalid visibility");
  }
  if (!form.file) return refuse_upload("missing file contents");
  auto file = TRY(remove_geotags_from_upload(*form.file));
  return CheckedOlderUpload{visibility, std::move(file)};
}
