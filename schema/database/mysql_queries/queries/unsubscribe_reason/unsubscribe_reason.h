#pragma once
// The reasons that users write when they cancel their subscription.
#include "lib/mysql/mysql.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

struct UnsubscribeReason {
  UserToken user_token;
  std::string feedback_reason;
  std::string ip_address;
};
Result<void> insert_unsubscribe_reason(Transactor db, const UnsubscribeReason& reason);

}  // namespace mysql_queries
