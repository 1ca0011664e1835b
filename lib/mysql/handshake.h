#pragma once
// Connects a client of the MySQL library to a server, with the TLS that the URL requires. A server that doesn't meet
// the requirements receives neither the user name nor the password. Only this library's own sources include this.
//
// The MySQL library can't do this alone. It can only require TLS together with a certificate for the address that it
// connects to (which is an IP address here), it blocks the thread while TLS waits, and it leaks its SSL object if the
// handshake fails. It also doesn't provide access to that object in time, so this class lets OpenSSL report each SSL
// object that is created while the library runs.
#include <mysql.h>
#include <openssl/ssl.h>

#include "lib/mysql/database_url.h"
#include "lib/runtime/runtime.h"

namespace mysql {

class Handshake {
 public:
  // Call this after mysql_real_connect_start(). With an IP address, that function always returns before the TCP
  // connection is established.
  Handshake(MYSQL* client, const DatabaseUrl& url, runtime::Deadline deadline);
  ~Handshake();
  Handshake(const Handshake&) = delete;

  // Use this like mysql_real_connect_cont().
  int go_on(MYSQL** connected, int events);

 private:
  void ask_for_tls();
  void set_checks();
  static void on_new_ssl(void* ssl, void*, CRYPTO_EX_DATA*, int, long, void*);
  static void on_freed_ssl(void* ssl, void*, CRYPTO_EX_DATA*, int, long, void*);
  static int wait(my_socket socket, my_bool is_read, int);

  MYSQL* client_;
  const DatabaseUrl& url_;
  runtime::Deadline deadline_;
  SSL* ssl_ = nullptr;  // the client's SSL object while it exists
  bool is_connected_ = false;
};

}  // namespace mysql
