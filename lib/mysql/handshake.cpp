#include "lib/mysql/handshake.h"

#include <fcntl.h>
#include <poll.h>
#include <sys/socket.h>

namespace mysql {

// The handshake whose client is currently running on this thread.
static thread_local Handshake* running = nullptr;

static void set_flag(MYSQL* client, mysql_option option, my_bool value) { mysql_options(client, option, &value); }

// Returns whether the server may support TLS, according to its first packet. Only peeks at the packet, because the
// client has to read it.
static bool may_offer_tls(int socket, runtime::Deadline deadline) {
  pollfd state{socket, POLLIN, 0};
  while (poll(&state, 1, 0) <= 0)
    if (!runtime::wait_for(socket, runtime::Event::Readable, deadline)) return false;
  if (state.revents & POLLERR) return false;  // a read would clear the error, and the client wouldn't see it
  char bytes[256];
  std::string_view greeting(bytes, std::max<ssize_t>(recv(socket, bytes, sizeof bytes, MSG_PEEK | MSG_DONTWAIT), 0));
  // The packet consists of a header (4 bytes), the protocol version or 0xff for an error, the server's version
  // (null-terminated), 13 other bytes, and the server's capabilities.
  constexpr size_t protocol = 4;
  if (greeting.size() > protocol && greeting[protocol] == '\xff') return false;
  size_t version_end = greeting.find('\0', protocol);
  if (version_end == greeting.npos || version_end + 15 >= greeting.size()) return true;
  return (greeting[version_end + 15] & (CLIENT_SSL >> 8)) != 0;
}

Handshake::Handshake(MYSQL* client, const DatabaseUrl& url, runtime::Deadline deadline)
    : client_(client), url_(url), deadline_(deadline) {
  if (url.ssl_mode == SslMode::Disabled) return;
  // A client that has requested TLS treats even an unencrypted connection as secure, and may send the password in plain
  // text.
  if (url.ssl_mode == SslMode::Preferred && !may_offer_tls(mysql_get_socket(client), deadline)) return;
  ask_for_tls();
}

Handshake::~Handshake() {
  mysql_options(client_, MARIADB_OPT_IO_WAIT, nullptr);
  if (is_connected_ || !ssl_) return;
  SSL_CTX_free(SSL_get_SSL_CTX(ssl_));
  SSL_free(ssl_);
}

void Handshake::ask_for_tls() {
  [[maybe_unused]] static const int listening = SSL_get_ex_new_index(0, nullptr, on_new_ssl, nullptr, on_freed_ssl);
  set_flag(client_, MYSQL_OPT_SSL_ENFORCE, true);
  // Only this makes the client reject a server without TLS.
  set_flag(client_, MYSQL_OPT_SSL_VERIFY_SERVER_CERT, url_.ssl_mode >= SslMode::Required);
  // If neither were set, the client would load all of the system's authorities for each connection.
  if (url_.ssl_ca) mysql_options(client_, MYSQL_OPT_SSL_CA, url_.ssl_ca->c_str());
  else mysql_options(client_, MYSQL_OPT_SSL_CAPATH, X509_get_default_cert_dir());
  mysql_options(client_, MARIADB_OPT_IO_WAIT, reinterpret_cast<void*>(wait));
}

static int accept_any_certificate(int, X509_STORE_CTX* check) {
  X509_STORE_CTX_set_error(check, X509_V_OK);
  return 1;
}

static int keep_result(int is_valid, X509_STORE_CTX*) { return is_valid; }

// Called when TLS is about to begin. Replaces the client's own checks with those of OpenSSL.
void Handshake::set_checks() {
  // The client's socket is in blocking mode, because the client requests non-blocking operation with each call. OpenSSL
  // doesn't do that.
  fcntl(mysql_get_socket(client_), F_SETFL, O_NONBLOCK);
  if (url_.ssl_mode == SslMode::VerifyIdentity && !SSL_set1_host(ssl_, url_.server.host.c_str())) return;
  set_flag(client_, MYSQL_OPT_SSL_VERIFY_SERVER_CERT, false);
  // A null callback would leave the client's own in place, which may accept any certificate.
  if (url_.ssl_mode >= SslMode::VerifyCa || url_.ssl_ca) SSL_set_verify(ssl_, SSL_VERIFY_PEER, keep_result);
  else SSL_set_verify(ssl_, SSL_VERIFY_NONE, accept_any_certificate);
}

void Handshake::on_new_ssl(void* ssl, void*, CRYPTO_EX_DATA*, int, long, void*) {
  if (!running) return;
  running->ssl_ = static_cast<SSL*>(ssl);
  // OpenSSL and the client may still set the defaults of the new object, so our own checks have to wait.
  SSL_set_info_callback(running->ssl_, [](const SSL* ssl, int event, int) {
    if ((event & SSL_CB_HANDSHAKE_START) && running && running->ssl_ == ssl) running->set_checks();
  });
}

void Handshake::on_freed_ssl(void* ssl, void*, CRYPTO_EX_DATA*, int, long, void*) {
  if (running && running->ssl_ == ssl) running->ssl_ = nullptr;
}

int Handshake::wait(my_socket socket, my_bool is_read, int) {
  Handshake* own = std::exchange(running, nullptr);  // because other tasks run during the wait
  auto event = is_read ? runtime::Event::Readable : runtime::Event::Writable;
  bool in_time = runtime::wait_for(socket, event, own->deadline_);
  running = own;
  return in_time;
}

int Handshake::go_on(MYSQL** connected, int events) {
  running = this;
  int status = mysql_real_connect_cont(connected, client_, events);
  running = nullptr;
  is_connected_ = *connected != nullptr;
  return status;
}

}  // namespace mysql
