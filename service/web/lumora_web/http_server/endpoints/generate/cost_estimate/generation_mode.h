#pragma once
// Reads the inputs from which a medium is made: {"type":"image_edit","count":3}, or the same values in a list. Only one
// of the types has a count. For the others, "count" is ignored.
#include "lib/json/json.h"

struct GenerationModeTypes {
  std::span<const std::string_view> words;
  std::string_view counted, counted_name;
};
bool read_generation_mode(json::Reader& reader, const GenerationModeTypes& types);

// Validates the value without storing it, because nothing uses it.
template <Enumeration Type, Type counted>
struct GenerationMode {
  bool read_json(json::Reader& reader) {
    return read_generation_mode(reader, {reflect::Words<Type>::words, to_str(counted), variant_name(counted)});
  }
};
