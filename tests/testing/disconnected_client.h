#pragma once
#include "lib/runtime/client.h"

// Makes the current task work for a client that has disconnected, as long as this object exists.
class DisconnectedClient : public runtime::Client {
 public:
  DisconnectedClient() { runtime::client_context().client = this; }
  ~DisconnectedClient() { runtime::client_context().client = nullptr; }
  bool has_disconnected() override { return true; }
};
