#pragma once
// Writes e-mails in the Internet message format.
#include <string_view>

#include "lib/result/result.h"

namespace smtp {

struct Mailbox {
  std::string name, address;

  // Reads "ann@example.com", or a name followed by the address in angle brackets. Rejects texts that could add a header
  // or a recipient.
  static Result<Mailbox> parse(std::string_view text);
};

struct Message {
  Mailbox from, to;
  std::string subject, html;

  // Returns the message with a date and a unique id. Names, subject and body may contain anything, because they are
  // encoded.
  std::string render() const;
};

}  // namespace smtp
