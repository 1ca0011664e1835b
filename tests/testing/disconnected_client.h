#pragma once
#include "lib/runtime/client.h"

// The work under way is done for him as long as this lives.
class DisconnectedClient : public runtime::Client {
 public:
  DisconnectedClient() { runtime::client_context().client = this; }
  ~DisconnectedClient() { runtime::client_context().client = nullptr; }
  bool has_disconnected() override { return true; }
};
