/*
 * Renders a router error as text; the opening words are looked up by the kind's numeric value, so
 * the table must keep the enum's order.
 */
#include "api_clients/zentile/zentile_router/router_error.h"

std::string ZentileRouterError::display() const {
  static constexpr auto beginnings = words("Client error", "Client error", "Download error", "Unsupported model",
                                           "Unsupported provider/model (for new API during migration)", "Invalid input",
                                           "Unusable prompt", "Provider error", "Provider billing error");
  // Stops the build if a tenth kind is added without words here; it can't notice a changed order.
  static_assert(!reflect::has_name<static_cast<Kind>(beginnings.size())>(), "a beginning for each kind");
  return fmt::format("{}: {}", beginnings[static_cast<size_t>(kind)], message);
}
