/*
 * Sweeps expired login challenges at once and then 30 seconds after each sweep ends; a failure is
 * only logged, and the next round tries again.
 */
#include "lib/log/log.h"
#include "schema/database/mysql_queries/queries/user_login_challenges/user_login_challenges.h"
#include "service/web/lumora_web/threads/background_tasks.h"

void expire_login_challenges_regularly(const ServerState& state) {
  for (;; runtime::sleep_for(std::chrono::seconds(30))) {
    auto expired = mysql_queries::expire_login_challenges(state.mysql);
    if (!expired) log_warn("Login challenge expiration sweep failed: {}", expired.error().display());
  }
}
