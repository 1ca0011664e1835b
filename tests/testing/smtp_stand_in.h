#pragma once
// A mail relay on localhost that uses TLS from the first byte, with a self-signed certificate. It accepts the login
// "mailer" with the password "secret". It rejects the recipient refused@..., and messages to spam@... After each
// message that it accepts, it closes the connection with the goodbye of a relay whose client was idle for too long.
#include <mutex>
#include <thread>
#include <vector>

#include "lib/files/temporary_file.h"

struct ssl_ctx_st;
struct bio_st;

struct ReceivedMail {
  std::string sender, recipient;  // from the envelope, in angle brackets
  std::string text;
};

class SmtpStandIn {
 public:
  SmtpStandIn();
  ~SmtpStandIn();  // waits until the client has disconnected

  uint16_t port() const { return port_; }
  std::string certificate_file() const { return certificate_.path(); }
  std::vector<ReceivedMail> mails() const;

 private:
  void serve(int socket);
  void converse(bio_st* client);

  TemporaryFile certificate_;
  std::shared_ptr<ssl_ctx_st> tls_;
  int listener_;
  uint16_t port_;
  mutable std::mutex mutex_;
  std::vector<ReceivedMail> mails_;
  std::thread thread_;
};
