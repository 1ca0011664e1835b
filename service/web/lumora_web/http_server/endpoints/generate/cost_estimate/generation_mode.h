#pragma once
// Reads the inputs from which a medium is made: {"type":"image_edit","count":3}, or the same values in a list. Only one
// of the types has a count. For the others, "count" is ignored.
#include "lib/json/json.h"

struct GenerationModeTypes {
  std::span<const std::string_view> words;
  std::string_view counted, counted_name;
};
// Returns the index of the type, or nullopt if the value is invalid.
std::optional<size_t> read_generation_mode(json::Reader& reader, const GenerationModeTypes& types);

template <Enumeration Type>
struct GenerationModeFields {
  Type type;
  std::optional<uint32_t> count;
};

// Stores only the type. The count is validated, but nothing uses it.
template <Enumeration Type, Type counted>
struct GenerationMode {
  using SameJson = GenerationModeFields<Type>;
  Type type;

  bool read_json(json::Reader& reader) {
    auto index = read_generation_mode(reader, {reflect::Words<Type>::words, to_str(counted), variant_name(counted)});
    if (index) type = static_cast<Type>(*index);
    return index.has_value();
  }
};
