#pragma once
// Receives the alerts of a program that a test has started.
#include "tests/testing/eventually.h"
#include "tests/testing/running_program.h"
#include "tests/testing/stand_in.h"

class Alerts {
 public:
  Alerts() { rootly_.answer("POST", "/v1/alerts", {.status = 201}); }

  // Returns the program's settings together with those that make it send its alerts here.
  Settings added_to(Settings settings) const {
    settings.insert(settings.end(),
                    {{"ENABLE_PAGING", "true"}, {"ROOTLY_API_KEY", "key"}, {"ROOTLY_API_URL", rootly_.url()}});
    return settings;
  }
  // Waits for an alert that contains the text, and returns its body, or an empty string if none arrives.
  std::string wait_for(std::string_view text) const {
    std::string found;
    eventually([&] {
      for (const auto& request : rootly_.requests())
        if (found.empty() && request.body.contains(text)) found = request.body;
      return !found.empty();
    });
    return found;
  }

 private:
  StandIn rootly_;
};
