#pragma once
// The charges that this process still has to refund (see http_server/wallets). Thread-safe; copies share the same list.
#include <map>
#include <mutex>

#include "lib/runtime/runtime.h"
#include "schema/public/tokens/tokens.h"

class OwedRefunds {
 public:
  using Charges = std::map<WalletLedgerEntryToken, runtime::Clock::time_point>;  // and since when each is owed

  void add(const WalletLedgerEntryToken& charge) const;
  void remove(const WalletLedgerEntryToken& charge) const;
  Charges list() const;

 private:
  struct Shared {
    std::mutex mutex;
    Charges charges;
  };
  std::shared_ptr<Shared> shared_ = std::make_shared<Shared>();
};
