#pragma once
#include "lib/smtp/message.h"

// Sends e-mails through one relay, with TLS from the first byte and a login.
struct SmtpEmailSender {
  std::string relay;  // the host name, which must match its certificate
  uint16_t port = 465;
  std::string username, password;
  std::optional<std::string> trusted_authorities_file;  // replaces the system's

  // Tries only once.
  Result<void> send_message(const smtp::Message& message) const;
};
