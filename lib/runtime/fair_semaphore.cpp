#include "lib/runtime/fair_semaphore.h"

#include "lib/runtime/client.h"
#include "lib/runtime/long_wait.h"

namespace runtime {

Places::User& Places::find(const Caller& caller) {
  auto address = addresses_.try_emplace(caller.address).first;
  address->second.name = &address->first;
  auto user = address->second.users.try_emplace(caller.user).first;
  user->second.name = &user->first;
  user->second.address = &address->second;
  return user->second;
}

bool Places::may_have_one(const User& user) const {
  bool is_ours = user.address->name->empty();
  if (user.address->rank.held == 0) return taken_ < numbers_.for_all + numbers_.beside;
  if (is_ours) return taken_ < numbers_.for_us;
  return taken_ < numbers_.for_all && user.rank.held < std::max<size_t>(numbers_.for_all - 1, 1);
}

// Whatever changes what a user holds or waits for is done in here, so that the order of those who wait stays right. The
// user may be gone afterwards.
template <class Change>
void Places::change(User& user, const Change& change) {
  Address& address = *user.address;
  waiting_.erase(address.rank);
  address.waiting.erase(user.rank);
  change(user.rank, address.rank);
  if (!user.queue.empty()) address.waiting.emplace(user.rank, &user);
  if (!address.waiting.empty()) waiting_.emplace(address.rank, &address);
  if (user.rank.held == 0 && user.queue.empty()) address.users.erase(address.users.find(*user.name));
  if (address.users.empty()) addresses_.erase(addresses_.find(*address.name));
}

void Places::give_to(User& user) {
  change(user, [&](Rank& of_user, Rank& of_address) {
    ++of_user.held;
    ++of_address.held;
  });
  ++taken_;
}

Result<Places::Place> Places::take() {
  begin_long_wait();
  auto place = wait(never, task_ties().client);
  TRY(check_client_is_there());
  return *std::move(place);
}

Places::Place Places::take_in_any_case() {
  begin_long_wait();
  return *wait(never, nullptr);
}

std::optional<Places::Place> Places::borrow(Deadline deadline) {
  auto place = wait(deadline, nullptr);
  if (!place) return std::nullopt;
  place->is_borrowed_ = true;
  ++task_ties().borrowed;
  return place;
}

std::optional<Places::Place> Places::take_if_free() {
  std::lock_guard lock(mutex_);
  User& user = find(task_values().caller);
  if (!may_have_one(user)) {
    change(user, [](auto&...) {});  // forgets one who has nothing
    return std::nullopt;
  }
  give_to(user);
  return Place(this, &user);
}

std::optional<Places::Place> Places::wait(Deadline deadline, Client* client) {
  std::unique_lock lock(mutex_);
  User& user = find(task_values().caller);
  if (may_have_one(user)) {
    give_to(user);
    return Place(this, &user);
  }
  Waiting waiting{client ? client->news : Parker()};
  change(user, [&](Rank& of_user, Rank& of_address) {
    bool comes_anew = user.queue.empty();
    if (comes_anew) of_user.since = ++turns_;
    if (comes_anew && user.address->waiting.empty()) of_address.since = turns_;
    waiting.position = user.queue.insert(user.queue.end(), &waiting);
  });
  while (!waiting.has_come) {
    lock.unlock();
    bool gives_up = (client && client->has_left()) || !waiting.parker.park(deadline);
    lock.lock();
    if (!gives_up || waiting.has_come) continue;
    change(user, [&](auto&...) { user.queue.erase(waiting.position); });
    return std::nullopt;
  }
  return Place(this, &user);
}

void Places::serve_next() {
  while (!waiting_.empty()) {
    User* user = waiting_.begin()->second->waiting.begin()->second;
    auto ours = addresses_.find("");
    // What is kept from whoever comes next may still be for us.
    if (!may_have_one(*user) && ours != addresses_.end() && !ours->second.waiting.empty())
      user = ours->second.waiting.begin()->second;
    if (!may_have_one(*user)) return;
    Waiting* next = user->queue.front();
    user->queue.pop_front();
    give_to(*user);
    next->has_come = true;
    next->parker.unpark();
  }
}

void Places::give_back(const Place& place) {
  if (place.is_borrowed_) --task_ties().borrowed;
  std::lock_guard lock(mutex_);
  change(*place.user_, [&](Rank& of_user, Rank& of_address) {
    --of_user.held;
    --of_address.held;
    of_user.since = of_address.since = ++turns_;
  });
  --taken_;
  serve_next();
}

}  // namespace runtime
