/*
 * Runs the cleaning and the validators over lists of samples, and names the sample when one fails.
 */
#include "lib/input_checks/input_checks.h"

#include <gtest/gtest.h>

TEST(InputChecks, RemovesInvisibleCharactersAroundAnAddress) {
  // Mixes direction marks, a byte order mark, and no-break and zero-width spaces with plain white
  // space, at both ends.
  for (auto typed : {"ann@b.c", "Ann@B.C ", "\u202a ann@b.c \u202c", "\t\ufeff\u00a0ann@b.c\u200b\n\u2069\r\n"})
    EXPECT_EQ(clean_email_address(typed), "ann@b.c") << typed;
  // These may be the addresses of other users.
  for (auto other : {"an\u200bn@b.c", "ann@b\u00ad.c", "\uff41nn@b.c", "ann smith@b.c"})
    EXPECT_EQ(clean_email_address(other), other);
}

TEST(InputChecks, EmailAddress) {
  // 245 letters and the 10 bytes of "@example.c" make 255, the longest that fits. One more letter
  // makes 256.
  const std::string name(245, 'a'), fits = name + "@example.c", too_long = name + "@example.co";
  // The control characters are inside the addresses, where trimming can't remove them. U+009B
  // takes two bytes in UTF-8, so a check of single ASCII bytes would miss it. U+200C is a format
  // character, not a control character, and passes.
  const std::pair<std::string_view, Fault> cases[] = {
      {" a@b.c\n", {}},
      {too_long, "email address is too long"},
      {fits, {}},
      {"  ", "email address cannot be empty"},
      {"ab.c", "email address must contain exactly one @"},
      {"a@@b.c", "email address must contain exactly one @"},
      {"@b.c", "email address must have content before @"},
      {"a@", "email address must have a domain after @"},
      {"a@b", "email domain must contain a dot"},
      {"a@.b", "email domain cannot start or end with a dot"},
      {"a@b.", "email domain cannot start or end with a dot"},
      {"a\r@b.c", "email address cannot contain control characters"},
      {"a@b\x7f.c", "email address cannot contain control characters"},
      {"a\u009b2K@b.c", "email address cannot contain control characters"},
      {"j\u00f6rg\u200c@b\u00fccher.example", {}},
  };
  for (const auto& [address, fault] : cases) EXPECT_EQ(validate_email_address_format(address), fault) << address;
}

TEST(InputChecks, IpAddress) {
  for (auto text : {"1.2.3.4", "999.0.0.1", "١.٢.٣.٤"}) EXPECT_FALSE(validate_user_provided_ip_address(text)) << text;
  // Unlike an email address, this text isn't trimmed, so a space before it or a line break after
  // it is a fault.
  for (auto text : {"", "1.2.3", "1.2.3.4.5", "1234.0.0.1", " 1.2.3.4", "1.2.3.4\n", "a.b.c.d", "::1"})
    EXPECT_EQ(validate_user_provided_ip_address(text), "ip address is invalid") << text;
}
