// Lets developers of front ends request each of the two kinds of errors for bad input.
#include "service/web/lumora_web/http_server/answer.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"

namespace {

struct BadFieldMessage {
  std::string field_name, message;
  std::optional<uint64_t> max_length, min_length;
};
struct BadInputError {
  std::vector<BadFieldMessage> fields;
};

}  // namespace

http::Response dev_input_error_handler(Call&) {
  return CommonWebError::bad_input_tailored(BadInputError{{{"username", "username is taken", 32, 3},
                                                           {"email", "email is invalid", {}, {}},
                                                           {"password", "password is too short", 128, 8}}})
      .error_response();
}
http::Response dev_basic_input_error_handler(Call&) { return CommonWebError::bad_input("testing").error_response(); }
