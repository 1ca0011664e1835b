#include "lib/http_server/http_server.h"

#include <gtest/gtest.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <thread>

#include "lib/runtime/runtime.h"

using namespace std::chrono_literals;

namespace {

class RunningServer {
 public:
  explicit RunningServer(http::Handler handler, http::ServerSettings settings = {}) {
    settings.address = "127.0.0.1:0";
    settings.workers = 2;
    server_.emplace(*http::Server::bind(settings, std::move(handler)));
    thread_ = std::thread([this] { server_->run(); });
  }
  ~RunningServer() { stop(); }
  void stop() {
    if (!thread_.joinable()) return;
    server_->stop();
    thread_.join();
  }
  http::Server& operator*() { return *server_; }
  uint16_t port() const {
    auto address = server_->address();
    return static_cast<uint16_t>(std::stoi(address.substr(address.rfind(':') + 1)));
  }

 private:
  std::optional<http::Server> server_;
  std::thread thread_;
};

// A client that sends exactly what it is told.
class RawClient {
 public:
  explicit RawClient(const RunningServer& server) : socket_(socket(AF_INET, SOCK_STREAM, 0)) {
    sockaddr_in address{.sin_family = AF_INET, .sin_port = htons(server.port()), .sin_addr = {htonl(INADDR_LOOPBACK)}};
    timeval patience{.tv_sec = 10};
    setsockopt(socket_, SOL_SOCKET, SO_RCVTIMEO, &patience, sizeof patience);
    EXPECT_EQ(connect(socket_, reinterpret_cast<sockaddr*>(&address), sizeof address), 0);
  }
  ~RawClient() { close(socket_); }
  bool send(std::string_view bytes) { return ::send(socket_, bytes.data(), bytes.size(), MSG_NOSIGNAL) == ssize_t(bytes.size()); }
  // Everything until the server closes.
  std::string rest() {
    std::string all;
    char piece[65536];
    for (ssize_t count; (count = recv(socket_, piece, sizeof piece, 0)) > 0;) all.append(piece, count);
    return all;
  }
  // Until the text has arrived.
  std::string until(std::string_view text) {
    std::string all;
    for (char c; all.find(text) == all.npos && recv(socket_, &c, 1, 0) == 1;) all += c;
    return all;
  }

 private:
  int socket_;
};

http::Response echo(http::Request& request) {
  auto body = request.read_body(100'000);
  if (!body) return {.status = body.error().status(), .body = body.error().message};
  return {.body = fmt::format("{} {} [{}]", request.method, request.path, *body)};
}

}  // namespace

TEST(HttpServer, KeepsConnectionsAndAnswersPipelinedRequestsInOrder) {
  RunningServer server(echo);
  RawClient client(server);
  client.send("GET /a HTTP/1.1\r\nHost: x\r\n\r\nPOST /b?c HTTP/1.1\r\nContent-Length: 3\r\n\r\nxyz"
              "PUT /c HTTP/1.1\r\nTransfer-Encoding: chunked\r\n\r\n2;x=y\r\nab\r\n1\r\nc\r\n0\r\nT: 1\r\n\r\n"
              "HEAD /d HTTP/1.1\r\nConnection: close\r\n\r\n");
  auto answers = client.rest();
  auto first = answers.find("GET /a []"), second = answers.find("POST /b [xyz]"), third = answers.find("PUT /c [abc]");
  EXPECT_TRUE(first < second && second < third && third != answers.npos) << answers;
  EXPECT_TRUE(answers.ends_with("\r\n\r\n")) << answers;
  EXPECT_NE(answers.find("Content-Length: 10\r\n", third), answers.npos) << answers;
}

TEST(HttpForm, ReadsPartsOverBufferBordersAndSpoolsLargeFiles) {
  std::string large(3 << 20, 'x');
  for (size_t i = 0; i < large.size(); i += 97) large.replace(i, 5, "\r\n--b");  // nearly delimiters
  http::Request request;
  request.headers = {{"Content-Type", "multipart/form-data; boundary=\"bo undary\""}};
  request.given_body = "preamble\r\n--bo undary\r\nContent-Disposition: form-data; name=\"text\"\r\n\r\nhello\r\n"
      "--bo undary\r\ncontent-disposition: form-data; name=image; filename=\"a \\\"b\\\".png\"\r\nContent-Type: image/png\r\n\r\n" +
      large + "\r\n--bo undary\r\nContent-Disposition: form-data; name=\"small\"; filename=\"\"\r\n\r\n\r\n--bo undary--\r\nepilogue";
  auto parts = request.read_form();
  ASSERT_TRUE(parts) << parts.error().message;
  ASSERT_EQ(parts->size(), 3);
  EXPECT_EQ((*parts)[0].name + "=" + (*parts)[0].bytes, "text=hello");
  auto& file = (*parts)[1];
  EXPECT_EQ(file.file_name, "a \"b\".png");
  EXPECT_EQ(file.content_type, "image/png");
  ASSERT_TRUE(file.spooled);
  EXPECT_TRUE(*file.read() == large);
  auto path = *file.spooled;
  EXPECT_EQ((*parts)[2].size, 0);
  parts->clear();
  EXPECT_FALSE(std::filesystem::exists(path));
}
