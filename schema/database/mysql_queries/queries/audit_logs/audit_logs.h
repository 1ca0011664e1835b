#pragma once
// A log of what users and staff did to entities.
#include "schema/database/mysql_queries/errors.h"
#include "schema/public/enums/logs.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

struct AuditLog {
  AuditLogEntityType entity_type;
  std::string entity_token;
  AuditLogEntityAction entity_action;
  std::optional<UserToken> maybe_actor_user_token;
  std::optional<AnonymousVisitorTrackingToken> maybe_actor_anonymous_visitor_token;
  bool is_actor_moderator;
  std::string actor_ip_address;
};
Result<AuditLogToken> insert_audit_log(Transactor db, const AuditLog& entry);

}  // namespace mysql_queries
