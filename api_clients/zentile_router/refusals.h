/*
 * Builds the error texts shared by the image and video estimates, and checks the number of
 * generations asked for.
 */
#pragma once
// Why a generation can't be ordered, as clients read it.
#include "lib/reflect/words.h"

inline auto refuse_option(std::string_view value, std::string_view field) {
  return fail(fmt::format("Client error: Model does not support '{}' for field '{}'", value, field));
}

template <Enumeration Model>
auto refuse_model(std::string_view medium, Model model) {
  return fail(
      fmt::format("Unsupported provider/model (for new API during migration): {} generation for model `{}` is not "
                  "supported for provider Zentile",
                  medium, variant_name(model)));
}

// A missing count means one, while an explicit zero is an error, so callers can rely on at least
// 1.
inline Result<uint16_t> wanted_count(std::optional<uint16_t> count) {
  if (count == 0) return fail("Client error: Cannot request zero generations");
  return count.value_or(1);
}
