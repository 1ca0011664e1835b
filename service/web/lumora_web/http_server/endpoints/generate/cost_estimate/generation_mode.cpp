#include "service/web/lumora_web/http_server/endpoints/generate/cost_estimate/generation_mode.h"

using json::ReadError;

namespace {

struct TypeField {
  std::string type;
};
struct CountField {
  uint32_t count;
};

// Replaces the expected type at the end of a type error with `expected`. The original names a helper record of this
// file, which means nothing to clients.
ReadError expecting(std::string_view expected, ReadError error) {
  if (error.message.starts_with("invalid type"))
    error.message.replace(error.message.rfind(", expected "), std::string::npos,
                          fmt::format(", expected {}", expected));
  return error;
}

Result<size_t, ReadError> index_of(std::string_view type, const GenerationModeTypes& types) {
  auto word = std::ranges::find(types.words, type);
  if (word == types.words.end())
    return fail(ReadError{fmt::format("unknown variant `{}`, expected {}", type, reflect::one_of(types.words))});
  return word - types.words.begin();
}

Result<size_t, ReadError> read_object(std::string_view text, const GenerationModeTypes& types) {
  auto field = json::read<TypeField>(text);
  if (!field)
    return fail(expecting(text.starts_with('{') ? "variant identifier" : "internally tagged enum GenerationMode",
                          field.error()));
  size_t index = TRY(index_of(field->type, types));
  if (field->type == types.counted) (void)TRY(json::read<CountField>(text));
  return index;
}

Result<size_t, ReadError> read_list(std::string_view text, const GenerationModeTypes& types) {
  auto values = TRY(json::read<std::vector<json::Raw>>(text));
  if (values.empty()) return fail(ReadError{"invalid length 0, expected internally tagged enum GenerationMode"});
  auto type = json::read<std::string>(values[0].text);
  if (!type) return fail(expecting("variant identifier", type.error()));
  size_t index = TRY(index_of(*type, types));
  if (*type != types.counted) return index;
  if (values.size() != 2)
    return fail(ReadError{fmt::format("invalid length {}, expected struct variant GenerationMode::{} with 1 element",
                                      values.size() - 1, types.counted_name)});
  (void)TRY(json::read<uint32_t>(values[1].text));
  return index;
}

}  // namespace

std::optional<size_t> read_generation_mode(json::Reader& reader, const GenerationModeTypes& types) {
  std::string_view text;
  if (!reader.skip(&text)) return std::nullopt;
  auto index = text.starts_with('[') ? read_list(text, types) : read_object(text, types);
  if (index) return *index;
  reader.fail(index.error().message);
  return std::nullopt;
}
