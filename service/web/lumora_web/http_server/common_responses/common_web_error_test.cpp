/*
 * Checks which session errors become the client's fault and which stay server errors.
 */
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"

#include <gtest/gtest.h>

#include "lib/session_cookies/http_user_session_manager.h"

TEST(CommonWebError, DistinguishesForgedSessionsFromBrokenOnes) {
  // TRY converts the error as it does in a handler, so this also checks that the constructor for
  // session errors is preferred to the general template.
  auto passed_on = [](HttpUserSessionPayloadError error) -> Result<int, CommonWebError> {
    return TRY(Result<int, HttpUserSessionPayloadError>(fail(error)));
  };
  using Error = HttpUserSessionPayloadError;
  // The two JwtSigner cases differ only in the signer's error: failed verification is bad input,
  // failed signing a server error.
  const std::pair<Error, std::string> cases[] = {
      {{Error::JwtSigner, JwtSignerError{JwtSignerError::JwtVerifyError}}, "Bad input: invalid session"},
      {{Error::HttpSessionHeaderError}, "Bad input: invalid session"},
      {{Error::MissingField}, "Server error: the session payload is missing a field"},
      {{Error::JwtSigner, JwtSignerError{JwtSignerError::JwtSignError}},
       "Server error: session signature error: the text could not be signed"},
  };
  for (const auto& [error, display] : cases) EXPECT_EQ(passed_on(error).error().display(), display);
}
