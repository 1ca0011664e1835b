#pragma once
#include "lib/mysql/mysql.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

struct UserBadgeForList {
  std::string slug;
  std::string title;
  std::string description;
  std::string image_url;
  DateTime granted_at;
};
// If a badge was granted twice, it is listed twice.
Result<std::vector<UserBadgeForList>, DatabaseError> list_user_badges(Transactor db, const UserToken& user);

}  // namespace mysql_queries
