/*
 * Writes a NewValue as a bare JSON value and chooses the type to read by its first character, so
 * an int32_t written as 3 comes back as a float.
 */
#include "schema/database/mysql_queries/payloads/generic_inference_args.h"

#include "lib/json/json.h"

namespace mysql_queries {

void NewValue::write_json(json::Writer& writer) const {
  std::visit([&](const auto& value) { writer.value(value); }, static_cast<const variant&>(*this));
}

bool NewValue::read_json(json::Reader& reader) {
  switch (reader.peek()) {
    case '"': return reader.value(emplace<std::string>());
    case 't':
    case 'f': return reader.value(emplace<bool>());
    // Null, arrays and objects are rejected.
    case 'n':
    case '[':
    case '{': return reader.skip() && reader.fail("data did not match any variant of untagged enum NewValue");
    default: return reader.value(emplace<float>());
  }
}

}  // namespace mysql_queries
