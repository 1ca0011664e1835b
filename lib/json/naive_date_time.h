#pragma once
#include "lib/json/json.h"
#include "lib/time/time.h"

// A UTC time that is written to JSON without its time zone: "2024-05-01T12:00:00".
struct NaiveDateTime {
  using SameJson = std::string;
  DateTime time;
  void write_json(json::Writer& writer) const {
    auto text = format_rfc3339(time);
    text.pop_back();
    writer.value(text);
  }
};
