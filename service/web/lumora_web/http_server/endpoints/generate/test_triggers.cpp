#include "service/web/lumora_web/http_server/endpoints/generate/test_triggers.h"

#include "lib/text/text.h"

Result<void, CommonWebError> payments_error_test(std::string_view prompt) {
  if (to_ascii_lower(trim(prompt)) != "siwfife_dglsoln_iglijtp") return {};
  return fail(CommonWebError(CommonWebError::PaymentRequired));
}
