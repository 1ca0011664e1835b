#pragma once
// Errors are values. A function that can fail returns Result<T, E>; TRY passes a failure on to the caller.
#include <concepts>
#include <expected>
#include <memory>
#include <string>
#include <utility>

// What a typed error offers: the message it shows.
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
  // The message and below it, after "Caused by:", those of the chain.
  std::string debug() const;

 private:
  std::string message_;
  std::shared_ptr<const Error> cause_;
};

template <class T, class E = Error>
using Result = std::expected<T, E>;

// return fail("what went wrong"); or fail(SomeTypedError{...});
inline std::unexpected<Error> fail(std::string message) { return std::unexpected(Error(std::move(message))); }
inline std::unexpected<Error> fail(std::string message, Error cause) {
  return std::unexpected(Error(std::move(message), std::move(cause)));
}
template <class E>
requires(!std::convertible_to<E, std::string>) std::unexpected<std::decay_t<E>> fail(E&& error) {
  return std::unexpected<std::decay_t<E>>(std::forward<E>(error));
}

// The value of a Result, or an early return with its error, converted to the error type of the calling function.
// Give the value a name before it goes into braces, a lambda's captures or the parentheses of a plain struct: there g++
// 12 doesn't destroy what stands before a TRY that returns. As an argument of a function or a constructor it is safe.
#define TRY(...)                                                \
  ({                                                            \
    auto&& result_of_try = (__VA_ARGS__);                       \
    if (!result_of_try) [[unlikely]]                            \
      return std::unexpected(std::move(result_of_try).error()); \
    *std::move(result_of_try);                                  \
  })
