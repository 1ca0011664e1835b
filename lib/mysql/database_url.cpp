#include "lib/mysql/database_url.h"

#include <unistd.h>

#include "lib/reflect/words.h"
#include "lib/text/text.h"

namespace mysql {

constexpr auto words_of(SslMode) { return words("disabled", "preferred", "required", "verify_ca", "verify_identity"); }

Result<DatabaseUrl> parse_database_url(std::string_view url) {
  auto server = TRY(parse_service_url(url, "mysql", 3306, {"ssl-mode", "ssl-ca"}));
  DatabaseUrl database{.server = server};
  if (server.options.contains("ssl-mode")) {
    auto mode = from_str<SslMode>(to_ascii_lower(server.options["ssl-mode"]));
    if (!mode) return fail("the URL's ssl-mode must be DISABLED, PREFERRED, REQUIRED, VERIFY_CA or VERIFY_IDENTITY");
    database.ssl_mode = *mode;
  }
  if (server.options.contains("ssl-ca")) database.ssl_ca = server.options["ssl-ca"];
  if (database.ssl_ca && access(database.ssl_ca->c_str(), R_OK) != 0)
    return fail(fmt::format("can't read the file that the URL's ssl-ca names: {}", std::strerror(errno)));
  return database;
}

}  // namespace mysql
