/*
 * Copies the list of banned addresses from the database into the shared ip_bans, again and again.
 */
#include "lib/log/log.h"
#include "schema/database/mysql_queries/queries/ip_bans/ip_bans.h"
#include "service/web/lumora_web/threads/background_tasks.h"

using namespace std::chrono_literals;

static Result<void> take_over_ip_bans(const ServerState& state) {
  IpSet addresses;
  for (auto& ban : TRY(mysql_queries::list_ip_bans(state.mysql))) addresses.insert(std::move(ban.ip_address));
  // TRY returns before this line if the query fails, so an error never replaces the bans with an
  // empty list.
  state.ip_bans.add_set("DYNAMIC_POLLING_IP_BAN_LIST", addresses);
  return {};
}

void poll_ip_bans(const ServerState& state) {
  for (;;) {
    auto taken = take_over_ip_bans(state);
    if (!taken) log_error("The list of IP bans could not be read: {}", taken.error().debug());
    // A failed read is retried after 30 seconds instead of five minutes.
    runtime::sleep_for(taken ? 300s : 30s);
  }
}
