#pragma once
// The pages from which visitors came to the site.
#include "lib/mysql/mysql.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

struct WebReferral {
  std::string url;  // at most 255 characters
  std::optional<std::string> domain;
  std::optional<std::string> utm_source, utm_medium, utm_campaign;  // also at most 255 characters
  std::string ip_address;
  AnonymousVisitorTrackingToken anonymous_visitor_token;
};
Result<void, DatabaseError> insert_web_referral(Transactor db, const WebReferral& referral);

}  // namespace mysql_queries
