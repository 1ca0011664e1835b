#pragma once
// What a GenerationRequest holds: the work as one provider takes it, whatever the medium.
#include "api_clients/zentile/zentile_router/refusals.h"
#include "api_clients/zentile/zentile_router/router.h"
#include "lib/files/temporary_file.h"

namespace zentile_router {

class Order {
 public:
  virtual ~Order() = default;
  virtual std::string debug() const = 0;
  // What the next two would refuse without having asked anybody.
  virtual RouterResult<void> check(const DraftContext&) const { return {}; }
  virtual RouterResult<void> finalize(const RouterClient&, const DraftContext&) { return {}; }
  virtual RouterResult<GenerationResponse> send(const RouterClient& client) const = 0;
};

template <class Account>
RouterResult<const Account*> require_account(const std::optional<Account>& account, RouterProvider provider) {
  if (!account) return client_error(fmt::format("{} client is not configured on the RouterClient", provider));
  return &*account;
}

// What a provider's client gave, its error as the router's.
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

// A medium on its way to a provider that takes only files of its own.
RouterResult<TemporaryFile> download_file(const std::string& url);

}  // namespace zentile_router
