#pragma once
// Checks that the event loop's other tasks continue while a large amount of data is read or written:
//
//   EXPECT_TRUE(other_tasks_run_during([&] { json::write(std::vector<BlockingValue>(2000)); }));
#include <atomic>
#include <thread>

#include "lib/json/json.h"
#include "lib/runtime/runtime.h"

// Blocks the thread that reads or writes it until another task has run.
struct BlockingValue {
  void write_json(json::Writer& writer) const {
    wait();
    writer.raw("0");
  }
  bool read_json(json::Reader& reader) {
    wait();
    return reader.skip();
  }

  static void wait() {
    is_waited_for = true;
    while (!another_went_on && runtime::Clock::now() < deadline)
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    if (!another_went_on) waited_in_vain = true;
  }
  static inline std::atomic<bool> is_waited_for, another_went_on, waited_in_vain;
  static inline runtime::Deadline deadline;
};

inline bool other_tasks_run_during(const std::function<void()>& work) {
  using Value = BlockingValue;
  Value::is_waited_for = Value::another_went_on = Value::waited_in_vain = false;
  Value::deadline = runtime::after(std::chrono::seconds(30));
  runtime::Loop loop;
  loop.spawn(work);
  loop.spawn([] {
    while (!Value::is_waited_for && runtime::Clock::now() < Value::deadline)
      runtime::sleep_for(std::chrono::milliseconds(1));
    Value::another_went_on = true;
  });
  loop.stop();
  loop.run();
  return Value::is_waited_for && !Value::waited_in_vain;
}
