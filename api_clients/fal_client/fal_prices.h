#pragma once
// Building blocks for the price functions of the rows in fal_models. These functions return cents.
#include "api_clients/fal_client/fal_input.h"

namespace fal_models {

template <uint64_t Cents>
uint64_t always(const FalInput&) {
  return Cents;
}

template <uint64_t Cents>
uint64_t per_image(const FalInput& input) {
  return Cents * input.get_number("num_images").value_or(1);
}

inline bool is(const FalInput& input, std::string_view field, std::string_view word) {
  return input.get(field) == word;
}

// The price per second, in tenths of a cent. The price with sound applies unless generate_audio is false.
struct SecondRate {
  uint64_t with_sound, silent = with_sound;
};
inline uint64_t per_second(const FalInput& input, uint64_t usual_seconds, SecondRate rate) {
  uint64_t tenths = is(input, "generate_audio", "false") ? rate.silent : rate.with_sound;
  return (tenths * input.get_number("duration").value_or(usual_seconds) + 9) / 10;
}

}  // namespace fal_models
