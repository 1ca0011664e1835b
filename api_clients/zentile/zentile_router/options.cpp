/*
 * Limits how many media one request generates.
 */
#include "api_clients/zentile/zentile_router/options.h"

namespace zentile_router {

RouterResult<uint16_t> pick_count(std::optional<uint16_t> count, uint16_t most, Strategy strategy,
                                  std::string_view field) {
  // An unset count doesn't equal zero, so only an explicit zero fails; an unset one becomes 1
  // below.
  if (count == 0) return impossible_order("Cannot request zero generations");
  if (count > most && strategy == Strategy::ErrorOut) return unsupported(field, fmt::to_string(*count));
  return std::min(count.value_or(1), most);
}

}  // namespace zentile_router
