#pragma once
#include "schema/database/mysql_queries/queries/users/user_subscriptions/user_subscriptions.h"

namespace mysql_queries {

// Whether what is stored of that subscription tells of a later period than the row.
Result<bool, DatabaseError> is_in_later_billing_period(Transactor db, const UpsertUserSubscription& row);

}  // namespace mysql_queries
