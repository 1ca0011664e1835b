#pragma once
// A semaphore that shares its permits fairly. It limits how many tasks or threads do something expensive, or hold one
// of a few resources, at the same time.
//
// The next permit goes to the waiting client address that holds the fewest, and within that address to the user who
// holds the fewest. If there are several permits, a single user can't hold all of them, and one more is reserved for
// addresses that hold none. So one user never blocks the other users of the same address, and one address never blocks
// the others. Work without an address is our own and may hold all permits.
#include <list>
#include <map>
#include <mutex>

#include "lib/result/result.h"
#include "lib/runtime/runtime.h"

namespace runtime {

class Client;

class FairSemaphore {
 private:
  struct Address;
  struct User;

 public:
  struct Capacity {
    size_t shared;
    size_t reserved_for_new_addresses = shared > 1;  // additional permits for addresses that hold none
    size_t for_own_work = shared;  // our own work gets a permit while fewer than this are taken, by anyone
  };
  explicit FairSemaphore(Capacity capacity) : capacity_(capacity) {}

  // A permit, which is released when this object is destroyed, on any thread. But the task that called
  // acquire_resource() must release its permit itself.
  class Permit {
   public:
    Permit(Permit&& other) noexcept
        : semaphore_(std::exchange(other.semaphore_, nullptr)),
          user_(other.user_),
          holds_resource_(other.holds_resource_) {}
    Permit& operator=(Permit&& other) noexcept {
      std::swap(semaphore_, other.semaphore_);
      std::swap(user_, other.user_);
      std::swap(holds_resource_, other.holds_resource_);
      return *this;
    }
    ~Permit() {
      if (semaphore_) semaphore_->release(*this);
    }

   private:
    friend class FairSemaphore;
    Permit(FairSemaphore* semaphore, User* user) : semaphore_(semaphore), user_(user) {}
    FairSemaphore* semaphore_;
    User* user_;
    bool holds_resource_ = false;
  };

  // Waits for a permit to do something expensive. Fails if the client has disconnected or does so while waiting.
  [[nodiscard]] Result<Permit> acquire();
  // Like acquire(), for work that must be done even if the client has disconnected.
  [[nodiscard]] Permit acquire_even_if_disconnected();
  // Returns nullopt if no permit is free for the caller.
  [[nodiscard]] std::optional<Permit> try_acquire();
  // Waits for a permit to hold a shared resource, such as a connection. Returns nullopt if the deadline passed. While
  // the task holds the permit, it must not call anything that may wait long: see long_wait.h.
  [[nodiscard]] std::optional<Permit> acquire_resource(Deadline deadline);

 private:
  // The priority of a user or an address: the lowest rank gets the next permit. That is the one that holds the fewest.
  // Among equals, it is the one that started to wait, or last released a permit, the longest ago.
  struct Rank {
    size_t held = 0;
    uint64_t since = 0;  // unique among those that wait
    auto operator<=>(const Rank&) const = default;
  };
  struct Waiting;
  struct User {
    const std::string* name = nullptr;
    Address* address = nullptr;
    Rank rank = {};
    std::list<Waiting*> queue = {};
  };
  struct Address {
    const std::string* name = nullptr;
    Rank rank = {};
    std::map<std::string, User> users = {};
    std::map<Rank, User*> waiting = {};
  };
  struct Waiting {
    Parker parker;
    std::list<Waiting*>::iterator position = {};
    bool is_granted = false;
  };

  std::optional<Permit> wait(Deadline deadline, Client* client);
  User& find(const Caller& caller);
  bool may_acquire(const User& user) const;
  template <class Change>
  void change(User& user, const Change& change);
  void grant(User& user);
  void grant_next();
  void release(const Permit& permit);

  const Capacity capacity_;
  std::mutex mutex_;
  size_t taken_ = 0;
  uint64_t last_since_ = 0;                   // the last value of Rank::since
  std::map<std::string, Address> addresses_;  // that hold a permit or wait for one
  std::map<Rank, Address*> waiting_;
};

}  // namespace runtime
