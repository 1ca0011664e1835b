#pragma once
// A handler is a function whose signature is the endpoint's contract:
//
//   namespace { Result<SimpleGenericJsonSuccess, CommonWebError> rename_folder(
//                   Call& call, PathToken<FolderToken> folder, RenameFolderRequest request) {...} }
//   http::Response rename_folder_handler(Call& call) { return answer(call, rename_folder); }
//
// answer() takes the values of the path in their order, Query<...> from the query string and any other record from the
// JSON body. What does not fit is refused before the handler runs. Tokens come without blanks behind them; a handler
// that must show one as it was sent takes it as a plain text. The reply is written as JSON; an error answers with its
// error_response().
#include <optional>
#include <tuple>

#include "lib/http_server/http_server.h"
#include "lib/json/json.h"
#include "lib/query_string/query_string.h"

class ServerState;

struct Call {
  http::Request& request;
  ServerState& server;
  size_t json_limit = 2'097'152;
};

// A placeholder of the path. Converts to its token, text or enumeration by itself.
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
// The same for endpoints that answer 422 to a query that does not fit.
template <class T>
struct QueryOr422 : Query<T> {};

// The database finds a row by its token with blanks behind it, too. This makes each token in a value read from a
// request what the row has.
void strip_tokens(const reflect::Type& type, void* value);

// Takes a handler's arguments from the request until one is refused.
class Arguments {
 public:
  explicit Arguments(Call& call) : call_(call) {}

  template <class T>
  std::optional<T> take() {
    if (refusal) return std::nullopt;
    T argument{};
    bool taken;
    if constexpr (requires { [](PathValue<decltype(argument.value)>&) {}(argument); })
      taken = path_value(reflect::type_of<decltype(argument.value)>(), &argument.value);
    else if constexpr (requires { [](QueryOr422<decltype(argument.value)>&) {}(argument); })
      taken = query_or_422(reflect::type_of<decltype(argument.value)>(), &argument.value);
    else if constexpr (requires { [](Query<decltype(argument.value)>&) {}(argument); })
      taken = query(reflect::type_of<decltype(argument.value)>(), &argument.value);
    else taken = json_body(reflect::type_of<T>(), &argument);
    return taken ? std::optional<T>(std::move(argument)) : std::nullopt;
  }

  // Of a record whose type is made at run time.
  bool json_body(const reflect::Type& type, void* into);

  std::optional<http::Response> refusal;

 private:
  bool path_value(const reflect::Type& type, void* into);
  bool query(const reflect::Type& type, void* into);
  bool query_or_422(const reflect::Type& type, void* into);
  bool refuse(int status, std::string text);

  Call& call_;
  size_t next_path_value_ = 0;
};

http::Response write_reply(const reflect::Type& type, const void* reply);

#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wmaybe-uninitialized"  // of arguments that were refused, and so don't exist
template <class Reply, class E, class... P>
http::Response answer(Call& call, Result<Reply, E> (*handler)(Call&, P...)) {
  Arguments arguments(call);
  std::tuple<std::optional<std::remove_cvref_t<P>>...> taken{arguments.take<std::remove_cvref_t<P>>()...};
  if (arguments.refusal) return *std::move(arguments.refusal);
  Result<Reply, E> result =
      std::apply([&](auto&... argument) { return handler(call, std::move(*argument)...); }, taken);
  if (!result) return result.error().error_response();
  if constexpr (std::is_same_v<Reply, http::Response>) return *std::move(result);
  else return write_reply(reflect::type_of<Reply>(), &*result);
}
#pragma GCC diagnostic pop
