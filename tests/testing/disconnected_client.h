#pragma once
#include "lib/runtime/client.h"

// The work under way is done for him as long as this lives.
class ClientWhoHasLeft : public runtime::Client {
 public:
  ClientWhoHasLeft() { runtime::task_ties().client = this; }
  ~ClientWhoHasLeft() { runtime::task_ties().client = nullptr; }
  bool has_left() override { return true; }
};
