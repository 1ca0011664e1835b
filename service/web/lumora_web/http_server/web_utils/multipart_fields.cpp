/*
 * Checks the size of uploaded files and reads text fields, keeping a missing value (nullopt) apart
 * from an invalid one (an error).
 */
#include "service/web/lumora_web/http_server/web_utils/multipart_fields.h"

#include "lib/log/log.h"
#include "lib/reflect/words.h"
#include "lib/text/utf8.h"

Result<std::optional<http::FormPart>> checked_multipart_file(http::FormPart part) {
  constexpr uint64_t fewest = 10, most = 10'737'418'240;
  // Must precede the check for too few bytes: 0 bytes mean that no file was chosen, while 1 to 9
  // are an error. Exactly 10 bytes and exactly 10 GiB are accepted.
  if (part.size == 0) return std::nullopt;
  if (part.size < fewest) {
    log_warn("Bytes of upload too few: {}", part.size);
    return fail("Too few bytes");
  }
  if (part.size > most) {
    log_warn("Bytes of upload too much: {}", part.size);
    return fail("Too many bytes");
  }
  return part;
}

Result<std::optional<std::string>> read_multipart_field_as_text(const http::FormPart& part) {
  auto text = TRY(part.read());
  if (!is_utf8(text)) return fail("The field " + quoted_text(part.name) + " is not valid UTF-8");
  if (text.empty() || text == "undefined" || text == "none") return std::nullopt;
  return text;
}
