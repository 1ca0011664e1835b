#pragma once
// Takes a client through connecting, with the TLS that its URL asks for; for this library's own sources. A server that
// falls short of that is sent neither the user nor the password.
//
// The client alone won't do. It can insist on TLS only together with a certificate for the address that it was handed,
// blocks its thread wherever TLS waits, and loses its SSL object when a handshake fails. It gives nobody that object in
// time, so OpenSSL is asked to tell of each one that is made while the client runs.
#include <mysql.h>
#include <openssl/ssl.h>

#include "lib/mysql/database_url.h"
#include "lib/runtime/runtime.h"

namespace mysql {

class Handshake {
 public:
  // Behind mysql_real_connect_start, which for an address always ends with waiting for the TCP connection.
  Handshake(MYSQL* client, const DatabaseUrl& url, runtime::Deadline deadline);
  ~Handshake();
  Handshake(const Handshake&) = delete;

  // As mysql_real_connect_cont.
  int go_on(MYSQL** connected, int events);

 private:
  void ask_for_tls();
  void set_checks(SSL* ssl);
  static void on_new_ssl(void* ssl, void*, CRYPTO_EX_DATA*, int, long, void*);
  static void on_freed_ssl(void* ssl, void*, CRYPTO_EX_DATA*, int, long, void*);
  static int wait(my_socket socket, my_bool is_read, int);

  MYSQL* client_;
  const DatabaseUrl& url_;
  runtime::Deadline deadline_;
  SSL* ssl_ = nullptr;  // the client's, as long as it lives
  bool is_connected_ = false;
};

}  // namespace mysql
