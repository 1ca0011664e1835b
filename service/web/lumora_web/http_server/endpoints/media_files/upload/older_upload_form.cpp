/*
 * Reads a multipart request into an OlderUploadForm and then checks the result.
 * drain_multipart_request derives the accepted fields from the record, adds the file, and gives
 * each arriving part to take, which sorts it into the form. check_older_upload works on the
 * finished form and looks up uuid_idempotency_token and visibility with at, so the record must
 * have both fields.
 */
#include "service/web/lumora_web/http_server/endpoints/media_files/upload/older_upload_form.h"

#include "lib/http_server/form.h"
#include "lib/json/escaped_size.h"
#include "lib/log/log.h"
#include "service/web/lumora_web/http_server/endpoints/media_files/upload/uploaded_file.h"
#include "service/web/lumora_web/http_server/web_utils/multipart_fields.h"
#include "service/web/lumora_web/http_server/web_utils/request_limits.h"

static Result<void> take(http::FormPart part, OlderUploadForm& form) {
  auto text = form.texts.find(part.name);
  // Assignment lets a later part replace an earlier one of the same name. A name that isn't among
  // the texts is taken to be the file.
  if (text != form.texts.end()) text->second = TRY(read_multipart_field_as_text(part));
  else form.file = TRY(checked_multipart_file(std::move(part)));
  return {};
}

Result<OlderUploadForm, MediaFileUploadError> drain_multipart_request(const Call& call, const reflect::Type& record) {
  http::FormFields wanted{.fields = {{"file", true}}, .skips_nameless = true};
  OlderUploadForm form;
  for (const auto& field : record.fields) {
    wanted.fields.push_back({field.key, false, longest_text(call.request.route, field.key)});
    // The key exists even if the client omits the field, so a later at finds an empty optional
    // instead of throwing.
    form.texts[std::string(field.key)] = std::nullopt;
  }
  auto read = http::read_form(call.request, wanted, [&](http::FormPart part) -> Result<void, http::BodyError> {
    auto name = part.name;
    auto taken = take(std::move(part), form);
    if (taken) return {};
    return fail(http::BodyError{http::BodyError::Kind::BadForm, fmt::format("{}: {}", name, taken.error().debug())});
  });
  // The limit applies to the text as written in JSON, where a quotation mark, for example, takes
  // two characters.
  bool fits = std::ranges::all_of(form.texts, [&](const auto& text) {
    return json::escaped_size(text.second.value_or("")) <= longest_text(call.request.route, text.first);
  });
  if (!fits) return refuse_upload("bad request");
  if (read) return form;
  // A storage failure is the server's fault; the other errors are blamed on the request.
  if (read.error().kind == http::BodyError::Kind::Storage)
    return upload_server_error("Error reading file", read.error());
  log_warn("Error reading form: {}", read.error().message);
  return refuse_upload("bad request");
}

Result<CheckedOlderUpload, MediaFileUploadError> check_older_upload(const Call& call, OlderUploadForm& form) {
  const auto& token = form.texts.at("uuid_idempotency_token");
  if (!token) return refuse_upload("no uuid");
  TRY(validate_and_spend_idempotency_token(call, *token));
  const auto& word = form.texts.at("visibility");
  auto visibility = word.and_then(find_str<Visibility>);
  // An omitted visibility passes as nullopt; a word that names no Visibility is refused.
  if (word && !visibility) {
    log_error("Invalid visibility: {}", quoted_text(*word));
    return refuse_upload("invalid visibility");
  }
  if (!form.file) return refuse_upload("missing file contents");
  auto file = TRY(remove_geotags_from_upload(*form.file));
  return CheckedOlderUpload{visibility, std::move(file)};
}
