#pragma once
// Connects the current task to the client that waits for its response, so that work can be skipped once that client has
// disconnected.
#include "lib/runtime/fair_semaphore.h"

namespace runtime {

class Client {
 public:
  virtual bool has_disconnected() = 0;
  Parker status_changed;          // unparked when the client may have disconnected
  bool work_was_skipped = false;  // because the client had disconnected

 protected:
  ~Client() = default;
};

// Unparks `parker` whenever the peer has shut down a direction of the connection, or the connection has failed,
// whatever the connection's task is doing then. The descriptor must have a Watch.
void unpark_on_peer_shutdown(int descriptor, const Parker& parker);

// The current task's client, and what the task holds or may do while it works for that client. offload() passes these
// values on, but a new task starts with the defaults.
struct ClientContext {
  Client* client = nullptr;  // null if there is none, or if the work must be completed even after it disconnects
  int held_resources = 0;    // such as connections from a pool: see long_wait.h
  // The rule's decision for an anonymous caller, once it is known: see anonymous_callers.h.
  std::optional<bool> may_call_third_parties = {};
};
ClientContext& client_context();

// Makes the current task complete its work even if the client disconnects. Call this once the work is accepted, paid
// for or about to be stored.
inline void ignore_disconnect() { client_context().client = nullptr; }

// Fails if the client has disconnected. The caller then skips the rest of the work.
Result<void> check_client_connected();
// Fails if some of the work was already skipped because the client had disconnected. Call this before you store or pay
// for a result, which would then be incomplete.
Result<void> check_no_work_was_skipped();

Result<std::optional<FairSemaphore::Permit>> acquire_offload_permit(Effort effort);
// Like offload(), for work that returns a Result. If the client disconnects before the work has started, this fails
// without starting it.
template <class Work>
auto offload_unless_disconnected(Effort effort, Work&& work) -> decltype(work()) {
  auto permit = TRY(acquire_offload_permit(effort));
  return offload(Effort::HasPermit, work);
}

}  // namespace runtime
