#include "tests/testing/support.h"

#include "lib/runtime/runtime.h"

void on_loop_and_thread(const std::function<void()>& body) {
  runtime::Loop loop;
  loop.spawn(body);
  loop.stop();
  loop.run();
  body();
}
