#include "lib/text/text.h"
#include "service/web/lumora_web/http_server/endpoints/media_files/upload/uploaded_file.h"

namespace {

struct UploadSpzMediaFileForm {
  std::string uuid_idempotency_token;
  std::optional<std::string> maybe_title;
  std::optional<Visibility> maybe_visibility;
  std::optional<std::string> maybe_generation_provider;
};

Result<UploadMediaSuccessResponse, MediaFileUploadError> upload_spz(Call& call, Form<UploadSpzMediaFileForm> form) {
  auto uploader = TRY(read_upload_session(call));
  TRY(rate_limit_upload(call, uploader));
  TRY(validate_and_spend_idempotency_token(call, form->uuid_idempotency_token));
  auto name = to_ascii_lower(form.file.file_name.value_or(""));
  if (!name.ends_with(".spz")) return refuse_upload("File must have .spz extension");
  auto file = TRY(remove_geotags_from_upload(form.file));
  if (TRY(sniff_upload(file)) != "application/gzip") return refuse_upload("SPZ file must be gzip-compressed");

  auto row = upload_row(uploader, form->maybe_visibility, form->maybe_generation_provider);
  row.media_class = MediaFileClass::Splat;
  row.media_type = MediaFileType::Spz;
  row.maybe_title = trim_or_empty(form->maybe_title);
  row.maybe_origin_filename = form.file.file_name;
  row.maybe_mime_type = "application/gzip";
  return store_upload(
      call, {.file = file, .extension = name.contains("ceramic") ? ".ceramic.spz" : ".spz", .row = std::move(row)});
}

}  // namespace

http::Response upload_spz_media_file_handler(Call& call) { return answer(call, upload_spz); }
