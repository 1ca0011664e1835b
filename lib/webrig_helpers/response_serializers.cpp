/*
 * Writes a NamedError for people and as JSON, in both cases with the text only if it has one.
 */
#include "lib/webrig_helpers/response_serializers.h"

std::string NamedError::display() const { return text ? name + "(" + quoted_text(*text) + ")" : name; }

// An empty text still counts as a text and gives an object, {"BadInput":""}, not the bare name.
void NamedError::write_json(json::Writer& writer) const {
  if (text) writer.value(std::map<std::string, std::string>{{name, *text}});
  else writer.value(name);
}
