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

class Places {
 private:
  struct Address;
  struct User;

 public:
  struct Numbers {
    size_t for_all;
    size_t beside = for_all > 1;  // more, for addresses that hold none
    size_t for_us = for_all;
  };
  explicit Places(Numbers numbers) : numbers_(numbers) {}

  // Given back at its end, on whatever thread that is; but a borrowed one by its borrower.
  class Place {
   public:
    Place(Place&& other) noexcept
        : places_(std::exchange(other.places_, nullptr)), user_(other.user_), is_borrowed_(other.is_borrowed_) {}
    Place& operator=(Place&& other) noexcept {
      std::swap(places_, other.places_);
      std::swap(user_, other.user_);
      std::swap(is_borrowed_, other.is_borrowed_);
      return *this;
    }
    ~Place() {
      if (places_) places_->give_back(*this);
    }

   private:
    friend class Places;
    Place(Places* places, User* user) : places_(places), user_(user) {}
    Places* places_;
    User* user_;
    bool is_borrowed_ = false;
  };

  // To do something costly. Fails when the client has left, who gets no turn any more.
  [[nodiscard]] Result<Place> take();
  // The same for what must be done, whoever has left.
  [[nodiscard]] Place take_in_any_case();
  [[nodiscard]] std::optional<Place> take_if_free();
  // To have a thing that others need, too, such as a connection: its holder must not begin_long_wait(). None: the
  // deadline passed.
  [[nodiscard]] std::optional<Place> borrow(Deadline deadline);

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
    bool has_come = false;
  };

  std::optional<Place> wait(Deadline deadline, Client* client);
  User& find(const Caller& caller);
  bool may_have_one(const User& user) const;
  template <class Change>
  void change(User& user, const Change& change);
  void give_to(User& user);
  void serve_next();
  void give_back(const Place& place);

  const Numbers numbers_;
  std::mutex mutex_;
  size_t taken_ = 0;
  uint64_t turns_ = 0;                        // counted for Rank::since
  std::map<std::string, Address> addresses_;  // which hold a place or wait for one
  std::map<Rank, Address*> waiting_;
};

}  // namespace runtime
