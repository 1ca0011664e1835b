/*
 * Reads a caller's key from the value of an Authorization header and makes new keys. Parsing looks
 * only at the scheme and the blanks around the key, so a wrong key is still returned and must be
 * checked by the caller.
 */
#include "lib/zentile_api_key/zentile_api_key.h"

#include "lib/http/headers.h"
#include "lib/random/random.h"
#include "lib/text/text.h"

static bool is_scheme(std::string_view word) {
  return http::equals_ignoring_case(word, "key") || http::equals_ignoring_case(word, "bearer");
}

std::optional<ZentileApiKey> ZentileApiKey::parse_from_authorization_header_value(std::string_view value) {
  auto text = trim(value);
  auto gap = text.find_first_of(" \t");
  auto first_word = text.substr(0, gap);
  if (gap == text.npos) {
    // A scheme without a key is no key. "BEARER " ends up here as well, because its blank has been
    // trimmed.
    if (text.empty() || is_scheme(text)) return std::nullopt;
    return ZentileApiKey(std::string(text));
  }
  if (!is_scheme(first_word)) return std::nullopt;
  // The text was trimmed before, so something other than blanks follows the gap. Blanks inside the
  // key stay: "KEY a b" gives "a b".
  return ZentileApiKey(std::string(trim(text.substr(gap))));
}

// Shows enough to distinguish keys, but never more than a quarter of one.
std::string ZentileApiKey::redacted() const { return text_.substr(0, std::min<size_t>(text_.size() / 4, 16)) + "..."; }

// The marker has 12 characters, so a new key has 52.
std::string generate_api_key() { return std::string(api_key_marker) + crockford_entropy_lower(40); }
