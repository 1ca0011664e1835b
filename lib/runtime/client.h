#pragma once
// What ties the work under way to others: who waits for its answer, what it has borrowed, and whether it may ask them.
#include "lib/runtime/fair_semaphore.h"

namespace runtime {

class Client {
 public:
  virtual bool has_left() = 0;
  Parker news;                     // unparked when that may have changed
  bool has_lost_his_turn = false;  // some of the work was left out, for he had left

 protected:
  ~Client() = default;
};

// Unparks whenever the other side of a descriptor with a Watch has ended a direction, whatever its task does then.
void unpark_at_end(int descriptor, const Parker& parker);

// They go with the work into offload(), but not into a new task.
struct Ties {
  Client* client = nullptr;                 // none: the work is our own, and goes on whoever leaves
  int borrowed = 0;                         // things that others need, too: see long_wait.h
  std::optional<bool> may_ask_others = {};  // the answer for a stranger, once it was asked: see anonymous_callers.h
};
Ties& task_ties();

// For work that is accepted, paid or about to be stored: from now on nothing of it is left out, whoever leaves.
inline void finish_whoever_leaves() { task_ties().client = nullptr; }

// Fails when the client has left: what is under way for him needn't be finished.
Result<void> check_client_is_there();
// Fails when some of the work was left out, for its client had left: nobody wants what would be stored or paid now.
Result<void> check_client_had_his_turns();

// Like offload(), for work that gives a Result: it fails and isn't begun when the client leaves before it is his turn.
Result<std::optional<Places::Place>> take_turn(Effort effort);
template <class Work>
auto offload_for_client(Effort effort, Work&& work) -> decltype(work()) {
  auto turn = TRY(take_turn(effort));
  return offload(Effort::HasPermit, work);
}

}  // namespace runtime
