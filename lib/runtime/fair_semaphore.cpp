/*
 * Hands out permits by rank, with the semaphore's state behind mutex_. A blocking request that
 * may_acquire() turns down joins its user's queue and parks. When a permit comes back,
 * grant_next() picks the lowest address, then its lowest user, then that user's oldest entry,
 * marks it granted and unparks it. The counts change on the granting side, under the lock, so a
 * woken waiter already owns its permit.
 */
#include "lib/runtime/fair_semaphore.h"

#include "lib/runtime/client.h"
#include "lib/runtime/long_wait.h"

namespace runtime {

FairSemaphore::User& FairSemaphore::find(const Caller& caller) {
  // The entry is made even for a caller who then gets nothing, so a change() must follow to remove
  // it again. The pointers to the keys stay valid because the nodes of a std::map don't move.
  auto address = addresses_.try_emplace(caller.address).first;
  address->second.name = &address->first;
  auto user = address->second.users.try_emplace(caller.user).first;
  user->second.name = &user->first;
  user->second.address = &address->second;
  return user->second;
}

bool FairSemaphore::may_acquire(const User& user) const {
  bool is_ours = user.address->name->empty();
  // With 3 shared permits and 1 reserved, an address without any is served while fewer than 4 are
  // taken. One that has some stops at 3, and each of its users at max(3 - 1, 1) = 2.
  if (user.address->rank.held == 0) return taken_ < capacity_.shared + capacity_.reserved_for_new_addresses;
  if (is_ours) return taken_ < capacity_.for_own_work;
  return taken_ < capacity_.shared && user.rank.held < std::max<size_t>(capacity_.shared - 1, 1);
}

// Applies a change to what a user holds or waits for, and keeps the waiting users and addresses in order. All such
// changes must go through here. Afterwards, `user` may no longer exist.
template <class Change>
void FairSemaphore::change(User& user, const Change& change) {
  Address& address = *user.address;
  // The ranks are the keys of both maps, so the entries must go before the ranks change.
  waiting_.erase(address.rank);
  address.waiting.erase(user.rank);
  change(user.rank, address.rank);
  if (!user.queue.empty()) address.waiting.emplace(user.rank, &user);
  if (!address.waiting.empty()) waiting_.emplace(address.rank, &address);
  if (user.rank.held == 0 && user.queue.empty()) address.users.erase(address.users.find(*user.name));
  if (address.users.empty()) addresses_.erase(addresses_.find(*address.name));
}

void FairSemaphore::grant(User& user) {
  change(user, [&](Rank& of_user, Rank& of_address) {
    ++of_user.held;
    ++of_address.held;
  });
  ++taken_;
}

Result<FairSemaphore::Permit> FairSemaphore::acquire() {
  assert_no_resource_held();
  auto permit = wait(never, client_context().client);
  // If the client left just after the grant, returning here destroys the permit and so releases
  // it.
  TRY(check_client_connected());
  return *std::move(permit);
}

FairSemaphore::Permit FairSemaphore::acquire_even_if_disconnected() {
  assert_no_resource_held();
  return *wait(never, nullptr);
}

std::optional<FairSemaphore::Permit> FairSemaphore::acquire_resource(Deadline deadline) {
  auto permit = wait(deadline, nullptr);
  if (!permit) return std::nullopt;
  permit->holds_resource_ = true;
  ++client_context().held_resources;
  return permit;
}

std::optional<FairSemaphore::Permit> FairSemaphore::try_acquire() {
  std::lock_guard lock(mutex_);
  User& user = find(task_values().caller);
  if (!may_acquire(user)) {
    change(user, [](auto&...) {});  // removes the user if they hold no permit and wait for none
    return std::nullopt;
  }
  grant(user);
  return Permit(this, &user);
}

std::optional<FairSemaphore::Permit> FairSemaphore::wait(Deadline deadline, Client* client) {
  std::unique_lock lock(mutex_);
  User& user = find(task_values().caller);
  if (may_acquire(user)) {
    grant(user);
    return Permit(this, &user);
  }
  Waiting waiting{client ? client->status_changed : Parker()};
  change(user, [&](Rank& of_user, Rank& of_address) {
    bool starts_to_wait = user.queue.empty();
    if (starts_to_wait) of_user.since = ++last_since_;
    if (starts_to_wait && user.address->waiting.empty()) of_address.since = last_since_;
    waiting.position = user.queue.insert(user.queue.end(), &waiting);
  });
  while (!waiting.is_granted) {
    lock.unlock();
    bool gives_up = (client && client->has_disconnected()) || !waiting.parker.park(deadline);
    lock.lock();
    // The permit may have been granted between the end of park() and the lock. It then counts as
    // held, and giving up would lose it.
    if (!gives_up || waiting.is_granted) continue;
    change(user, [&](auto&...) { user.queue.erase(waiting.position); });
    return std::nullopt;
  }
  return Permit(this, &user);
}

void FairSemaphore::grant_next() {
  while (!waiting_.empty()) {
    User* user = waiting_.begin()->second->waiting.begin()->second;
    auto ours = addresses_.find("");
    // If the next in line may not have the free permit, our own work may still be allowed to take it.
    if (!may_acquire(*user) && ours != addresses_.end() && !ours->second.waiting.empty())
      user = ours->second.waiting.begin()->second;
    if (!may_acquire(*user)) return;
    Waiting* next = user->queue.front();
    // The entry leaves the queue before grant(), so that change() sees whether this user still
    // waits.
    user->queue.pop_front();
    grant(*user);
    next->is_granted = true;
    next->parker.unpark();
  }
}

void FairSemaphore::release(const Permit& permit) {
  if (permit.holds_resource_) --client_context().held_resources;
  std::lock_guard lock(mutex_);
  change(*permit.user_, [&](Rank& of_user, Rank& of_address) {
    --of_user.held;
    --of_address.held;
    of_user.since = of_address.since = ++last_since_;
  });
  --taken_;
  grant_next();
}

}  // namespace runtime
