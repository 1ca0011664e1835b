#pragma once
// What a medium is made from: {"type":"image_edit","count":3}, or the same values in a list. Only one type counts
// something; with the others a count means nothing.
#include "lib/json/json.h"

struct GenerationModeTypes {
  std::span<const std::string_view> words;
  std::string_view counted, counted_name;
};
bool read_generation_mode(json::Reader& reader, const GenerationModeTypes& types);

// Checked, not kept: nobody asks for it.
template <Enumeration Type, Type counted>
struct GenerationMode {
  bool read_json(json::Reader& reader) {
    return read_generation_mode(reader, {reflect::Words<Type>::words, to_str(counted), variant_name(counted)});
  }
};
