#pragma once
#include <cstdint>

// Returns the largest number of decoder steps that the sidecar may use, for a job's max_duration_seconds.
constexpr uint32_t seconds_to_decoder_steps(int32_t seconds) {
  if (seconds == -1) return 12000;
  if (seconds < 20 || seconds > 600) return 1000;
  if (seconds <= 30) return 3000;
  if (seconds <= 60) return 6000;
  return seconds <= 120 ? 12000 : 25000;
}
