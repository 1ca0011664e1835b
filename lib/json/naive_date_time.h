#pragma once
#include "lib/json/json.h"
#include "lib/time/time.h"

// A time that JSON shows without its zone, though it is UTC like any other: "2024-05-01T12:00:00".
struct NaiveDateTime {
  DateTime time;
  void write_json(json::Writer& writer) const {
    auto text = format_rfc3339(time);
    text.pop_back();
    writer.value(text);
  }
};
