#include "service/web/lumora_web/threads/background_tasks.h"

#include <list>

#include "lib/log/log.h"
#include "service/plugins/billing_zentile/billing_action_fulfillment/billing_actions.h"
#include "service/web/lumora_web/http_server/wallets/wallet_charge.h"
#include "service/web/lumora_web/state/stripe_accounts.h"

using namespace std::chrono_literals;

// Returns an event loop that is never destroyed, because events that its tasks wait for may still occur while the
// process ends.
static runtime::Loop& new_loop() {
  static auto& loops = *new std::list<runtime::Loop>;
  return loops.emplace_back();
}

// Without this, a wrong address would be noticed only when results that were paid for are rejected.
static void check_fal_webhook_keys(const ServerState& state) {
  if (state.fal.webhook_url == "") return;  // nothing is ordered at fal
  if (auto checked = state.fal_webhook_keys.check_address(); !checked)
    log_error("All results of fal are rejected until its keys can be fetched from FAL_WEBHOOK_KEYS_URL: {}",
              checked.error().display());
}

BackgroundTasks::BackgroundTasks(const ServerState& state) : state_(state), metrics_(state.metrics), loop_(new_loop()) {
  loop_.spawn([&state] { expire_login_challenges_regularly(state); });
  loop_.spawn([&state] { state.pager.run_worker(); });
  loop_.spawn([&state] { check_database_health(state); });
  loop_.spawn([&state] { poll_ip_bans(state); });
  loop_.spawn([&state] { poll_model_token_info(state); });
  loop_.spawn([&state] {
    for (;; runtime::sleep_for(1s)) retry_owed_refunds(state);
  });
  loop_.spawn([&state] { check_fal_webhook_keys(state); });
  loop_.spawn([&state] {
    for (;; runtime::sleep_for(10min)) refill_yearly_plans(state.mysql, state.stripe->zentile.catalogue);
  });
  loop_.spawn([this] {
    metrics_.run_worker();
    metrics_sent_.unpark();
  });
  thread_ = std::thread([this] { loop_.run(); });
}

BackgroundTasks::~BackgroundTasks() {
  log_info("Signaling metrics worker to drain before exit.");
  metrics_.drain();
  if (!metrics_sent_.park(runtime::after(12s))) log_warn("The last metrics could not be sent before the shutdown.");
  loop_.abandon();
  thread_.join();
  give_up_owed_refunds(state_);
}
