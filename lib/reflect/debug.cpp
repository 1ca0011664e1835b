#include "lib/reflect/type.h"
#include "lib/time/time.h"

std::string quoted_text(std::string_view text) {
  std::string out = "\"";
  for (char c : text) {
    switch (c) {
      case '"': out += "\\\""; break;
      case '\\': out += "\\\\"; break;
      case '\n': out += "\\n"; break;
      case '\r': out += "\\r"; break;
      case '\t': out += "\\t"; break;
      case '\0': out += "\\0"; break;
      default:
        if (static_cast<unsigned char>(c) < 0x20 || c == 0x7f)
          out += fmt::format("\\u{{{:x}}}", static_cast<unsigned>(c));
        else out += c;
    }
  }
  return out + '"';
}

namespace reflect {

// "… Values = {Visibility::Public, Visibility::Hidden}; …" from one compiler, "…<Visibility::Public, …>]" from another.
std::vector<std::string_view> split_names(std::string_view text, size_t count) {
  text = text.substr(text.find("Values = ") + 10);
  text = text.substr(0, text.find_first_of("};]"));  // "<unnamed>::Side::Left, <unnamed>::Side::Right"
  if (text.ends_with('>')) text.remove_suffix(1);    // clang's bracket around them
  std::vector<std::string_view> names;
  names.reserve(count);
  while (names.size() < count) {
    auto value = text.substr(0, text.find(','));
    names.push_back(value.substr(value.rfind(':') + 1));
    text.remove_prefix(std::min(text.size(), value.size() + 2));
  }
  return names;
}

int64_t read_signed(const Type& type, const void* value) {
  switch (type.size) {
    case 1: return *static_cast<const int8_t*>(value);
    case 2: return *static_cast<const int16_t*>(value);
    case 4: return *static_cast<const int32_t*>(value);
    default: return *static_cast<const int64_t*>(value);
  }
}

uint64_t read_unsigned(const Type& type, const void* value) {
  switch (type.size) {
    case 1: return *static_cast<const uint8_t*>(value);
    case 2: return *static_cast<const uint16_t*>(value);
    case 4: return *static_cast<const uint32_t*>(value);
    default: return *static_cast<const uint64_t*>(value);
  }
}

void write_integer(const Type& type, void* value, uint64_t number) {
  std::memcpy(value, &number, type.size);  // little-endian, so the low bytes come first
}

bool write_finite_real(const Type& type, void* value, double number) {
  if (type.size == 4) return std::isfinite(*static_cast<float*>(value) = static_cast<float>(number));
  return std::isfinite(*static_cast<double*>(value) = number);
}

std::string one_of(std::span<const std::string_view> words) {
  auto ticked = [](std::string_view word) { return fmt::format("`{}`", word); };
  if (words.size() == 1) return ticked(words[0]);
  if (words.size() == 2) return ticked(words[0]) + " or " + ticked(words[1]);
  std::string out = "one of ";
  for (auto word : words) out += (out.size() > 7 ? ", " : "") + ticked(word);
  return out;
}

std::vector<Field> detail::with_groups_flattened(std::span<const Field> fields) {
  std::vector<Field> flat;
  for (const Field& field : fields) {
    if (!field.type().is_flattened) {
      flat.push_back(field);
      continue;
    }
    for (Field inner : field.type().fields) {
      inner.offset += field.offset;
      flat.push_back(inner);
    }
  }
  return flat;
}

static std::string debug_record(const Type& type, const void* value) {
  std::string out(type.name);
  const char* start = " { ";
  for (const Field& field : type.fields) {
    out += start;
    out += field.name;
    out += ": ";
    out += debug(field.type(), static_cast<const char*>(value) + field.offset);
    start = ", ";
  }
  return type.fields.empty() ? out : out + " }";
}

static std::string debug_real(double number) {
  auto text = fmt::format("{}", number);
  return text.find_first_of(".einf") == text.npos ? text + ".0" : text;
}

std::string debug(const Type& type, const void* value) {
  switch (type.kind) {
    case Kind::Boolean: return *static_cast<const bool*>(value) ? "true" : "false";
    case Kind::Integer:
      return type.is_signed ? std::to_string(read_signed(type, value)) : std::to_string(read_unsigned(type, value));
    case Kind::Real:
      return type.size == 4 ? fmt::format("{}", *static_cast<const float*>(value))
                            : debug_real(*static_cast<const double*>(value));
    case Kind::Text: {
      auto text = quoted_text(*static_cast<const std::string*>(value));
      return type.name.empty() ? text : fmt::format("{}({})", type.name, text);
    }
    case Kind::Word: return std::string(type.names[read_unsigned(type, value)]);
    case Kind::DateTime: return format_rfc3339(*static_cast<const ::DateTime*>(value));
    case Kind::Date: return format_date(*static_cast<const ::Date*>(value));
    case Kind::Optional: {
      const void* element = type.get(value);
      return element ? fmt::format("Some({})", debug(type.element(), element)) : "None";
    }
    case Kind::List: {
      std::string out = "[";
      for (size_t i = 0, count = type.count(value); i < count; ++i)
        out += (i ? ", " : "") + debug(type.element(), type.at(value, i));
      return out + "]";
    }
    case Kind::Map: {
      struct Context {
        const Type& element;
        std::string out;
      } context{type.element(), "{"};
      type.each(value, &context, [](void* p, std::string_view key, const void* element) {
        auto& context = *static_cast<Context*>(p);
        if (context.out.size() > 1) context.out += ", ";
        context.out += quoted_text(key) + ": " + debug(context.element, element);
      });
      return context.out + "}";
    }
    case Kind::Record: return debug_record(type, value);
    case Kind::Choice: {
      size_t chosen = type.chosen(value);
      std::string tag(type.words[chosen]);
      return type.alternatives[chosen]
                 ? fmt::format("{}({})", tag, debug(type.alternatives[chosen](), type.content(value)))
                 : tag;
    }
    case Kind::Custom: return std::string(type.name);
  }
  return {};
}

}  // namespace reflect
