/*
 * Tests the URLs of objects and the rules for repeating uploads. Repeats after an HTTP status are
 * tested against `StandIn`, which answers with a given series of statuses. Lost connections need
 * `RestartingStore`, a bare socket that can refuse, drop or delay. The cases run in parallel
 * threads, each with its own store, because the pauses between attempts are real.
 */
#include "lib/s3/s3.h"

#include <gtest/gtest.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include "lib/files/temporary_file.h"
#include "tests/testing/stand_in.h"

using namespace std::chrono_literals;
using std::chrono::milliseconds;

namespace {

// A store that first refuses connections, then closes some of them without a response, and finally accepts uploads.
class RestartingStore {
 public:
  RestartingStore(milliseconds until_start, int lost_connections, milliseconds until_loss) {
    // The port is left at 0, so the system picks a free one, and `getsockname` reads it back.
    // Until `listen` is called, connections to it are refused.
    sockaddr_in address{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
    socklen_t size = sizeof address;
    EXPECT_EQ(bind(listener_, reinterpret_cast<sockaddr*>(&address), size), 0);
    getsockname(listener_, reinterpret_cast<sockaddr*>(&address), &size);
    host = fmt::format("127.0.0.1:{}", ntohs(address.sin_port));
    // Without this, an upload could arrive before the thread has run and be refused, which would
    // change the expected counts. Listening a second time in the thread does no harm.
    if (until_start == 0ms) listen(listener_, 5);  // before the first upload
    thread_ = std::jthread([=, this] {
      std::this_thread::sleep_for(until_start);
      listen(listener_, 5);
      // Ends when `accept` fails after the shutdown. Each client is closed after its turn, whether
      // it got a response or not.
      for (int client; (client = accept(listener_, nullptr, nullptr)) >= 0; close(client)) {
        // With one lost connection, the first client is dropped after `until_loss` and the second
        // is served.
        if (++connections > lost_connections) accept_upload(client);
        else std::this_thread::sleep_for(until_loss);
      }
    });
  }
  ~RestartingStore() {
    shutdown(listener_, SHUT_RDWR);  // ends accept()
    // The thread must end before the socket is closed, or it could call `accept` on a number that
    // is no longer its own.
    thread_.join();
    close(listener_);
  }

  std::string host;
  // Counts accepted connections only, not refused ones. Atomic, as the thread writes it while the
  // test reads it.
  std::atomic<int> connections = 0;

 private:
  // Recognises the end of a request by the blank line and the body "bytes", so uploads to this
  // store must have exactly that body.
  static void accept_upload(int client) {
    constexpr std::string_view response = "HTTP/1.1 200 OK\r\nContent-Length: 0\r\n\r\n";
    std::string request;
    char piece[4096];
    for (ssize_t size; !request.ends_with("\r\n\r\nbytes") && (size = recv(client, piece, sizeof piece, 0)) > 0;)
      request.append(piece, size);
    // With MSG_NOSIGNAL a client that has already gone causes an error here, and not a signal that
    // would end the test program.
    send(client, response.data(), response.size(), MSG_NOSIGNAL);
  }

  int listener_ = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
  std::jthread thread_;
};

}  // namespace

TEST(S3, BuildsAddresses) {
  s3::Bucket bucket{.name = "media", .endpoint = "http://127.0.0.1:9000/"};
  // The first "media" is the bucket and the second belongs to the object's name, of which only the
  // leading slash is dropped.
  EXPECT_EQ(s3::object_url(bucket, "/media/a b/ü+=.png"), "http://127.0.0.1:9000/media/media/a%20b/%C3%BC%2B%3D.png");
  EXPECT_EQ(s3::object_url(bucket, "public//a/"), "http://127.0.0.1:9000/media/public//a/");
  EXPECT_FALSE(s3::configure(bucket).value().name_in_host);
  EXPECT_FALSE(s3::configure({.endpoint = "storage.example.com"}));
  auto google = s3::configure({.name = "media", .endpoint = "https://storage.googleapis.com"});
  EXPECT_EQ(s3::object_url(*google, "a"), "https://media.storage.googleapis.com/a");
  EXPECT_EQ(s3::amazon_endpoint("eu-west-1"), "https://s3.eu-west-1.amazonaws.com");
  EXPECT_FALSE(s3::amazon_endpoint("evil.example/"));
}

TEST(S3, RepeatsUploadsOnlyWhileTheStoreIsBusy) {
  auto file = TemporaryFile::create("bytes").value();
  const struct {
    std::vector<int> statuses;  // the last one is repeated
    s3::Contents contents;
    size_t attempts;
  } cases[] = {
      {{500, 503, 200}, std::string("bytes"), 3},
      {{503}, file.path(), 5},
      {{403}, std::string("bytes"), 1},
  };
  std::vector<std::jthread> uploads;  // at the same time, because the pauses of the second one take 3 s
  for (const auto& c : cases)
    uploads.emplace_back([&c] {
      StandIn store;
      for (int status : c.statuses) store.answer("PUT", "/media/a", {.status = status});
      auto response = s3::put_object({.name = "media", .endpoint = store.url()}, "a", c.contents, "text/plain");
      EXPECT_TRUE(response && response->status == c.statuses.back());
      auto requests = store.requests();
      // Must stop here if the count is wrong, since `front` and `back` below need at least one
      // request.
      ASSERT_EQ(requests.size(), c.attempts);
      for (const auto& request : requests) {
        EXPECT_EQ(request.body, "bytes");
        EXPECT_EQ(request.headers.get("Connection"), "close");
      }
      // A signature is valid for a few minutes only, and a large upload may take longer.
      bool signed_anew = requests.front().headers.get("x-amz-date") != requests.back().headers.get("x-amz-date");
      // The date has whole seconds. Three attempts are only 200 + 400 ms apart and may share one,
      // but five span 3 s and can't.
      EXPECT_TRUE(signed_anew || c.attempts < 5);
    });
}

TEST(S3, RepeatsUploadsAfterALostConnectionUnlessTheUserHasWaitedForLong) {
  using Kind = http::ClientError::Kind;
  // In the first case the attempts at about 0 and 200 ms are refused; the one at 600 ms is
  // accepted and dropped, and the next succeeds, which makes 2 connections. In the second, the
  // closed TLS handshakes use up all five attempts. In the third, the loss comes after 10 s, too
  // late for a repeat, and in the fourth the timeout of 500 ms strikes first.
  const struct {
    std::string scheme;
    milliseconds until_start;
    int lost_connections;
    milliseconds until_loss, timeout;
    int connections;
    std::optional<Kind> error;
  } cases[] = {
      {"http", 300ms, 1, 0ms, 1min, 2, {}},
      {"https", 0ms, 99, 0ms, 1min, 5, Kind::Tls},
      {"http", 0ms, 99, 10s, 1min, 1, Kind::ConnectionLost},
      {"http", 0ms, 99, 1s, 500ms, 1, Kind::TimedOut},
  };
  // Declared after `cases`, so the threads that refer to them are joined before they go.
  std::vector<std::jthread> uploads;
  for (const auto& c : cases)
    uploads.emplace_back([&c] {
      RestartingStore store(c.until_start, c.lost_connections, c.until_loss);
      s3::Bucket bucket{.name = "media", .endpoint = c.scheme + "://" + store.host, .request_timeout = c.timeout};
      auto response = s3::put_object(bucket, "a", std::string("bytes"), "text/plain");
      EXPECT_EQ(response ? std::nullopt : std::optional(response.error().kind), c.error);
      EXPECT_EQ(store.connections, c.connections);
    });
}
