/*
 * Exercises http::fetch over real loopback connections, and http::is_public_address directly. A
 * Server runs an event loop in its own thread and passes each raw request to a function of the
 * test, which returns the raw bytes to send, so a test can also produce cut off or endless
 * responses. What that function records is read after fetch() has returned, and the variables it
 * captures are declared before the Server, so they outlive it. Counts of connections and requests
 * reveal reuse and repetition, which a response alone doesn't show.
 */
#include "lib/http_client/http_client.h"

#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <unistd.h>
#include <zlib.h>

#include <fstream>
#include <thread>

#include "lib/http_client/addresses.h"
#include "lib/runtime/runtime.h"
#include "tests/testing/support.h"

using namespace std::chrono_literals;
using Kind = http::ClientError::Kind;

namespace {

// A server that passes each raw request to the given function and sends the raw response that it returns. If the
// headers of the response are incomplete or contain "Connection: close", the server then closes the connection.
class Server {
 public:
  using Answer = std::function<std::string(const std::string& request)>;

  explicit Server(Answer answer)
      : answer_(std::move(answer)), listener_(socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK, 0)) {
    // The port stays 0, so the system picks a free one; getsockname() below reads it back for
    // url().
    sockaddr_in address{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
    socklen_t size = sizeof address;
    EXPECT_EQ(bind(listener_, reinterpret_cast<sockaddr*>(&address), size), 0);
    // The long backlog lets a test open hundreds of connections at once without any being turned
    // away.
    EXPECT_EQ(listen(listener_, 4096), 0);
    getsockname(listener_, reinterpret_cast<sockaddr*>(&address), &size);
    port_ = ntohs(address.sin_port);
    loop_.spawn([this] { accept_connections(); });
    thread_ = std::thread([this] { loop_.run(); });
  }
  ~Server() {
    // This comes first because the accepting and serving tasks end only when they see the flag,
    // which they check at least every 10 ms while waiting. The listener is closed last, when no
    // task can use it.
    is_closing_ = true;
    loop_.stop();
    thread_.join();
    while (serving_ > 0) std::this_thread::sleep_for(1ms);  // with sanitizers, tasks are threads
    close(listener_);
  }
  std::string url(std::string_view path) const { return fmt::format("http://127.0.0.1:{}{}", port_, path); }
  int connections() const { return connections_; }

 private:
  void accept_connections() {
    while (!is_closing_) {
      runtime::wait_for(listener_, runtime::Event::Readable, runtime::after(10ms));
      // The listener is non-blocking, so this accepts all waiting connections and then returns to
      // the wait above.
      for (int client; (client = accept4(listener_, nullptr, nullptr, SOCK_NONBLOCK)) >= 0; ++connections_) {
        // Counted before the task starts, so the destructor can't see zero while a connection is
        // still to be served.
        ++serving_;
        runtime::spawn([this, client] {
          serve(client);
          --serving_;
        });
      }
    }
  }

  // Serves one connection until either side closes it. The bytes collected so far are treated as a
  // single request, so a client must wait for the answer before it sends the next one.
  void serve(int client) {
    std::string request;
    char buffer[65536];
    while (!is_closing_) {
      // The short wait is there so that is_closing_ is noticed even if the client keeps an idle
      // connection open.
      if (!runtime::wait_for(client, runtime::Event::Readable, runtime::after(10ms))) continue;
      ssize_t got = read(client, buffer, sizeof buffer);
      if (got == 0 || (got < 0 && errno != EAGAIN)) break;
      if (got > 0) request.append(buffer, got);
      if (!is_complete(request)) continue;
      // The exchange empties the buffer for the next request on the same connection.
      std::string answer = answer_(std::exchange(request, {}));
      send_all(client, answer);
      // An empty answer has no blank line either, so a test returns "" to drop the connection
      // without a response.
      if (!answer.contains("\r\n\r\n") || answer.contains("\r\nConnection: close\r\n")) break;
    }
    close(client);
  }

  // A request without Content-Length ends at the blank line: the search then gives npos, which is
  // greater than any end. With "Content-Length: 4", four bytes must follow the blank line. The 16
  // is the length of the searched text, and stoul() stops at the line break.
  static bool is_complete(const std::string& request) {
    if (request.starts_with('\x16')) return true;  // the first message of TLS
    auto end = request.find("\r\n\r\n");
    auto length = request.find("Content-Length: ");
    if (end == request.npos) return false;
    return length > end || request.size() - end - 4 >= std::stoul(request.substr(length + 16));
  }

  // Gives up silently if the client has closed the connection or reads nothing for a second, which
  // is normal in tests where the client stops early. MSG_NOSIGNAL keeps a closed connection from
  // ending the process with SIGPIPE.
  static void send_all(int client, std::string_view answer) {
    while (!answer.empty()) {
      ssize_t sent = send(client, answer.data(), answer.size(), MSG_NOSIGNAL);
      if (sent > 0) answer.remove_prefix(sent);
      else if (errno != EAGAIN || !runtime::wait_for(client, runtime::Event::Writable, runtime::after(1s))) return;
    }
  }

  Answer answer_;
  int listener_;
  uint16_t port_ = 0;
  std::atomic<int> connections_ = 0, serving_ = 0;
  std::atomic<bool> is_closing_ = false;
  runtime::Loop loop_;
  std::thread thread_;
};

// Each of the given headers must end with a line break. Content-Length always states the whole
// body, so cutting the end off the result makes a response that the client must regard as
// unfinished.
std::string answer(std::string_view body, std::string_view headers = "", std::string_view status = "200 OK") {
  return fmt::format("HTTP/1.1 {}\r\nContent-Length: {}\r\n{}\r\n{}", status, body.size(), headers, body);
}

std::string gzipped(const std::string& text) {
  z_stream stream{};
  // Adding 16 to the largest window size, 15, makes zlib write a gzip header and trailer instead
  // of its own format.
  deflateInit2(&stream, 9, Z_DEFLATED, 15 + 16, 8, Z_DEFAULT_STRATEGY);
  // compressBound() assumes the shorter zlib wrapper, hence the extra 32 bytes. With enough room,
  // the single deflate() call below finishes the stream.
  std::string out(compressBound(text.size()) + 32, 0);
  stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(text.data()));
  stream.avail_in = text.size();
  stream.next_out = reinterpret_cast<Bytef*>(out.data());
  stream.avail_out = out.size();
  deflate(&stream, Z_FINISH);
  out.resize(stream.total_out);
  deflateEnd(&stream);
  return out;
}

// Returns an empty string if the file doesn't exist, which the test of encodings relies on.
std::string content_of(const std::filesystem::path& path) {
  std::ifstream file(path, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

struct TemporaryFile {
  // The process id keeps test processes that run side by side apart. The file itself is not
  // created here, so a test can check whether fetch() creates it.
  std::filesystem::path path = testing::TempDir() + "http_client_" + std::to_string(getpid());
  ~TemporaryFile() { std::filesystem::remove(path); }
};

// Runs the body as a task and returns when it is done. Since stop() comes before run(), the loop
// doesn't wait for further work.
void in_loop(const std::function<void()>& body) {
  runtime::Loop loop;
  loop.spawn(body);
  loop.stop();
  loop.run();
}

}  // namespace

TEST(HttpClient, SendsHeadersInOrderAndBodiesOfEveryKind) {
  TemporaryFile file;
  // The temporary stream is closed at the end of this statement, so the content is on disk before
  // fetch() reads it.
  std::ofstream(file.path) << "from a file";
  std::string seen;
  Server server([&](const std::string& request) {
    return seen = request, answer("ok", "X-One:  1 \r\nx-two:\r\n", "201 Created");
  });

  auto response = http::fetch({.method = "PUT",
                               .url = server.url("/a b?q=é"),
                               .headers = {{"X-B", "2"}, {"User-Agent", "me"}, {"X-A", ""}},
                               .body = "text"});
  ASSERT_TRUE(response) << response.error().message;
  EXPECT_EQ(response->status, 201);
  EXPECT_EQ(response->body, "ok");
  std::vector<std::string> headers;
  for (auto& header : response->headers) headers.push_back(header.name + "=" + header.value);
  // Spaces around a value are removed, an empty value is kept, and names keep their case and
  // order.
  EXPECT_EQ(headers, (std::vector<std::string>{"Content-Length=2", "X-One=1", "x-two="}));
  // The space becomes %20, and é becomes two escapes because it is two bytes in UTF-8. The
  // question mark stays, since it separates the query.
  EXPECT_TRUE(seen.starts_with("PUT /a%20b?q=%c3%a9 HTTP/1.1\r\n")) << seen;
  // A header with an empty value must still be sent, and Content-Length follows the caller's own
  // headers.
  EXPECT_NE(seen.find("X-B: 2\r\nUser-Agent: me\r\nX-A:\r\nContent-Length: 4\r\n\r\ntext"), seen.npos) << seen;

  ASSERT_TRUE(http::fetch({.method = "POST", .url = server.url("/"), .body_file = file.path}));
  EXPECT_TRUE(seen.starts_with("POST ") && seen.ends_with("\r\nContent-Length: 11\r\n\r\nfrom a file")) << seen;
  EXPECT_NE(seen.find("\r\nUser-Agent: lumora-web/1.0\r\n"), seen.npos) << seen;
  // The lower-case name must also suppress the default User-Agent, because header names are
  // case-insensitive.
  ASSERT_TRUE(http::fetch({.url = server.url("/"), .headers = {{"user-agent", "me"}}}));
  EXPECT_EQ(seen.find("lumora-web"), seen.npos) << seen;

  ASSERT_TRUE(
      http::fetch({.method = "POST",
                   .url = server.url("/"),
                   .form = {{.name = "kind", .bytes = "x"},
                            {.name = "file", .file_name = "a.png", .content_type = "image/png", .file = file.path}}}));
  EXPECT_NE(seen.find("Content-Type: multipart/form-data; boundary="), seen.npos) << seen;
  EXPECT_NE(seen.find("form-data; name=\"kind\"\r\n\r\nx\r\n"), seen.npos) << seen;
  EXPECT_NE(seen.find("name=\"file\"; filename=\"a.png\"\r\nContent-Type: image/png\r\n\r\nfrom a file\r\n"), seen.npos)
      << seen;

  // Without this check, the line break would let a header value add a second header, here Y.
  EXPECT_EQ(http::fetch({.url = server.url("/"), .headers = {{"X", "1\r\nY: 2"}}}).error().kind, Kind::BadUrl);
  EXPECT_EQ(http::fetch({.url = "file:///etc/passwd"}).error().kind, Kind::BadUrl);
  EXPECT_EQ(http::fetch({.url = "/relative"}).error().kind, Kind::BadUrl);
  EXPECT_EQ(http::fetch({.method = "POST", .url = server.url("/"), .body_file = "/none"}).error().kind, Kind::File);
  // The valid requests shared one connection, and the rejected ones didn't open another.
  EXPECT_EQ(server.connections(), 1);
}

// A server may close an idle connection just when the next request arrives.
TEST(HttpClient, SendsABodyAgainIfTheIdleConnectionIsClosed) {
  TemporaryFile file;
  std::ofstream(file.path) << "content";
  std::atomic<bool> closes_connection = false;
  std::string seen;
  Server server([&](const std::string& request) {
    seen = request;
    // The exchange drops exactly one request. The repeated one finds the flag cleared and gets a
    // normal answer.
    return closes_connection.exchange(false) ? "" : answer("ok");
  });
  for (http::ClientRequest request : {http::ClientRequest{.body = "content"},
                                      {.body_file = file.path},
                                      {.form = {{.name = "text", .bytes = "content"}}},
                                      {.form = {{.name = "file", .file = file.path}}}}) {
    request.method = "PUT";
    request.url = server.url("/");
    // Leaves an idle connection behind for the next request to pick up; the server closes that one
    // on receiving it.
    ASSERT_TRUE(http::fetch({.url = request.url}));
    closes_connection = true;
    auto response = http::fetch(request);
    ASSERT_TRUE(response) << response.error().message;
    // Shows that the connection really was dropped, so the success above came from a second
    // attempt.
    EXPECT_FALSE(closes_connection);
    // By now seen holds the repeated request. The search starts after its headers, so only the
    // body can match, which shows that it was sent from its beginning again.
    EXPECT_NE(seen.find("content", seen.find("\r\n\r\n")), seen.npos) << seen;
  }
}

TEST(HttpClient, FollowsRedirectsUpToALimit) {
  Server server([](const std::string& request) {
    if (request.starts_with("GET /end")) return answer("here");
    return answer("moved", "Location: " + std::string(request.starts_with("GET /loop") ? "/loop" : "/end") + "\r\n",
                  "302 Found");
  });
  auto response = http::fetch({.url = server.url("/start")});
  ASSERT_TRUE(response) << response.error().message;
  EXPECT_EQ(response->body, "here");
  EXPECT_EQ(response->url, server.url("/end"));
  EXPECT_EQ(response->headers.get("Location"), std::nullopt) << "a header of the redirect";
  EXPECT_EQ(http::fetch({.url = server.url("/loop")}).error().kind, Kind::TooManyRedirects);
  // With no redirects allowed, the redirect itself is the response, whereas running out of a
  // positive limit is an error.
  EXPECT_EQ(http::fetch({.url = server.url("/start"), .redirects = 0})->status, 302);
}

TEST(HttpClient, LimitsTheUnpackedSizeAndKeepsOnlyCompleteFiles) {
  const std::string large(1'000'000, 'x');
  Server server([&](const std::string& request) {
    if (request.starts_with("GET /missing")) return answer("no such thing", "", "404 Not Found");
    if (request.starts_with("GET /empty")) return answer("");
    // The connection stays open after half of the promised body, so only the idle timeout can end
    // this request.
    if (request.starts_with("GET /cut")) return answer(large).substr(0, 500'000);
    // The number in the path says how many bytes of the response to send, headers included, before
    // closing: "GET /closed/" has 12 characters, and stoul() stops at the space after the number.
    if (request.starts_with("GET /closed/"))
      return answer(large, "Connection: close\r\n").substr(0, std::stoul(request.substr(12)));
    return answer(gzipped(large), "Content-Encoding: gzip\r\n");
  });
  TemporaryFile file;
  auto into_file = [&](std::string_view path, uint64_t largest = 1'000'000) {
    // Removes the file of the previous call, which would otherwise make the checks for existence
    // meaningless.
    std::filesystem::remove(file.path);
    return http::fetch(
        {.url = server.url(path), .idle_timeout = 200ms, .largest_body = largest, .into_file = file.path});
  };
  EXPECT_EQ(http::fetch({.url = server.url("/")})->body, large);
  EXPECT_EQ(into_file("/")->body, "");
  EXPECT_EQ(content_of(file.path), large);
  // An empty body must still leave a file, so that a caller can tell success from failure by it.
  EXPECT_TRUE(into_file("/empty"));
  EXPECT_TRUE(std::filesystem::exists(file.path));
  EXPECT_EQ(into_file("/missing")->body, "no such thing");
  EXPECT_FALSE(std::filesystem::exists(file.path));
  // The packed body is far smaller than the limit, so this fails only if the unpacked size is what
  // counts. One byte more, as in the call above, is accepted.
  EXPECT_EQ(into_file("/", 999'999).error().kind, Kind::TooLarge);
  EXPECT_FALSE(std::filesystem::exists(file.path));
  EXPECT_EQ(into_file("/cut").error().kind, Kind::TimedOut);
  EXPECT_FALSE(std::filesystem::exists(file.path));
  // With 0 nothing arrives, 17 is exactly the status line with its line break, and 40 ends right
  // after the digits of Content-Length.
  for (size_t size : {0, 17, 25, 40, 500'000}) {  // within the headers, and within the body
    EXPECT_EQ(into_file(fmt::format("/closed/{}", size)).error().kind, Kind::ConnectionLost) << size;
    EXPECT_FALSE(std::filesystem::exists(file.path));
  }
}

// The long responses never end, so a client that continued reading would time out.
TEST(HttpClient, StopsReadingALongErrorOrRedirect) {
  const std::string large(3'000'000, 'x');
  Server server([&](const std::string& request) {
    if (request.starts_with("GET /secret")) return answer(R"({"key":"0123456789"})", "", "422 No");
    auto whole = request.starts_with("GET /moved")    ? answer(large, "Location: /secret\r\n", "302 Found")
                 : request.starts_with("GET /packed") ? answer(gzipped(large), "Content-Encoding: gzip\r\n", "500 No")
                                                      : answer(large, "", "500 No");
    // Withholding the last byte while the connection stays open keeps the response from ever being
    // complete.
    return whole.substr(0, whole.size() - 1);
  });
  for (auto path : {"/plain", "/packed"}) {
    auto response = http::fetch({.url = server.url(path)});
    ASSERT_TRUE(response) << response.error().message;
    EXPECT_EQ(response->status, 500);
    // For /packed, this is the unpacked size; the packed body is much smaller than the limit.
    EXPECT_EQ(response->body.size(), 64u << 10);
  }
  EXPECT_EQ(http::fetch({.url = server.url("/moved")}).error().kind, Kind::TooLarge);
  // The first 15 bytes are {"key":"0123456, but the expected body stops before the digits, so the
  // beginning of a value that was cut in two is dropped as well.
  EXPECT_EQ(http::fetch({.url = server.url("/secret"), .largest_error_body = 15}).value().body, R"({"key":")");
}

// These responses never end, so a client that continued reading would time out.
TEST(HttpClient, StopsReadingEndlessHeaders) {
  auto endless = [](std::string_view line) {
    std::string text;
    while (text.size() < 1'000'000) text += line;
    return text;
  };
  // After the last chunk, of size 0, trailing headers may follow until a blank line. The first two
  // cases never send that line.
  const std::string chunk = "HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\n1\r\nx\r\n0\r\n";
  const std::string cases[] = {
      chunk + endless("A: b\r\n"),
      chunk + endless("Set-Cookie: " + std::string(3000, 'x') + "\r\n"),
      "HTTP/1.1 200 OK\r\n" + endless("A: " + std::string(100, 'x') + "\r\n"),
      endless("HTTP/1.1 100 Continue\r\n\r\n"),
      endless("HTTP/1.1 103 Early Hints\r\nA: b\r\n\r\n"),
  };
  Server server([&](const std::string& request) {
    // Redirects to itself with 50,000 bytes of headers each time. The ten allowed redirects would
    // add up to about half a megabyte, and TooLarge must come before TooManyRedirects.
    if (request.starts_with("GET /moved"))
      return answer("", "Location: /moved\r\nA: " + std::string(50'000, 'x') + "\r\n", "302 Found");
    // The digit after "GET /" is at index 5 and selects the case.
    return cases[request[5] - '0'];
  });
  for (size_t i = 0; i < std::size(cases); ++i) {
    auto response = http::fetch({.url = server.url(fmt::format("/{}", i)), .idle_timeout = 1s});
    EXPECT_TRUE(!response && response.error().kind == Kind::TooLarge) << i;
  }
  EXPECT_EQ(http::fetch({.url = server.url("/moved")}).error().kind, Kind::TooLarge);
}

TEST(HttpClient, LimitsHowLargeAnUntrustedResponseMayBecome) {
  // The server has a loopback address, which public_addresses_only would otherwise refuse before
  // any size is checked.
  SetEnvironment own_network("ALLOW_PRIVATE_DOWNLOADS", "true");
  const std::string blank(8'000'000, 'x'), twice = gzipped(gzipped("text"));
  std::string numbers;
  // Each number is padded to 100 characters, so 80,000 of them make 8,000,000 bytes. They compress
  // well, but far less than the same amount of a single repeated letter, so this response must
  // pass while the other fails.
  for (int i = 0; numbers.size() < blank.size(); ++i) numbers += fmt::format("{:100}", i);
  // Packing twice is rejected even though the text has only 4 bytes, whether the encodings are in
  // one header or in two. Chunked transfer doesn't count as packing, as the last case shows.
  const struct {
    std::string answer;
    size_t size;  // 0 if the response is rejected
  } cases[] = {
      {answer(blank), blank.size()},
      {answer(gzipped(numbers), "Content-Encoding: gzip\r\n"), numbers.size()},
      {answer(gzipped(blank), "Content-Encoding: gzip\r\n"), 0},
      {answer(twice, "Content-Encoding: gzip, gzip\r\n"), 0},
      {answer(twice, "content-encoding: gzip\r\nContent-Encoding: gzip\r\n"), 0},
      {fmt::format(
           "HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\nContent-Encoding: gzip\r\n\r\n{:x}\r\n{}\r\n0\r\n\r\n",
           gzipped("text").size(), gzipped("text")),
       4},
  };
  Server server([&](const std::string& request) {
    if (request.starts_with("GET /transfer"))
      return answer(twice, "Transfer-Encoding: gzip\r\nContent-Encoding: gzip\r\n");
    return cases[request[5] - '0'].answer;
  });
  // Version 8 of curl rejects this itself, with another error.
  EXPECT_FALSE(http::fetch({.url = server.url("/transfer"), .public_addresses_only = true}));
  for (size_t i = 0; i < std::size(cases); ++i) {
    auto response = http::fetch({.url = server.url(fmt::format("/{}", i)), .public_addresses_only = true});
    if (cases[i].size) EXPECT_EQ(response.value().body.size(), cases[i].size) << i;
    else EXPECT_TRUE(!response && response.error().kind == Kind::TooLarge) << i;
  }
}

// With HTTP/2, all requests to a host would keep using the same connection, even after it has gone dead.
TEST(HttpClient, OffersOnlyHttp11) {
  std::string hello;
  Server server([&](const std::string& message) { return hello = message, ""; });
  // Replaces the "http" of the URL. The server can't answer TLS, so the request fails, but the
  // first message has been recorded by then.
  EXPECT_FALSE(http::fetch({.url = "https" + server.url("/").substr(4)}));
  // The client's list of protocols is preceded by its length in two bytes, and each name by its
  // length in one. A list of 9 bytes has room for "http/1.1" alone, 1 + 8; any other entry would
  // make it longer.
  const std::string length_of_list = {0, 9}, length_of_name = {8};
  EXPECT_NE(hello.find(length_of_list + length_of_name + "http/1.1"), hello.npos);
}

// An idle connection may have been cut without a sign, and a request on it would then fail.
TEST(HttpClient, ReusesOnlyConnectionsThatWereJustUsed) {
  Server server([](const std::string&) { return answer(""); });
  for (int connections : {1, 2}) {
    // The pause must exceed the time for which an idle connection is reused. The next three
    // requests then share one new connection.
    if (connections == 2) std::this_thread::sleep_for(6s);
    for (int i = 0; i < 3; ++i) EXPECT_TRUE(http::fetch({.url = server.url("/")}));
    EXPECT_EQ(server.connections(), connections);
  }
}

// Some servers then close the connection without announcing it, and the next request on it would fail.
TEST(HttpClient, NeverReusesAConnectionAfterAskingToCloseIt) {
  // The answer doesn't announce a close and the server keeps the connection open, so the client
  // has to remember what it asked for.
  Server server([](const std::string&) { return answer(""); });
  for (int connections : {1, 2}) {
    EXPECT_TRUE(http::fetch({.url = server.url("/"), .headers = {{"Connection", "close"}}}));
    EXPECT_EQ(server.connections(), connections);
  }
}

TEST(HttpClient, IgnoresOnlyEncodingsThatDoNotExist) {
  SetEnvironment own_network("ALLOW_PRIVATE_DOWNLOADS", "true");
  const struct {
    std::string_view headers;
    // How often the final URL is requested: 2 means that the first response named an encoding that
    // doesn't exist and the request was repeated. The body is never packed, so a case that names
    // gzip must fail rather than deliver the raw bytes.
    int requests;
    bool succeeds = true;
  } cases[] = {
      {"Content-Encoding: identity\r\n", 1},
      {"Content-Encoding: aws-chunked\r\n", 2},
      {"Content-Encoding: UTF-8,aws-chunked\r\n", 2},
      {"Content-Encoding: none\r\ncontent-encoding: binary\r\n", 2},
      {"Content-Encoding: gzip\r\n", 1, false},
      {"Content-Encoding: GZIP,aws-chunked\r\n", 1, false},
      {"Content-Encoding: UTF-8\r\nContent-Encoding: x-gzip\r\n", 1, false},
  };
  std::atomic<int> requests = 0;
  Server server([&](const std::string& request) {
    auto path = request.substr(request.find('/'));
    // Returns before the counter is raised, so redirects are not counted. The character at index 6
    // is the digit after "/moved".
    if (path.starts_with("/moved")) return answer("", fmt::format("Location: /{}\r\n", path[6]), "302 Found");
    ++requests;
    if (path.starts_with("/slow")) runtime::sleep_for(200ms);
    return answer("plain", path.starts_with("/slow") ? "Content-Encoding: UTF-8\r\n" : cases[path[1] - '0'].headers);
  });
  TemporaryFile file;
  for (const auto& c : cases) {
    requests = 0;
    auto url = server.url(fmt::format("/moved{}", &c - cases));
    auto response = http::fetch({.url = url, .public_addresses_only = true});
    EXPECT_EQ(response ? response->body : "", c.succeeds ? "plain" : "") << c.headers;
    // Checked before the second fetch below, which raises the counter again.
    EXPECT_EQ(requests, c.requests) << c.headers;
    std::filesystem::remove(file.path);
    EXPECT_EQ(http::fetch({.url = url, .into_file = file.path}).has_value(), c.succeeds) << c.headers;
    EXPECT_EQ(content_of(file.path), c.succeeds ? "plain" : "") << c.headers;
  }
  requests = 0;
  EXPECT_FALSE(http::fetch({.method = "POST", .url = server.url("/1")}));
  EXPECT_EQ(requests, 1) << "a POST must not be repeated";
  // Each attempt takes 200 ms. The second would end after 400 ms, so this times out only if both
  // attempts share the limit of 300 ms.
  EXPECT_EQ(http::fetch({.url = server.url("/slow"), .timeout = 300ms}).error().kind, Kind::TimedOut);
}

TEST(HttpClient, TimesOutOnlyAfterItsTimeLimits) {
  Server server([](const std::string& request) -> std::string {
    if (request.starts_with("GET /close")) return "";
    runtime::sleep_for(request.starts_with("GET /slow") ? 400ms : 0ms);
    return answer("ok");
  });
  // Runs the same checks on a plain thread and inside a task, since fetch() has to wait in both.
  for (bool in_task : {false, true}) {
    auto body = [&] {
      auto start = runtime::Clock::now();
      EXPECT_EQ(http::fetch({.url = server.url("/slow"), .idle_timeout = 50ms}).error().kind, Kind::TimedOut);
      EXPECT_EQ(http::fetch({.url = server.url("/slow"), .timeout = 50ms}).error().kind, Kind::TimedOut);
      // Less than the 400 ms of one slow answer, so neither request can have waited for the
      // server.
      EXPECT_LT(runtime::Clock::now() - start, 350ms);
      EXPECT_TRUE(http::fetch({.url = server.url("/slow")}));
      EXPECT_EQ(http::fetch({.url = server.url("/close")}).error().kind, Kind::ConnectionLost);
      EXPECT_EQ(http::fetch({.url = "http://127.0.0.1:1/"}).error().kind, Kind::Connect);
    };
    in_task ? in_loop(body) : body();
  }
}

TEST(HttpClient, TimesOutOnlyIfTheServerStopsReadingOrWriting) {
  int listener = socket(AF_INET, SOCK_STREAM, 0);  // the system accepts what fits into its buffers
  sockaddr_in address{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
  socklen_t size = sizeof address;
  // Listening without bind() makes the system choose a port, which getsockname() then stores in
  // address.
  ASSERT_EQ(listen(listener, 1), 0);
  getsockname(listener, reinterpret_cast<sockaddr*>(&address), &size);
  std::string body(50'000'000, 'x');
  // Marks the end of the body, so the server below can stop reading without parsing the headers.
  body.back() = '!';
  auto upload = [&](std::chrono::milliseconds idle_timeout) {
    auto url = fmt::format("http://127.0.0.1:{}/", ntohs(address.sin_port));
    return http::fetch({.method = "PUT", .url = url, .body = body, .idle_timeout = idle_timeout});
  };

  // Reading the body takes longer than the time limit, and so does sending the response, but each pause is short.
  std::thread slow_server([&] {
    int client = accept(listener, nullptr, nullptr);
    std::string piece(1 << 20, '\0');
    // Slow reading lasts 700 ms, longer than the idle timeout of 500 ms, but with pauses of only
    // 20 ms. The response below, 35 bytes at 20 ms each, takes as long again.
    auto slow_until = runtime::after(700ms);
    for (ssize_t got = 1; got > 0 && piece[got - 1] != '!';) {
      if (runtime::Clock::now() < slow_until) std::this_thread::sleep_for(20ms);
      got = recv(client, piece.data(), piece.size(), 0);
    }
    auto say = [&](std::string_view text) { send(client, text.data(), text.size(), MSG_NOSIGNAL); };
    say("HTTP/1.1 200 OK\r\nContent-Length: 35\r\n\r\n");
    for (int i = 0; i < 35; ++i) std::this_thread::sleep_for(20ms), say(".");
    close(client);
  });
  auto response = upload(500ms);
  // Joined before the assertion, because a failing ASSERT returns from the test, and destroying a
  // running thread object would end the process.
  slow_server.join();
  ASSERT_TRUE(response) << response.error().message;
  EXPECT_EQ(response->body.size(), 35);

  // Nobody accepts this connection. The system completes it and takes what fits into its buffers,
  // and then the upload stalls.
  EXPECT_EQ(upload(100ms).error().kind, Kind::TimedOut);
  close(listener);
}

// The task that drives the transfers of a thread may finish at any time. The others must continue, and so must later
// ones.
TEST(HttpClient, ManyTransfersOfOneThreadRunConcurrently) {
  Server server([](const std::string& request) {
    runtime::sleep_for(std::chrono::milliseconds(std::stoi(request.substr(5))));
    return answer(request.substr(5, 3));
  });
  auto start = runtime::Clock::now();
  std::atomic<int> right = 0, left = 200;
  in_loop([&] {
    // Keeps the body waiting until the last task is done. Each task has its own copy, so the final
    // unpark() doesn't touch a local variable of a body that is just returning.
    runtime::Parker done;
    for (int i = 0; i < 200; ++i)
      runtime::spawn([&, i, done]() mutable {
        runtime::sleep_for(std::chrono::milliseconds(i % 7));
        // Since 37 and 200 have no common factor, each delay from 100 to 299 ms occurs once: i = 1
        // gives 137, and i = 6 gives 100 + 222 % 200 = 122. The body repeats the number, so a
        // mixed-up response is noticed.
        auto path = std::to_string(100 + (i * 37) % 200);
        // Every tenth request gets a limit below the shortest delay, so transfers fail in the
        // midst of others that must go on.
        auto timeout = i % 10 == 0 ? 50ms : 30s;
        auto response = http::fetch({.url = server.url("/" + path), .idle_timeout = timeout});
        right += response ? response->body == path : timeout == 50ms;
        if (--left == 0) done.unpark();
      });
    done.park();
  });
  EXPECT_EQ(right, 200);
  EXPECT_LT(runtime::Clock::now() - start, 10s);  // one after another, they would take 40 s
}

TEST(HttpClient, RejectsAddressesThatAreNotPublic) {
  Server server([](const std::string&) { return answer("secret"); });
  ASSERT_TRUE(http::fetch({.url = server.url("/")}));  // its connection stays open, and must not be reused below
  auto refused = http::fetch({.url = server.url("/"), .public_addresses_only = true});
  ASSERT_FALSE(refused);
  EXPECT_EQ(refused.error().kind, Kind::ForbiddenAddress);
  // This also covers a host name. The error must be ForbiddenAddress and not Connect, so the
  // address is judged before the outcome of a connection attempt matters.
  EXPECT_EQ(http::fetch({.url = "http://localhost:1/", .public_addresses_only = true}).error().kind,
            Kind::ForbiddenAddress);
  // Checked before private addresses are allowed below: the refused request neither opened a
  // connection nor got the secret over the idle one.
  EXPECT_EQ(server.connections(), 1);
  SetEnvironment own_network("ALLOW_PRIVATE_DOWNLOADS", "true");
  EXPECT_TRUE(http::fetch({.url = server.url("/"), .public_addresses_only = true}));
}

TEST(HttpClient, KnowsPublicAddresses) {
  auto is_public = [](const char* text) {
    sockaddr_in v4{.sin_family = AF_INET};
    sockaddr_in6 v6{.sin6_family = AF_INET6};
    // inet_pton() returns 0 for text that isn't an IPv4 address, which is then parsed as IPv6.
    if (inet_pton(AF_INET, text, &v4.sin_addr) == 1) return http::is_public_address(reinterpret_cast<sockaddr*>(&v4));
    EXPECT_EQ(inet_pton(AF_INET6, text, &v6.sin6_addr), 1) << text;
    return http::is_public_address(reinterpret_cast<sockaddr*>(&v6));
  };
  for (auto text : {"8.8.8.8", "100.63.0.1", "100.128.0.1", "172.15.0.1", "172.32.0.1", "2606:4700::1111",
                    "::ffff:8.8.8.8", "64:ff9b::808:808"})
    EXPECT_TRUE(is_public(text)) << text;
  for (auto text :
       {"0.0.0.0",    "10.1.2.3",        "100.64.0.1",    "100.127.255.255", "127.0.0.2",       "169.254.169.254",
        "172.16.0.1", "172.31.255.255",  "192.168.0.1",   "224.0.0.1",       "255.255.255.255", "::",
        "::1",        "::ffff:10.0.0.1", "::7f00:1",      "fe80::1",         "fd00::1",         "fec0::1",
        "ff02::1",    "64:ff9b::a00:1",  "2002:7f00:1::", "2001:db8::1"})
    EXPECT_FALSE(is_public(text)) << text;
}

TEST(HttpClient, RecoversWhenDescriptorsAreAvailableAgain) {
  Server server([](const std::string&) { return "HTTP/1.1 200 OK\r\nContent-Length: 0\r\n\r\n"; });
  // A new thread has no connections or descriptors from earlier requests, so its first fetch() has
  // to set everything up under the limit.
  std::thread without_requests_yet([&] {
    rlimit before;
    getrlimit(RLIMIT_NOFILE, &before);
    // Only descriptors 0 to 2 could now be opened, while those already open, such as the server's,
    // keep working. The hard limit is left alone, because an ordinary process couldn't raise it
    // again.
    rlimit none{.rlim_cur = 3, .rlim_max = before.rlim_max};
    setrlimit(RLIMIT_NOFILE, &none);
    // The second attempt checks that a failed setup leaves nothing behind that looks usable.
    for (int i = 0; i < 2; ++i) EXPECT_FALSE(http::fetch({.url = server.url("/")}));
    setrlimit(RLIMIT_NOFILE, &before);
    EXPECT_TRUE(http::fetch({.url = server.url("/")}));
  });
  without_requests_yet.join();
}
