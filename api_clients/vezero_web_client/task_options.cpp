/*
 * Leaves empty options out of a request and turns amounts of credits into money. Both public price
 * functions go through cost_of(), which takes both of its arguments in hundredths of a credit, so
 * the cents can be rounded up and down in integer arithmetic.
 */
#include "api_clients/vezero_web_client/task_options.h"

reflect::OmitEmpty<VezeroUrls> unless_empty(VezeroUrls urls) {
  if (urls.empty()) return std::nullopt;
  return urls;
}

reflect::OmitEmpty<uint8_t> unless_single(uint8_t batch_count) {
  if (batch_count <= 1) return std::nullopt;
  return batch_count;
}

VezeroUrls frames_of(const std::optional<std::string>& start, const std::optional<std::string>& end) {
  VezeroUrls frames;
  if (start) frames.push_back(*start);
  if (end) frames.push_back(*end);
  return frames;
}

// Both arguments are in hundredths of a credit: the cost of a task, and how much a dollar buys.
static VezeroCostAmount cost_of(uint64_t amount, uint64_t per_dollar) {
  // For 18950 at 24316 per dollar, 1895000 / 24316 is about 77.93, so the ceiling is 78 cents and
  // the floor 77. An exact division makes them equal.
  return {.vezero_credits = amount / 100.0,
          .usd_cents_ceil = (amount * 100 + per_dollar - 1) / per_dollar,
          .usd_cents_floor = amount * 100 / per_dollar,
          .usd_cents_exact = amount * 100.0 / per_dollar};
}

VezeroCostAmount VezeroCostAmount::of_hundredths(uint64_t hundredths_of_credits, VezeroPricing pricing) {
  return cost_of(hundredths_of_credits, pricing == VezeroPricing::Standard ? 24316 : 19298);
}

VezeroCostAmount VezeroCostAmount::of_whole_credits(uint64_t credits) { return cost_of(credits * 100, 24300); }
