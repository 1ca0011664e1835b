/*
 * Exchanges commands and replies with a Redis server over one non-blocking socket.
 * Session::connect tries the addresses of the host in turn and signs in. Session::exchange sends
 * all commands at once, then alternates between take_answer, which takes complete replies out of
 * the hiredis reader, and read_more, which feeds it bytes. Answers collects the replies and the
 * first error. Waiting is bounded by the caller's deadline, and broken_ stays set if an exchange
 * ends early.
 */
#include "lib/redis/session.h"

#include <netdb.h>
#include <netinet/tcp.h>
#include <unistd.h>

namespace redis {

using namespace std::chrono_literals;

static constexpr auto trusted_idle_time = 30s;

static std::unexpected<RedisError> lost(std::string message) {
  return fail(RedisError{RedisError::Kind::Connection, "no Redis connection: " + std::move(message)});
}

// Appends to the text, so several commands can be sent together. GET and key become *2, $3, GET,
// $3 and key, each followed by \r\n. The lengths count bytes, so a word may contain line ends.
void encode(std::string& into, std::span<const std::string_view> words) {
  fmt::format_to(std::back_inserter(into), "*{}\r\n", words.size());
  for (std::string_view word : words) fmt::format_to(std::back_inserter(into), "${}\r\n{}\r\n", word.size(), word);
}

// Returns a connected socket, or -1 with errno set.
static int connect_to(const std::string& address, uint16_t port, size_t untried_addresses, runtime::Deadline deadline) {
  addrinfo hints{}, *found = nullptr;
  // The address must be numeric already, so this call looks up no names.
  hints.ai_flags = AI_NUMERICHOST | AI_NUMERICSERV;
  hints.ai_socktype = SOCK_STREAM;
  if (getaddrinfo(address.c_str(), std::to_string(port).c_str(), &hints, &found) != 0) return errno = EINVAL, -1;
  int socket = ::socket(found->ai_family, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
  // Keeps the error in a variable, because the calls that clean up may change errno.
  int failure = socket < 0 || ::connect(socket, found->ai_addr, found->ai_addrlen) < 0 ? errno : 0;
  freeaddrinfo(found);
  // A non-blocking connect usually ends like this. Once the wait is over, SO_ERROR tells whether
  // it worked, with 0 for success.
  if (failure == EINPROGRESS) {
    socklen_t size = sizeof failure;
    if (!wait_for_connection(socket, untried_addresses, deadline)) failure = ETIMEDOUT;
    else getsockopt(socket, SOL_SOCKET, SO_ERROR, &failure, &size);
  }
  if (failure == 0) return socket;
  if (socket >= 0) close(socket);
  errno = failure;
  return -1;
}

Result<std::unique_ptr<Session>, RedisError> Session::connect(const ServiceUrl& url, runtime::Deadline deadline) {
  // Reported if the host has no addresses; otherwise the last failure replaces it.
  std::string problem = "unknown host " + url.host;
  auto addresses = addresses_of(url.host);
  size_t untried_addresses = addresses.size();
  for (const std::string& address : addresses) {
    // The count includes the address being tried: three addresses pass 3, 2 and 1.
    int socket = connect_to(address, url.port, untried_addresses--, deadline);
    if (socket < 0) {
      problem = std::strerror(errno);
      continue;
    }
    // The session owns the socket from here on and closes it if signing in fails.
    std::unique_ptr<Session> session(new Session(socket));
    int on = 1;
    // Sends small commands immediately instead of holding them back to fill a packet.
    setsockopt(socket, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
    // A failure to sign in is final; the remaining addresses aren't tried.
    TRY(session->sign_in(url, deadline));
    return session;
  }
  return lost(problem);
}

Session::~Session() {
  close(socket_);
  redisReaderFree(reader_);
}

Result<void, RedisError> Session::sign_in(const ServiceUrl& url, runtime::Deadline deadline) {
  std::string commands;
  size_t count = 0;
  auto add = [&](std::initializer_list<std::string_view> words) {
    encode(commands, words);
    ++count;
  };
  // A password without a user is sent alone, which signs in as the default user.
  if (!url.user.empty()) add({"AUTH", url.user, url.password});
  else if (!url.password.empty()) add({"AUTH", url.password});
  if (!url.path.empty()) add({"SELECT", url.path});
  if (count == 0) return {};
  auto replies = exchange(commands, count, deadline);
  if (replies) return {};
  // A connection that couldn't sign in is of no use, so the refusal is reported as a connection
  // error.
  if (replies.error().kind == RedisError::Kind::Refused) return lost(replies.error().message);
  return fail(std::move(replies).error());
}

bool Session::is_alive(runtime::Clock::duration idle_time) {
  // An idle connection has nothing to read, unless the server has closed it.
  char byte;
  // Peeking returns 0 if the server closed the connection and 1 if there are unexpected bytes.
  // Only EAGAIN means open and quiet.
  if (recv(socket_, &byte, 1, MSG_PEEK) >= 0 || errno != EAGAIN) return false;
  if (idle_time < trusted_idle_time) return true;
  // After a longer rest, only a reply shows that the server is still there, since a connection can
  // die without notice.
  return exchange("*1\r\n$4\r\nPING\r\n", 1, runtime::after(1s)).has_value();
}

size_t Session::send_without_waiting(std::string_view bytes) {
  ssize_t sent = ::send(socket_, bytes.data(), bytes.size(), MSG_NOSIGNAL);
  if (sent >= 0) return sent;
  // Any other error counts as if all bytes were sent. This ends the loop in send, and reading the
  // replies then shows what happened, perhaps with a message that the server wrote before closing.
  return errno == EAGAIN || errno == EINTR ? 0 : bytes.size();
}

Result<void, RedisError> Session::send(std::string_view bytes, runtime::Deadline deadline) {
  for (;;) {
    bytes.remove_prefix(send_without_waiting(bytes));
    if (bytes.empty()) return {};
    if (!runtime::wait_for(socket_, runtime::Event::Writable, deadline)) return lost("timed out");
  }
}

// Success doesn't promise new bytes: after EAGAIN or EINTR the caller simply tries again, under
// the same deadline.
Result<void, RedisError> Session::read_more(runtime::Deadline deadline) {
  char bytes[16 * 1024];
  if (!runtime::wait_for(socket_, runtime::Event::Readable, deadline)) return lost("timed out");
  ssize_t got = recv(socket_, bytes, sizeof bytes, 0);
  if (got == 0) return lost("closed by the server");
  if (got > 0) redisReaderFeed(reader_, bytes, got);
  else if (errno != EAGAIN && errno != EINTR) return lost(std::strerror(errno));
  return {};
}

// Returns false if the bytes so far don't make up a whole reply. Malformed input is a lost
// connection, because the start of the next reply can't be found.
Result<bool, RedisError> Session::take_answer(Answers& answers) {
  void* reply = nullptr;
  if (redisReaderGetReply(reader_, &reply) != REDIS_OK) return lost(reader_->errstr);
  if (!reply) return false;
  answers.add(*static_cast<redisReply*>(reply));
  freeReplyObject(reply);
  return true;
}

// A type not listed here, such as nil, stays Nothing. An error inside a list becomes plain text
// and doesn't make the command fail.
static Reply reply_from(const redisReply& from) {
  Reply reply;
  switch (from.type) {
    case REDIS_REPLY_STRING:
    case REDIS_REPLY_STATUS:
    case REDIS_REPLY_ERROR:
      reply.kind = Reply::Kind::Text;
      reply.string.assign(from.str, from.len);
      break;
    case REDIS_REPLY_INTEGER:
      reply.kind = Reply::Kind::Integer;
      reply.integer = from.integer;
      break;
    case REDIS_REPLY_ARRAY:
      reply.kind = Reply::Kind::List;
      for (size_t i = 0; i < from.elements; ++i) reply.list.push_back(reply_from(*from.element[i]));
      break;
  }
  return reply;
}

// Returns the error for an error reply. Some of them mean that the connection is unusable. A server that rejects a
// client, because of a missing password or too many clients, only says so in its reply to a command. And after a
// failover, the old server may still be running as a replica, and we would stay connected to it forever.
static RedisError refusal_from(std::string message) {
  for (auto reason : {"NOAUTH", "ERR max number of clients", "READONLY"})
    if (message.starts_with(reason)) return lost(std::move(message)).error();
  return {RedisError::Kind::Refused, std::move(message)};
}

void Answers::add(const redisReply& reply) {
  // Keeps only the first error, but later replies are still counted, so that none is left unread.
  if (reply.type == REDIS_REPLY_ERROR && !refused) refused = refusal_from(std::string(reply.str, reply.len));
  replies.push_back(reply_from(reply));
  --missing;
}

Result<std::vector<Reply>, RedisError> Answers::result() && {
  if (refused) return fail(*std::move(refused));
  return std::move(replies);
}

Result<std::vector<Reply>, RedisError> Session::exchange(std::string_view commands, size_t count,
                                                         runtime::Deadline deadline) {
  // If sending or reading fails, this stays set. Replies that arrive late would otherwise be taken
  // for those of the next command.
  broken_ = true;  // until all replies have been read
  TRY(send(commands, deadline));
  Answers answers{count};
  // Asks the reader first, because one read may have brought several replies, and waiting for more
  // would then time out.
  while (answers.missing)
    if (!TRY(take_answer(answers))) TRY(read_more(deadline));
  // An ordinary refusal leaves the connection usable, but one such as NOAUTH or READONLY doesn't.
  broken_ = answers.refused && answers.refused->kind == RedisError::Kind::Connection;
  return std::move(answers).result();
}

}  // namespace redis
