/*
 * Guards the shared charges with a mutex, and lists them as a copy.
 */
#include "service/web/lumora_web/state/owed_refunds.h"

void OwedRefunds::add(const WalletLedgerEntryToken& charge) const {
  std::lock_guard lock(shared_->mutex);
  // If the charge is already listed, emplace keeps its first time.
  shared_->charges.emplace(charge, runtime::Clock::now());
}

void OwedRefunds::remove(const WalletLedgerEntryToken& charge) const {
  std::lock_guard lock(shared_->mutex);
  shared_->charges.erase(charge);
}

OwedRefunds::Charges OwedRefunds::list() const {
  std::lock_guard lock(shared_->mutex);
  return shared_->charges;
}
