#pragma once
// E-mails in the Internet message format.
#include <string_view>

#include "lib/result/result.h"

namespace smtp {

struct Mailbox {
  std::string name, address;

  // "ann@example.com", or a name with the address in angle brackets. Nothing passes that could add a header or a
  // recipient.
  static Result<Mailbox> parse(std::string_view text);
};

struct Message {
  Mailbox from, to;
  std::string subject, html;

  // With a date and an id of its own. Names, subject and body may hold anything: they are encoded.
  std::string render() const;
};

}  // namespace smtp
