#pragma once
// The part of a GenerationRequest that depends on its provider. Each provider has one kind of order for all kinds of
// media.
#include "api_clients/zentile/zentile_router/refusals.h"
#include "api_clients/zentile/zentile_router/router.h"
#include "lib/files/temporary_file.h"

namespace zentile_router {

class Order {
 public:
  virtual ~Order() = default;
  virtual std::string debug() const = 0;
  // Reports errors that finalize() and send() would find without a network request.
  virtual RouterResult<void> check(const DraftContext&) const { return {}; }
  virtual RouterResult<void> finalize(const RouterClient&, const DraftContext&) { return {}; }
  virtual RouterResult<GenerationResponse> send(const RouterClient& client) const = 0;
};

template <class Account>
RouterResult<const Account*> require_account(const std::optional<Account>& account, RouterProvider provider) {
  if (!account) return client_error(fmt::format("{} client is not configured on the RouterClient", provider));
  return &*account;
}

// Returns the result of a provider's client, and converts its error into one of the router.
template <class T, class E>
RouterResult<T> from_provider(std::string_view name, Result<T, E> result) {
  if (!result)
    return fail(ZentileRouterError{ZentileRouterError::Kind::Provider,
                                   fmt::format("{} provider error: {}", name, result.error().display()),
                                   result.error()});
  if constexpr (std::is_void_v<T>) return {};
  else return *std::move(result);
}

inline Refusal still_a_draft() { return invalid_input("A draft must be finalized before it is sent"); }

// Downloads a medium, to upload it to a provider that accepts only files in its own storage.
RouterResult<TemporaryFile> download_file(const std::string& url);

}  // namespace zentile_router
