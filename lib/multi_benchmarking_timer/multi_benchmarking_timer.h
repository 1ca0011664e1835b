#pragma once
#include <chrono>
#include <string>
#include <string_view>
#include <vector>

#include "lib/http/headers.h"

// Measures how long the steps of a request take:
//   auto user = timer.time_section("session checker", [&] { return ...; });
class MultiBenchmarkingTimer {
 public:
  template <class Step>
  auto time_section(std::string name, Step&& step) {
    struct Recorder {  // a destructor also works for a step that returns void
      MultiBenchmarkingTimer& timer;
      std::string name;
      Clock::time_point start = Clock::now();
      ~Recorder() { timer.sections_.push_back({std::move(name), Clock::now() - start}); }
    } recorder{*this, std::move(name)};
    return step();
  }

  // Returns one header per section, such as "x-timing-session-checker: 1.234ms".
  std::vector<http::Header> section_timings_as_headers() const;

 private:
  using Clock = std::chrono::steady_clock;
  struct Section {
    std::string name;
    Clock::duration duration;
  };
  std::vector<Section> sections_;
};
