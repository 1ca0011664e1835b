#pragma once
#include "lib/smtp/message.h"

// Sends through one relay, with TLS from the first byte and a login. A connection is kept for the next message.
struct SmtpEmailSender {
  std::string relay;  // the host's name, which its certificate must bear
  uint16_t port = 465;
  std::string username, password;
  std::optional<std::string> trusted_authorities_file;  // in place of the system's

  // Tries once.
  Result<void> send_message(const smtp::Message& message) const;
};
