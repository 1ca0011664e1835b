/*
 * Checks the response and the display text of a NamedError with and without a text, since clients
 * have to tell the two JSON shapes apart.
 */
#include "lib/webrig_helpers/response_serializers.h"

#include <gtest/gtest.h>

TEST(NamedError, IsWrittenAsItsNameOrAsAnObjectWithThatKey) {
  auto bare = NamedError{500, "ServerError"}.error_response();
  EXPECT_EQ(bare.status, 500);
  EXPECT_EQ(bare.headers.get("Content-Type"), "application/json");
  EXPECT_EQ(bare.body, R"("ServerError")");

  // The quotation marks inside the text show that both forms escape it.
  NamedError with_text{400, "BadInput", "title \"x\" is taken"};
  EXPECT_EQ(with_text.error_response().body, R"({"BadInput":"title \"x\" is taken"})");
  EXPECT_EQ(with_text.display(), R"(BadInput("title \"x\" is taken"))");
}
