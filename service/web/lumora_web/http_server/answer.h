#pragma once
// A handler is a function whose signature is the endpoint's contract:
//
//   namespace { Result<SimpleGenericJsonSuccess, CommonWebError> rename_folder(
//                   Call& call, PathToken<FolderToken> folder, RenameFolderRequest request) {...} }
//   http::Response rename_folder_handler(Call& call) { return answer(call, rename_folder); }
//
// answer() reads the handler's arguments from the request: PathToken and PathValue from the path (in the order of its
// placeholders), Query<...> from the query string, and any other record from the JSON body. If one of them is invalid,
// the request is rejected before the handler runs. The handler's result is written as JSON. If it returns an error, the
// response is that error's error_response(). Handlers that add headers, or choose the status, return a JsonReply.
//
// Trailing blanks are removed from tokens. If a handler must return a token exactly as it was sent, declare it as a
// std::string in the record of the query or body.
#include <optional>
#include <tuple>

#include "lib/http_server/http_server.h"
#include "lib/json/json.h"
#include "lib/query_string/query_string.h"

class ServerState;

// Receives the types of an endpoint's request and reply.
class EndpointDescription {
 public:
  enum class Source : uint8_t { Path, Query, Json };
  // Called once for each value of the path, and once for the whole query or body.
  virtual void takes(Source source, const reflect::Type& type) = 0;
  virtual void takes_form(const reflect::Type& texts, std::string_view file_field) = 0;
  virtual void returns(const reflect::Type& type) = 0;

 protected:
  ~EndpointDescription() = default;
};

struct Call {
  http::Request& request;
  ServerState& server;
  size_t json_limit = 2'097'152;  // the largest JSON body, in bytes
  // If this is set, answer() passes the endpoint's types to it, and neither reads the request nor runs the handler.
  // Only the test that writes docs/openapi.json sets it.
  EndpointDescription* description = nullptr;
};

// The value of a placeholder in the path. Converts implicitly to its token, text or enumeration.
template <class T>
struct PathValue {
  T value{};
  operator const T&() const { return value; }
  const T* operator->() const { return &value; }
  const T& operator*() const { return value; }
};
template <class T>
using PathToken = PathValue<T>;

template <class T>
struct Query {
  T value{};
  const T* operator->() const { return &value; }
  const T& operator*() const { return value; }
};
// Like Query, for endpoints that respond with 422 instead of 400 if the query is invalid.
template <class T>
struct QueryOr422 : Query<T> {};

// A JSON body that the handler reads by itself. Like all arguments with a function describe(), this one only appears in
// the endpoint's description.
struct UnreadJson {
  static void describe(EndpointDescription& description) {
    description.takes(EndpointDescription::Source::Json, reflect::type_of<json::Raw>());
  }
};

// Removes trailing blanks from all tokens in a value that was read from a request, so that they equal the tokens in the
// database. The database ignores trailing blanks when it searches for a row.
void strip_tokens(const reflect::Type& type, void* value);

// Reads a handler's arguments from the request, until one is invalid.
class Arguments {
 public:
  explicit Arguments(Call& call) : call_(call) {}

  template <class T>
  std::optional<T> take() {
    if (refusal) return std::nullopt;
    T argument{};
    bool taken = true;
    if constexpr (requires { T::describe(*call_.description); }) {
      if (call_.description) T::describe(*call_.description);
    } else if constexpr (requires { [](PathValue<decltype(argument.value)>&) {}(argument); })
      taken = path_value(reflect::type_of<decltype(argument.value)>(), &argument.value);
    else if constexpr (requires { [](QueryOr422<decltype(argument.value)>&) {}(argument); })
      taken = query_or_422(reflect::type_of<decltype(argument.value)>(), &argument.value);
    else if constexpr (requires { [](Query<decltype(argument.value)>&) {}(argument); })
      taken = query(reflect::type_of<decltype(argument.value)>(), &argument.value);
    else taken = json_body(reflect::type_of<T>(), &argument);
    return taken ? std::optional<T>(std::move(argument)) : std::nullopt;
  }

  // Reads the JSON body into a record whose type is only known at run time. If the body is invalid, returns false and
  // sets `refusal`.
  bool json_body(const reflect::Type& type, void* into);

  std::optional<http::Response> refusal;

 private:
  bool path_value(const reflect::Type& type, void* into);
  bool query(const reflect::Type& type, void* into);
  bool query_or_422(const reflect::Type& type, void* into);
  bool refuse(int status, std::string text);

  // Returns false unless the endpoint is only described.
  bool describe(EndpointDescription::Source source, const reflect::Type& type);

  Call& call_;
  size_t next_path_value_ = 0;
};

// Passes on the type of the reply's body, unless the handler returns an http::Response, which can contain anything.
template <class Reply>
http::Response describe_reply(EndpointDescription& description) {
  if constexpr (!std::derived_from<Reply, http::Response>) description.returns(reflect::type_of<Reply>());
  else if constexpr (requires { typename Reply::Body; }) description.returns(reflect::type_of<typename Reply::Body>());
  return {};
}

// Writes a handler's result as JSON. May shorten the texts in `reply` (web_utils/shorten_texts.h).
http::Response write_reply(const reflect::Type& type, const void* reply);

#pragma GCC diagnostic push
// False alarm: if an argument is missing, the handler isn't called.
#pragma GCC diagnostic ignored "-Wmaybe-uninitialized"
template <class Reply, class E, class... P>
http::Response answer(Call& call, Result<Reply, E> (*handler)(Call&, P...)) {
  Arguments arguments(call);
  std::tuple<std::optional<std::remove_cvref_t<P>>...> taken{arguments.take<std::remove_cvref_t<P>>()...};
  if (arguments.refusal) return *std::move(arguments.refusal);
  if (call.description) return describe_reply<Reply>(*call.description);
  Result<Reply, E> result =
      std::apply([&](auto&... argument) { return handler(call, std::move(*argument)...); }, taken);
  if (!result) return result.error().error_response();
  if constexpr (std::derived_from<Reply, http::Response>) return *std::move(result);
  else return write_reply(reflect::type_of<Reply>(), &*result);
}
#pragma GCC diagnostic pop
