#pragma once
// The URL of a database, such as
// mysql://user:password@host:port/database?ssl-mode=VERIFY_IDENTITY&ssl-ca=/etc/ssl/database.pem
#include "lib/url_utils/service_url.h"

namespace mysql {

// Each mode requires more than the previous one. If there is an `ssl_ca`, Preferred and Required also verify that the
// certificate is from one of its authorities.
enum class SslMode : uint8_t {
  Disabled,
  Preferred,       // TLS if the server supports it
  Required,        // TLS, with any certificate unless there is an `ssl_ca`
  VerifyCa,        // a certificate from a trusted authority
  VerifyIdentity,  // a certificate from a trusted authority for the URL's host
};

struct DatabaseUrl {
  ServiceUrl server;
  SslMode ssl_mode = SslMode::Preferred;
  std::optional<std::string> ssl_ca = {};  // a file with the authorities to trust instead of the system's
};

Result<DatabaseUrl> parse_database_url(std::string_view url);

}  // namespace mysql
