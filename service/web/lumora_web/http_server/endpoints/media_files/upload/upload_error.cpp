/*
 * Translates upload errors into HTTP responses, either in the format of the upload endpoints,
 * which a table defines, or as a CommonWebError. The two helpers at the end create the errors.
 */
#include "service/web/lumora_web/http_server/endpoints/media_files/upload/upload_error.h"

#include "lib/log/log.h"

namespace {

// The rows below must keep the order of Kind. A kind added to the enum needs a row at the same
// position, or forms[kind_] picks a wrong one.
struct ErrorForm {
  std::string_view name;
  int status;
  bool has_message = false;
};

// Indexed by MediaFileUploadError::Kind.
constexpr ErrorForm forms[] = {
    {"BadInput", 400, true},           {"NotAuthorized", 401},  {"NotAuthorizedVerbose", 401, true},
    {"NotFoundVerbose", 404, true},    {"MustBeLoggedIn", 401}, {"ServerError", 500},
    {"ServerErrorVerbose", 500, true}, {"RateLimited", 429},
};

}  // namespace

http::Response MediaFileUploadError::error_response() const {
  const auto& form = forms[kind_];
  auto name = fmt::format("\"{}\"", form.name);
  // Doubled braces are fmt's way to write a single one. json::write quotes the message, while the
  // name got its quotes above.
  return json_response(form.has_message ? fmt::format("{{{}:{}}}", name, json::write(message_)) : name, form.status);
}

MediaFileUploadError::operator CommonWebError() const {
  // Only BadInput passes its message on; the other kinds lose theirs in this format.
  switch (kind_) {
    case BadInput: return CommonWebError::bad_input(message_);
    case NotAuthorized:
    case NotAuthorizedVerbose:
    case MustBeLoggedIn: return CommonWebError::NotAuthorized;
    case NotFoundVerbose: return CommonWebError::NotFound;
    case RateLimited: return CommonWebError::TooManyRequests;
    case ServerError:
    case ServerErrorVerbose: break;
  }
  return CommonWebError::server_error_with_message("upload failed");
}

std::unexpected<MediaFileUploadError> refuse_upload(std::string message) {
  return fail(MediaFileUploadError(MediaFileUploadError::BadInput, std::move(message)));
}

std::unexpected<MediaFileUploadError> upload_server_error(std::string_view what, const Error& reason) {
  log_error("{}: {}", what, reason.debug());
  return fail(MediaFileUploadError(MediaFileUploadError::ServerError));
}
