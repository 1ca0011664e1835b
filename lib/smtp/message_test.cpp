/*
 * Checks which texts are accepted as a mailbox and how they are split, then renders one message
 * whose name, subject and body would be misread if they weren't encoded.
 */
#include "lib/smtp/message.h"

#include <gmock/gmock.h>

using smtp::Mailbox;

TEST(Mailbox, IsAnAddressWithOrWithoutAName) {
  // The expected text is the name, a bar and the address. A rejected text would give just "|". In
  // the last case, everything before the final bracket is the name, so the two addresses in it
  // don't become recipients.
  std::pair<std::string_view, std::string_view> accepted[] = {
      {" o'neil+x@mail.example.com ", "|o'neil+x@mail.example.com"},
      {"Ann Lee <ann@example.com>", "Ann Lee|ann@example.com"},
      {R"("Lee, \"A\" <3" <ann@example.com>)", R"(Lee, "A" <3|ann@example.com)"},
      {"<jörg@bücher.example>", "|jörg@bücher.example"},
      {R"("ann lee"@example.com)", R"(|"ann lee"@example.com)"},
      {"a@example.com, b@example.com <c@example.com>", "a@example.com, b@example.com|c@example.com"},
  };
  for (auto [text, expected] : accepted) {
    auto mailbox = Mailbox::parse(text).value_or(Mailbox{});
    EXPECT_EQ(mailbox.name + "|" + mailbox.address, expected);
  }
  // Many of these would add something if they were written out as they are: a second recipient, a
  // header, or a parameter after the closing bracket.
  for (auto text : {"", "ann", "ann@", "@example.com", "a..b@example.com", "Ann <ann@example.com", "a b@example.com",
                    "a@example.com, b@example.com", "a@example.com> NOTIFY=NEVER", "a@example.com (Ann)",
                    R"("<a@example.com>"@example.com)", R"("a@example.com, "@example.com)",
                    "a@example.com\r\nBcc: b@example.com", "Ann\nBcc: b@example.com <a@example.com>"})
    EXPECT_FALSE(Mailbox::parse(text)) << text;
}

TEST(MailMessage, EncodesTextThatCouldBeMisread) {
  // The name contains "@" and a comma, which could separate two addresses, and the subject
  // contains a line break.
  smtp::Message message{{"Support", "help@example.com"}, {"b@x, Zoë", "zoe@example.com"}, "Hi\r\nBcc: x", "???\n>>>."};
  auto text = message.render();
  EXPECT_THAT(text, testing::StartsWith("From: Support <help@example.com>\r\n"
                                        "To: =?utf-8?b?YkB4LCBab8Or?= <zoe@example.com>\r\n"
                                        "Subject: =?utf-8?b?SGkNCkJjYzogeA==?=\r\n"));
  // The dot before 0000 stands for the plus sign, which is an operator in a regular expression.
  EXPECT_THAT(text,
              testing::ContainsRegex("\nDate: [A-Z][a-z]{2}, [0-9]{2} [A-Z][a-z]{2} 2[0-9]{3} [0-9:]{8} .0000\r"));
  // The body's "\n" has become "\r\n", which makes 9 bytes and so 12 characters without padding.
  // The "/" and "+" show that it isn't the URL alphabet.
  EXPECT_THAT(text, testing::EndsWith("base64\r\n\r\nPz8/DQo+Pj4u\r\n"));
}
