/*
 * Tells clients which languages get_user_locale() finds in their request.
 */
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"
#include "service/web/lumora_web/http_server/endpoints/app_state/app_state.h"

namespace {

struct DetectLocaleResponse {
  bool success = true;
  std::vector<std::string> full_language_tags, language_codes;
};

Result<DetectLocaleResponse, CommonWebError> detect_locale(Call& call) {
  // "de-CH, fr;q=0.5" gives the tags "de-CH" and "fr" and the codes "de" and "fr".
  auto locale = get_user_locale(call.request);
  return DetectLocaleResponse{.full_language_tags = std::move(locale.full_language_tags),
                              .language_codes = std::move(locale.language_codes)};
}

}  // namespace

http::Response detect_locale_handler(Call& call) { return answer(call, detect_locale); }
