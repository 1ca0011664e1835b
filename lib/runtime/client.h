#pragma once
// What ties the work under way to others: who waits for its answer, what it has borrowed, and whether it may ask them.
#include "lib/runtime/fair_semaphore.h"

namespace runtime {

class Client {
 public:
  virtual bool has_disconnected() = 0;
  Parker status_changed;          // unparked when that may have changed
  bool work_was_skipped = false;  // some of the work was left out, for he had left

 protected:
  ~Client() = default;
};

// Unparks whenever the other side of a descriptor with a Watch has ended a direction, whatever its task does then.
void unpark_on_peer_shutdown(int descriptor, const Parker& parker);

// They go with the work into offload(), but not into a new task.
struct ClientContext {
  Client* client = nullptr;  // none: the work is our own, and goes on whoever leaves
  int held_resources = 0;    // things that others need, too: see long_wait.h
  std::optional<bool> may_call_third_parties =
      {};  // the answer for a stranger, once it was asked: see anonymous_callers.h
};
ClientContext& client_context();

// For work that is accepted, paid or about to be stored: from now on nothing of it is left out, whoever leaves.
inline void ignore_disconnect() { client_context().client = nullptr; }

// Fails when the client has left: what is under way for him needn't be finished.
Result<void> check_client_connected();
// Fails when some of the work was left out, for its client had left: nobody wants what would be stored or paid now.
Result<void> check_no_work_was_skipped();

// Like offload(), for work that gives a Result: it fails and isn't begun when the client leaves before it is his turn.
Result<std::optional<FairSemaphore::Permit>> acquire_offload_permit(Effort effort);
template <class Work>
auto offload_unless_disconnected(Effort effort, Work&& work) -> decltype(work()) {
  auto permit = TRY(acquire_offload_permit(effort));
  return offload(Effort::HasPermit, work);
}

}  // namespace runtime
