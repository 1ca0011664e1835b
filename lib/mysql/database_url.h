#pragma once
// mysql://user:password@host:port/database?ssl-mode=VERIFY_IDENTITY&ssl-ca=/etc/ssl/database.pem
#include "lib/url_utils/service_url.h"

namespace mysql {

// Each asks for more than the one before.
enum class SslMode : uint8_t {
  Disabled,
  Preferred,       // TLS where the server offers it
  Required,        // TLS, with whomever
  VerifyCa,        // and a certificate of a trusted authority
  VerifyIdentity,  // that is made out to the URL's host
};

struct DatabaseUrl {
  ServiceUrl server;
  SslMode ssl_mode = SslMode::Preferred;
  std::optional<std::string> ssl_ca = {};  // the file of the authorities to trust in place of the system's
};

Result<DatabaseUrl> parse_database_url(std::string_view url);

}  // namespace mysql
