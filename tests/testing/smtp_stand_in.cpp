#include "tests/testing/smtp_stand_in.h"

#include <arpa/inet.h>
#include <openssl/pem.h>
#include <openssl/ssl.h>
#include <unistd.h>

#include <csignal>

#include "lib/encoding/base64.h"
#include "tests/testing/test_database.h"

using namespace std::literals;

static std::shared_ptr<SSL_CTX> with_new_certificate(const std::filesystem::path& file) {
  std::shared_ptr<EVP_PKEY> key(EVP_EC_gen("P-256"), EVP_PKEY_free);
  std::shared_ptr<X509> certificate(X509_new(), X509_free);
  auto* name = X509_get_subject_name(certificate.get());
  X509_NAME_add_entry_by_txt(name, "CN", MBSTRING_ASC, reinterpret_cast<const uint8_t*>("localhost"), -1, -1, 0);
  X509_set_issuer_name(certificate.get(), name);
  X509_gmtime_adj(X509_getm_notBefore(certificate.get()), -3600);
  X509_gmtime_adj(X509_getm_notAfter(certificate.get()), 3600);
  X509_set_pubkey(certificate.get(), key.get());
  X509_sign(certificate.get(), key.get(), EVP_sha256());
  std::shared_ptr<BIO> out(BIO_new_file(file.c_str(), "w"), BIO_free);
  PEM_write_bio_X509(out.get(), certificate.get());

  std::shared_ptr<SSL_CTX> tls(SSL_CTX_new(TLS_server_method()), SSL_CTX_free);
  SSL_CTX_use_cert_and_key(tls.get(), certificate.get(), key.get(), nullptr, 1);
  return tls;
}

SmtpStandIn::SmtpStandIn()
    : certificate_(must(TemporaryFile::create())),
      tls_(with_new_certificate(certificate_.path())),
      listener_(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)) {
  signal(SIGPIPE, [](int) {});
  sockaddr_in address{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
  auto* generic = reinterpret_cast<sockaddr*>(&address);
  socklen_t size = sizeof address;
  if (bind(listener_, generic, size) || listen(listener_, 8) || getsockname(listener_, generic, &size))
    throw std::system_error(errno, std::system_category(), "mail relay");
  port_ = ntohs(address.sin_port);
  thread_ = std::thread([this] {
    for (int socket; (socket = accept4(listener_, nullptr, nullptr, SOCK_CLOEXEC)) >= 0;) serve(socket);
  });
}

SmtpStandIn::~SmtpStandIn() {
  shutdown(listener_, SHUT_RDWR);
  thread_.join();
  close(listener_);
}

std::vector<ReceivedMail> SmtpStandIn::mails() const {
  std::lock_guard lock(mutex_);
  return mails_;
}

void SmtpStandIn::serve(int socket) {
  std::shared_ptr<BIO> client(BIO_push(BIO_new_ssl(tls_.get(), 0), BIO_new_socket(socket, BIO_CLOSE)), BIO_free_all);
  converse(client.get());
}

static std::optional<std::string> read_line(BIO* client) {
  std::string line;
  for (char c; BIO_read(client, &c, 1) == 1;)
    if ((line += c).ends_with("\r\n")) return line.substr(0, line.size() - 2);
  return std::nullopt;
}

void SmtpStandIn::converse(BIO* client) {
  auto say = [&](std::string line) { BIO_puts(client, line.append("\r\n").c_str()); };
  bool is_logged_in = false;
  ReceivedMail mail;
  say("220 ready");
  while (auto line = read_line(client)) {
    auto argument = line->substr(line->find(':') + 1);
    if (line->starts_with("EHLO")) {
      say("250-hello\r\n250 AUTH PLAIN");
    } else if (line == "AUTH PLAIN") {
      say("334 ");
      is_logged_in = read_line(client) == base64_encode("\0mailer\0secret"sv);
      say(is_logged_in ? "235 welcome" : "535 who?");
    } else if (line->starts_with("MAIL FROM:") && is_logged_in) {
      mail = {.sender = argument};
      say("250 ok");
    } else if (line->starts_with("RCPT TO:") && !argument.starts_with("<refused")) {
      mail.recipient += argument;
      say("250 ok");
    } else if (line == "DATA") {
      say("354 go on");
      for (std::string text; (text = read_line(client).value_or(".")) != ".";) mail.text += text + "\n";
      std::lock_guard lock(mutex_);
      bool is_spam = mail.recipient.starts_with("<spam");
      if (!is_spam) mails_.push_back(mail);
      say(is_spam ? "554 not this" : "250 queued");
      if (!is_spam) return say("421 you were idle for too long");
    } else {
      say(line == "QUIT" ? "221 bye" : "550 no " + argument + " here");
    }
  }
}
