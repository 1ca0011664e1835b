#pragma once
// An HTTP/1.1 server whose handlers are plain functions: Response(Request&). Each connection is a task of its own.
#include <any>
#include <chrono>
#include <filesystem>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "lib/http/headers.h"
#include "lib/result/result.h"

namespace http {

// Why a body could not be read, with the answer that the client gets.
struct BodyError {
  enum class Kind : uint8_t { TooLarge, Incomplete, BadEncoding, BadForm, TimedOut, Storage } kind;
  std::string message;
  int status() const {
    return kind == Kind::TooLarge ? 413 : kind == Kind::TimedOut ? 408 : kind == Kind::Storage ? 500 : 400;
  }
  std::string display() const { return message; }
};

// One part of a multipart form. Small ones are in memory, large ones in a temporary file that goes with the part.
class FormPart {
 public:
  std::string name;
  std::optional<std::string> file_name, content_type;
  uint64_t size = 0;

  Result<std::string> read() const;      // all of it
  Result<std::filesystem::path> file();  // written to a file first when it was in memory

  std::string bytes;                                     // while it is small
  std::shared_ptr<const std::filesystem::path> spooled;  // removed with the last copy
};

struct FormLimits {
  uint64_t all_parts = 10'737'418'240;  // bytes of content in the whole request
  uint64_t text_parts = 10'485'760;     // bytes of parts without a file name, kept in memory
  size_t in_memory = 1 << 20;           // bytes of files kept in memory; others go to temporary files
  size_t parts = 10'000;
};

class Request {
 public:
  std::string method, target;  // as sent
  std::string path;            // the target up to "?", not decoded
  std::string query;
  Headers headers;
  std::string peer_address;                                           // "10.0.0.7:51200"
  std::vector<std::pair<std::string_view, std::string>> path_values;  // by placeholder, decoded
  std::string_view route;                                             // the pattern that matched, or empty
  // When its first byte arrived.
  std::chrono::steady_clock::time_point began = std::chrono::steady_clock::now();

  std::optional<std::string_view> header(std::string_view name) const { return headers.get(name); }
  std::string_view path_value(std::string_view placeholder) const;

  // The whole body, its content encoding undone, or an error as soon as it grows past the limit.
  Result<std::string, BodyError> read_body(size_t limit);
  Result<std::vector<FormPart>, BodyError> read_form(const FormLimits& limits = {});

  // The server's own side of the request; tests leave it empty and give the body here.
  struct Source;
  std::shared_ptr<Source> source;
  std::string given_body;
};

struct Response {
  int status = 200;
  Headers headers;
  std::string body;
  std::shared_ptr<const std::filesystem::path> file;  // sent in place of the body
  std::any error;                                     // whatever the handler failed with, for those around it
};

using Handler = std::function<Response(Request&)>;
// Something around a handler: looks at the request, calls next or not, looks at the answer.
using Middleware = std::function<Response(Request&, const Handler& next)>;
Handler wrap(std::vector<Middleware> outermost_first, Handler innermost);

// What a path answers to other methods than the route's own.
enum class OtherMethods : uint8_t {
  EmptyHead,   // HEAD gets an empty 200 without running anything, the rest 405 with Allow
  NotAllowed,  // 405 with Allow, HEAD included
  NotFound,    // the 404 page
};

struct Route {
  std::string_view method, pattern;  // "/v1/folders/folder/{folder_token}/rename"
  Handler handler;
  OtherMethods others = OtherMethods::EmptyHead;
};

// Finds the route of a request; fixed segments win over placeholders, whatever the order of the routes.
class Router {
 public:
  Router();
  void add(Route route);  // two routes of one method and pattern are a mistake in the program and end it
  void set_not_found(Handler handler);
  Response operator()(Request& request) const;

 private:
  struct Node;
  std::shared_ptr<Node> root_;
  Handler not_found_;
};

// Compresses answers with zstd, br or gzip, as the client accepts them, when it is worth it.
Middleware compression();

struct ServerSettings {
  std::string address = "0.0.0.0:12345";
  unsigned workers = 8;
  size_t most_connections = 25'000;  // others wait until one closes
  size_t largest_head = 64 * 1024;
  std::chrono::milliseconds keep_alive = std::chrono::seconds(75), head_timeout = std::chrono::seconds(10),
                            idle_timeout = std::chrono::seconds(30);  // the longest pause within a body or an answer
};

class Server {
 public:
  static Result<Server> bind(ServerSettings settings, Handler handler);
  Server(Server&&) noexcept;
  ~Server();
  std::string address() const;  // with the real port where 0 was asked for
  void run();                   // serves until stop()
  // From any thread: takes no new connections, finishes the requests under way, ends run(). Connections left after the
  // grace time are cut off, and run() then ends even if a handler doesn't.
  void stop(std::chrono::milliseconds grace = std::chrono::seconds(30));

 private:
  struct State;
  explicit Server(std::shared_ptr<State> state);
  std::shared_ptr<State> state_;
};

// Runs the server until SIGINT, SIGTERM or SIGQUIT.
void run_until_signal(Server& server);

}  // namespace http
