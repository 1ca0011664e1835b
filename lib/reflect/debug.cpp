/*
 * Turns values into log text by walking their Type, and holds the helpers for numbers, names and
 * field tables that such descriptions need. Printer appends to one string and recurses through
 * value() for nested types. Its room is a soft limit: text() and next() stop adding content once
 * the string is full, but closing quotes and brackets still follow, so the result can be slightly
 * longer. The public functions differ only in the room they give.
 */
#include "lib/reflect/type.h"
#include "lib/text/text.h"
#include "lib/time/time.h"

namespace reflect {

// Splits the text of spelled_values() into names. It depends on the compiler:
//   … Values = {Visibility::Public, Visibility::Hidden}; …
//   … Values = <Visibility::Public, Visibility::Hidden>]
std::vector<std::string_view> split_names(std::string_view text, size_t count) {
  // "Values = " has 9 characters, and the tenth skipped is the opening bracket. The names returned
  // are views into `text`, so its characters must outlive them.
  text = text.substr(text.find("Values = ") + 10);
  text = text.substr(0, text.find_first_of("};]"));  // "<unnamed>::Side::Left, <unnamed>::Side::Right"
  if (text.ends_with('>')) text.remove_suffix(1);    // clang writes a bracket around them
  std::vector<std::string_view> names;
  names.reserve(count);
  while (names.size() < count) {
    auto value = text.substr(0, text.find(','));
    names.push_back(value.substr(value.rfind(':') + 1));
    // Skips the value and the ", " after it. The last value has no separator, so the minimum keeps
    // the step within the text.
    text.remove_prefix(std::min(text.size(), value.size() + 2));
  }
  return names;
}

// Widens with the sign kept: a single byte 0xFF gives -1 here, but 255 in read_unsigned().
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
  // Higher bytes are dropped silently: 300 stored in one byte becomes 44. The caller has to check
  // the range first.
  std::memcpy(value, &number, type.size);  // little-endian, so the low bytes come first
}

bool write_finite_real(const Type& type, void* value, double number) {
  // The value is overwritten even when the result is false. 1e39 is finite as a double but becomes
  // infinity here.
  if (type.size == 4) return std::isfinite(*static_cast<float*>(value) = static_cast<float>(number));
  return std::isfinite(*static_cast<double*>(value) = number);
}

std::string one_of(std::span<const std::string_view> words) {
  auto ticked = [](std::string_view word) { return fmt::format("`{}`", word); };
  if (words.size() == 1) return ticked(words[0]);
  if (words.size() == 2) return ticked(words[0]) + " or " + ticked(words[1]);
  // These are 7 characters, so a longer `out` already contains a word and the next one needs a
  // comma.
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
      // Offsets in a group count from the group's start: a field at 8 in a group at 16 ends up at
      // 24. One level is enough, because fields_of() has already flattened the group's own table.
      inner.offset += field.offset;
      flat.push_back(inner);
    }
  }
  return flat;
}

namespace {

// Prints about `room` bytes at most, and "…" for what is left out.
class Printer {
 public:
  explicit Printer(size_t room) : room_(room) {}

  std::string take() { return std::move(out_); }

  void text(std::string_view text) {
    // Limits the source bytes, but escapes can make the output longer, so the loop also checks for
    // room. It stops only where a character begins, to keep UTF-8 sequences whole. Stray
    // continuation bytes never begin one, and for them this first limit is what ends the loop.
    auto shown = truncate_bytes(text, room_ - std::min(room_, out_.size()));
    out_ += '"';
    size_t i = 0;
    for (; i < shown.size() && !(is_full() && begins_character(shown[i])); ++i) character(shown[i]);
    out_ += i < text.size() ? "…\"" : "\"";
  }

  void value(const Type& type, const void* value) {
    switch (type.kind) {
      case Kind::Boolean: out_ += *static_cast<const bool*>(value) ? "true" : "false"; return;
      case Kind::Integer:
        out_ += type.is_signed ? std::to_string(read_signed(type, value)) : std::to_string(read_unsigned(type, value));
        return;
      case Kind::Real: out_ += real(type, value); return;
      case Kind::Text: return wrapped(type.name, [&] { text(*static_cast<const std::string*>(value)); });
      // The enumeration's value is itself the index into `names`, so the values must count up from
      // 0 without gaps.
      case Kind::Word: out_ += type.names[read_unsigned(type, value)]; return;
      case Kind::DateTime: out_ += format_rfc3339(*static_cast<const ::DateTime*>(value)); return;
      case Kind::Date: out_ += format_date(*static_cast<const ::Date*>(value)); return;
      case Kind::Optional:
        if (const void* element = type.get(value)) wrapped("Some", [&] { this->value(type.element(), element); });
        else out_ += "None";
        return;
      case Kind::List: return list(type, value);
      case Kind::Map: return map(type, value);
      case Kind::Record: return record(type, value);
      case Kind::Choice: return choice(type, value);
      case Kind::Custom: out_ += type.name; return;
    }
  }

 private:
  // UTF-8 continuation bytes have the form 10xxxxxx. Of the two bytes of "ü", C3 begins the
  // character and BC doesn't.
  static bool begins_character(char c) { return (c & 0xC0) != 0x80; }
  bool is_full() const { return out_.size() >= room_; }

  void character(char c) {
    switch (c) {
      case '"': out_ += "\\\""; return;
      case '\\': out_ += "\\\\"; return;
      case '\n': out_ += "\\n"; return;
      case '\r': out_ += "\\r"; return;
      case '\t': out_ += "\\t"; return;
      case '\0': out_ += "\\0"; return;
      default: break;
    }
    if (static_cast<unsigned char>(c) >= 0x20 && c != 0x7f) out_ += c;
    else fmt::format_to(std::back_inserter(out_), "\\u{{{:x}}}", static_cast<unsigned>(c));
  }

  static std::string real(const Type& type, const void* value) {
    if (type.size == 4) return fmt::format("{}", *static_cast<const float*>(value));
    auto text = fmt::format("{}", *static_cast<const double*>(value));
    // Looks for any one of these characters. "3" has none and becomes "3.0", while "1e+30", "inf"
    // and "nan" stay as they are.
    return text.find_first_of(".einf") == text.npos ? text + ".0" : text;
  }

  void wrapped(std::string_view name, auto&& content) {
    if (name.empty()) return content();
    out_.append(name).append("(");
    content();
    out_ += ')';
  }

  // Call this before each element of a list, a map or a record. Returns false if there is no room for it or any further
  // one.
  bool next(std::string_view separator) {
    out_ += separator;
    if (is_full()) out_ += "…";
    return !is_full();
  }

  void list(const Type& type, const void* value) {
    out_ += '[';
    // next() is called only if an element remains, so a list that just fits gets no "…".
    for (size_t i = 0, count = type.count(value); i < count && next(i ? ", " : ""); ++i)
      this->value(type.element(), type.at(value, i));
    out_ += ']';
  }

  void map(const Type& type, const void* value) {
    struct Context {
      Printer& printer;
      const Type& element;
      std::string_view separator = "";
      bool has_room = true;
    } context{*this, type.element()};
    out_ += '{';
    type.each(value, &context, [](void* p, std::string_view key, const void* element) {
      auto& [printer, type, separator, has_room] = *static_cast<Context*>(p);
      // each() can't be stopped early, so once the room is used up, the remaining entries are
      // visited but skipped. The context carries this state because the callback is a plain
      // function pointer.
      if (!has_room || !(has_room = printer.next(std::exchange(separator, ", ")))) return;
      printer.text(key);
      printer.out_ += ": ";
      printer.value(type, element);
    });
    out_ += '}';
  }

  void record(const Type& type, const void* value) {
    out_ += type.name;
    if (type.fields.empty()) return;
    // The first separator also opens the brace, so a record that is cut before its first field
    // still reads `Name { … }`.
    std::string_view separator = " { ";
    for (const Field& field : type.fields) {
      if (!next(std::exchange(separator, ", "))) break;
      out_.append(field.name).append(": ");
      this->value(field.type(), static_cast<const char*>(value) + field.offset);
    }
    out_ += " }";
  }

  void choice(const Type& type, const void* value) {
    size_t chosen = type.chosen(value);
    if (!type.alternatives[chosen]) out_ += type.words[chosen];
    else wrapped(type.words[chosen], [&] { this->value(type.alternatives[chosen](), type.content(value)); });
  }

  size_t room_;
  std::string out_;
};

std::string printed(const Type& type, const void* value, size_t room) {
  Printer printer(room);
  printer.value(type, value);
  return printer.take();
}

std::string quoted(std::string_view text, size_t room) {
  Printer printer(room);
  printer.text(text);
  return printer.take();
}

constexpr size_t longest_shown = 16'000;  // a line of the log can't be much longer

}  // namespace

std::string debug(const Type& type, const void* value) { return printed(type, value, longest_shown); }
// The text can't reach SIZE_MAX bytes, so is_full() stays false and nothing is left out.
std::string debug_in_full(const Type& type, const void* value) { return printed(type, value, SIZE_MAX); }

}  // namespace reflect

std::string quoted_text(std::string_view text) { return reflect::quoted(text, reflect::longest_shown); }
std::string quoted_in_full(std::string_view text) { return reflect::quoted(text, SIZE_MAX); }
