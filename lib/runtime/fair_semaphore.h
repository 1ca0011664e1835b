#pragma once
// Lets only so many tasks or threads do a costly thing at once, or have one of a few things, in fair shares. Of those
// who wait, the address that holds the fewest places comes next, and there the user who holds the fewest. Where there
// are several, no user of an address holds all of them, and beside them is one more for addresses that hold none: so a
// single user never keeps his colleagues waiting, nor a single address the others. Work without an address is our own,
// and may hold all.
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
    size_t reserved_for_new_addresses = shared > 1;  // more, for addresses that hold none
    size_t for_own_work = shared;
  };
  explicit FairSemaphore(Capacity capacity) : capacity_(capacity) {}

  // Given back at its end, on whatever thread that is; but a borrowed one by its borrower.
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

  // To do something costly. Fails when the client has left, who gets no turn any more.
  [[nodiscard]] Result<Permit> acquire();
  // The same for what must be done, whoever has left.
  [[nodiscard]] Permit acquire_even_if_disconnected();
  [[nodiscard]] std::optional<Permit> try_acquire();
  // To have a thing that others need, too, such as a connection: its holder must not assert_no_resource_held(). None:
  // the deadline passed.
  [[nodiscard]] std::optional<Permit> acquire_resource(Deadline deadline);

 private:
  // The lowest comes next: who holds the fewest, and among equals who has waited longest since he gave one back.
  struct Rank {
    size_t held = 0;
    uint64_t since = 0;  // no two who wait have the same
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
  uint64_t turns_ = 0;                        // counted for Rank::since
  std::map<std::string, Address> addresses_;  // which hold a place or wait for one
  std::map<Rank, Address*> waiting_;
};

}  // namespace runtime
