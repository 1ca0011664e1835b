/*
 * Takes the host from the first "host=" in the Forwarded headers, else from X-Forwarded-Host, else
 * from Host, and returns an empty text if there is none.
 */
#include "service/web/lumora_web/http_server/requests/requested_host.h"

#include <ranges>

#include "lib/text/text.h"

std::string_view requested_host(const http::Request& request) {
  constexpr std::string_view key = "host=";
  for (auto header : request.headers.all("Forwarded"))
    for (auto proxy : comma_separated(header))
      for (auto part : std::views::split(proxy, ';')) {
        auto pair = trim({part.begin(), part.end()});
        if (!http::equals_ignoring_case(pair.substr(0, key.size()), key)) continue;
        pair.remove_prefix(key.size());
        // The search for the closing quote starts behind the opening one, and its position less 1
        // is the length.
        return pair.starts_with('"') ? pair.substr(1, pair.find('"', 1) - 1) : pair;
      }
  if (auto header = request.header("X-Forwarded-Host")) return trim(header->substr(0, header->find(',')));
  return request.header("Host").value_or("");
}
