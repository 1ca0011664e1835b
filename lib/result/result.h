#pragma once
// Errors are values. A function that can fail returns Result<T, E>, and TRY passes a failure on to the caller.
#include <concepts>
#include <expected>
#include <memory>
#include <string>
#include <utility>

// A typed error. Its display() returns the message.
template <class E>
concept Displayable = requires(const E& error) {
  { error.display() } -> std::convertible_to<std::string>;
};

// The general error: a message and the chain of errors that led to it.
class Error {
 public:
  explicit Error(std::string message) : message_(std::move(message)) {}
  Error(std::string message, Error cause)
      : message_(std::move(message)), cause_(std::make_shared<Error>(std::move(cause))) {}
  template <Displayable E>
  Error(const E& error) : message_(error.display()) {}  // so that TRY can turn any typed error into a general one

  const std::string& message() const { return message_; }
  const Error* cause() const { return cause_.get(); }
  std::string display() const { return message_; }
  // Returns the message, followed by "Caused by:" and the messages of the chain.
  std::string debug() const;

 private:
  std::string message_;
  std::shared_ptr<const Error> cause_;
};

template <class T, class E = Error>
using Result = std::expected<T, E>;

// Creates a failure: return fail("the file is empty"); or return fail(SomeTypedError{...});
inline std::unexpected<Error> fail(std::string message) { return std::unexpected(Error(std::move(message))); }
inline std::unexpected<Error> fail(std::string message, Error cause) {
  return std::unexpected(Error(std::move(message), std::move(cause)));
}
template <class E>
  requires(!std::convertible_to<E, std::string>)
std::unexpected<std::decay_t<E>> fail(E&& error) {
  return std::unexpected<std::decay_t<E>>(std::forward<E>(error));
}

// Evaluates to the value of a Result. If the Result is an error, returns from the calling function with that error,
// converted to the function's error type.
//
// Don't use TRY inside braces, a lambda's captures or the parenthesized initializer of a plain struct. If it returns
// early there, g++ 12 doesn't destroy the elements before it. Store the value in a variable first. As an argument of a
// function or a constructor, TRY is safe.
#define TRY(...)                                                \
  ({                                                            \
    auto&& result_of_try = (__VA_ARGS__);                       \
    if (!result_of_try) [[unlikely]]                            \
      return std::unexpected(std::move(result_of_try).error()); \
    *std::move(result_of_try);                                  \
  })
