/*
 * Parses JSON in one pass into a value whose layout is described at run time by a reflect::Type.
 * value() skips whitespace, picks a reader by the type's kind, and lists, maps, records and
 * choices call value() again for what they contain. They all move one shared cursor_. Each step
 * returns false at its first error, which is kept in error_ while the callers pass the false
 * upwards. Strings come back as views, which may point into a shared buffer, so a caller has to
 * use one before the next string is read.
 */
#include <bitset>
#include <charconv>

#include "lib/json/json.h"
#include "lib/json/unescaped_prefix.h"
#include "lib/reflect/numbers.h"
#include "lib/text/text.h"
#include "lib/text/utf8.h"
#include "lib/time/time.h"

namespace json {

using reflect::Field;
using reflect::Kind;
using reflect::Type;

// Limits the recursion of value(): a container that raises depth_ to this number is refused.
// skip() doesn't count towards it, because it keeps its open brackets in a string instead of
// recursing.
static constexpr int deepest = 128;

static bool is_digit(char c) { return c >= '0' && c <= '9'; }

// A number as it was written in the text.
struct Reader::Found {
  // `magnitude` holds the digits without the sign, so -5 is Negative with magnitude 5. For Real,
  // only `real` is meaningful.
  enum { Unsigned, Negative, Real } kind = Unsigned;
  uint64_t magnitude = 0;
  double real = 0;

  std::string text() const {
    if (kind == Unsigned) return fmt::format("integer `{}`", magnitude);
    if (kind == Negative) return fmt::format("integer `-{}`", magnitude);
    std::string out;
    write_real(out, real);
    return "floating point `" + out + "`";
  }
};

// The check for trailing characters runs only after a complete value. If reading fails, `value`
// may already be partly overwritten.
Result<void, ReadError> read_into(std::string_view text, const Type& type, void* value, size_t most_items) {
  Reader reader(text, most_items);
  if (reader.value(type, value) && reader.end()) return {};
  return std::unexpected(reader.take_error());
}

// ---- errors ----

// Usually, at_cursor() is for a wrong character that the cursor has already passed, and at_next() for one that peek()
// has only looked at. fail() is for valid JSON that doesn't fit its type. Such an error has no position until placed()
// sets it to the current one, at the latest after the surrounding list or object.

bool Reader::fail(std::string message) {
  // Clears the flag so that the next placed() on the way out gives this error its position.
  error_ = std::move(message);
  error_placed_ = false;
  return false;
}

bool Reader::syntax(std::string_view message, size_t position) {
  error_ = message;
  error_at_ = position;
  error_placed_ = true;
  return false;
}

// If the error has no position yet, sets it to the reader's current position.
bool Reader::placed(bool success) {
  // An error that already has a position keeps it, so the outer lists and objects can all pass
  // their result through here without moving an inner error.
  if (!success && !error_placed_) {
    error_at_ = cursor_;
    error_placed_ = true;
  }
  return success;
}

ReadError Reader::take_error() {
  auto before = text_.substr(0, error_at_);
  auto line_start = before.rfind('\n') + 1;  // 0 if there is none
  return {std::move(error_), 1 + static_cast<size_t>(std::count(before.begin(), before.end(), '\n')),
          before.size() - line_start};
}

// The position is fixed at once, so it is behind a string, number or literal that has been read,
// but in front of a list or object.
bool Reader::wrong(std::string_view what, std::string_view found, std::string_view expected) {
  return placed(fail(fmt::format("invalid {}: {}, expected {}", what, found, expected)));
}

// Reads the next value, which has the wrong type, and reports what it is.
bool Reader::unexpected(std::string_view expected) {
  // Returns false in every case. Scalars are read first, so if one is malformed, its syntax error
  // is reported instead of the wrong type.
  switch (char c = peek()) {
    case 'n': return literal("null") && wrong("type", "null", expected);
    case 't': return literal("true") && wrong("type", "boolean `true`", expected);
    case 'f': return literal("false") && wrong("type", "boolean `false`", expected);
    case '[': return wrong("type", "sequence", expected);
    case '{': return wrong("type", "map", expected);
    case '"': {
      std::string_view found;
      return string(found) && wrong("type", "string " + quoted_text(repeated_text(found)), expected);
    }
    default: {
      if (c != '-' && !is_digit(c)) return at_next("expected value");
      Found found;
      return number(found) && wrong("type", found.text(), expected);
    }
  }
}

// ---- characters, literals, strings, numbers ----

char Reader::peek() {
  // Skips whitespace but leaves the cursor on the character it returns. The result 0 can also be a
  // zero byte in the text, which is why callers compare cursor_ with the size to detect the end.
  while (cursor_ < text_.size()) {
    char c = text_[cursor_];
    if (c != ' ' && c != '\n' && c != '\t' && c != '\r') return c;
    ++cursor_;
  }
  return 0;
}

bool Reader::end() {
  peek();
  return cursor_ == text_.size() || at_next("trailing characters");
}

bool Reader::literal(std::string_view whole) {
  for (char wanted : whole) {
    // "nul" ends too early, while "nulx" fails just after the x. What follows a complete word is
    // left to the caller: in "nullx", the x is found by the next check.
    if (cursor_ == text_.size()) return at_cursor("EOF while parsing a value");
    if (text_[cursor_++] != wanted) return at_cursor("expected ident");
  }
  return true;
}

bool Reader::hex(unsigned& into) {
  // Moves to the end so that the error is reported there, not at the start of the incomplete
  // digits.
  if (cursor_ + 4 > text_.size()) {
    cursor_ = text_.size();
    return at_cursor("EOF while parsing a string");
  }
  const char* start = text_.data() + cursor_;
  cursor_ += 4;
  into = 0;
  auto [stop, error] = std::from_chars(start, start + 4, into, 16);
  // from_chars() also succeeds if only the first digits are valid. For "12G4" it stops at the G,
  // which only the comparison with `stop` reveals.
  return (error == std::errc() && stop == start + 4 && *start != '-') || at_cursor("invalid escape");
}

// For example, 0x20AC takes the third branch and becomes the bytes E2 82 AC. The caller has
// already combined or refused surrogates.
static void append_utf8(std::string& out, unsigned point) {
  if (point < 0x80) {
    out += static_cast<char>(point);
  } else if (point < 0x800) {
    out += static_cast<char>(0xC0 | point >> 6);
    out += static_cast<char>(0x80 | (point & 0x3F));
  } else if (point < 0x10000) {
    out += static_cast<char>(0xE0 | point >> 12);
    out += static_cast<char>(0x80 | (point >> 6 & 0x3F));
    out += static_cast<char>(0x80 | (point & 0x3F));
  } else {
    out += static_cast<char>(0xF0 | point >> 18);
    out += static_cast<char>(0x80 | (point >> 12 & 0x3F));
    out += static_cast<char>(0x80 | (point >> 6 & 0x3F));
    out += static_cast<char>(0x80 | (point & 0x3F));
  }
}

// Reads an escape, beginning after the backslash.
bool Reader::escape(std::string& into) {
  // The result is appended to `into`, after whatever the string has produced so far.
  if (cursor_ == text_.size()) return at_cursor("EOF while parsing a string");
  switch (text_[cursor_++]) {
    case '"': into += '"'; return true;
    case '\\': into += '\\'; return true;
    case '/': into += '/'; return true;
    case 'b': into += '\b'; return true;
    case 'f': into += '\f'; return true;
    case 'n': into += '\n'; return true;
    case 'r': into += '\r'; return true;
    case 't': into += '\t'; return true;
    case 'u': break;
    default: return at_cursor("invalid escape");
  }
  unsigned first, second;
  if (!hex(first)) return false;
  if (first >= 0xDC00 && first <= 0xDFFF) return at_cursor("lone leading surrogate in hex escape");
  if (first < 0xD800 || first > 0xDBFF) return append_utf8(into, first), true;
  if (text_.substr(cursor_, 2) != "\\u") return at_cursor("unexpected end of hex escape");
  cursor_ += 2;
  if (!hex(second)) return false;
  if (second < 0xDC00 || second > 0xDFFF) return at_cursor("lone leading surrogate in hex escape");
  // Each half carries ten bits: D83D and DE00 give 0x3D << 10 | 0x200 = 0xF600, and adding 0x10000
  // makes 0x1F600.
  append_utf8(into, 0x10000 + ((first - 0xD800) << 10 | (second - 0xDC00)));
  return true;
}

// Reads a string. The result is a view into the document, or into the reader's buffer if the string has escapes.
bool Reader::string(std::string_view& into) {
  // The cursor must be on the opening quote, which is stepped over without a check.
  size_t start = ++cursor_;
  bool copied = false, ascii = true;
  for (;;) {
    size_t run = cursor_;
    cursor_ += unescaped_prefix_length(text_.substr(cursor_), ascii);
    if (cursor_ == text_.size()) return at_cursor("EOF while parsing a string");
    char stop = text_[cursor_++];
    if (stop != '"' && stop != '\\')
      return at_cursor("control character (\\u0000-\\u001F) found while parsing a string");
    if (stop == '"' && !copied) {
      into = text_.substr(start, cursor_ - 1 - start);
      break;
    }
    // The buffer is emptied only at the first backslash, which also ends the validity of an
    // earlier view into it. From then on, each run and each escape is appended: a\nb is collected
    // as "a", a line break and "b".
    if (!copied) unescaped_.clear();
    copied = true;
    unescaped_ += text_.substr(run, cursor_ - 1 - run);
    if (stop == '"') {
      into = unescaped_;
      break;
    }
    if (!escape(unescaped_)) return false;
  }
  // UTF-8 is checked once for the whole string, and only if a run had a byte outside ASCII.
  // Escapes don't affect `ascii`, since append_utf8() adds complete sequences.
  return ascii || is_utf8(into) || at_cursor("invalid unicode code point");
}

// Skipped strings go through the same checks as others, including escapes and UTF-8.
bool Reader::skip_string() {
  std::string_view ignored;
  return string(ignored);
}

// Skips a number: [-]digits[.digits][e[+-]digits].
bool Reader::skip_number() {
  // Past the end this gives a zero byte, which is no digit, sign, point or exponent, so the checks
  // below need no bounds of their own.
  auto at = [&](size_t i) { return i < text_.size() ? text_[i] : '\0'; };
  auto digits = [&] {
    if (!is_digit(at(cursor_)))
      return cursor_ == text_.size() ? at_cursor("EOF while parsing a value") : at_next("invalid number");
    while (is_digit(at(cursor_))) ++cursor_;
    return true;
  };
  if (at(cursor_) == '-') ++cursor_;
  if (at(cursor_) == '0') {
    // A leading zero must stand alone: 0 and 0.5 are accepted, 01 is not.
    if (is_digit(at(++cursor_))) return at_next("invalid number");
  } else if (!digits()) {
    return false;
  }
  if (at(cursor_) == '.') {
    ++cursor_;
    if (!digits()) return false;
  }
  // The character after the number isn't judged here. Whoever reads on finds out whether it fits.
  if (at(cursor_) != 'e' && at(cursor_) != 'E') return true;
  ++cursor_;
  if (at(cursor_) == '+' || at(cursor_) == '-') ++cursor_;
  return digits();
}

bool Reader::number(Found& into) {
  size_t start = cursor_;
  if (!skip_number()) return false;
  auto text = text_.substr(start, cursor_ - start);
  bool negative = text[0] == '-';
  const char* digits = text.data() + negative;
  const char* stop = text.data() + text.size();
  auto whole = std::from_chars(digits, stop, into.magnitude);
  // An integer must use up all the digits, so 1.5 and 1e3 go on to be read as real. So do integers
  // that don't fit into 64 bits, and -0, whose sign an integer would lose.
  if (whole.ec == std::errc() && whole.ptr == stop && !(negative && into.magnitude > uint64_t(1) << 63) &&
      !(negative && into.magnitude == 0)) {
    into.kind = negative ? Found::Negative : Found::Unsigned;
    return true;
  }
  into.kind = Found::Real;
  if (std::from_chars(text.data(), stop, into.real).ec == std::errc()) return true;
  // Only strtod distinguishes a number that is too large from one that is too close to zero.
  into.real = std::strtod(std::string(text).c_str(), nullptr);
  // 1e400 becomes infinite and is refused, while 1e-400 becomes 0 and is accepted.
  return std::isfinite(into.real) || at_cursor("number out of range");
}

// ---- values ----

bool Reader::value(const Type& type, void* into) {
  // After this check, cursor_ is on an existing character. The functions below rely on that when
  // they look at text_[cursor_] directly.
  if (!peek() && cursor_ == text_.size()) return at_next("EOF while parsing a value");
  switch (type.kind) {
    case Kind::Boolean: return boolean(*static_cast<bool*>(into));
    case Kind::Integer: return integer(type, into);
    case Kind::Real: return real(type, into);
    case Kind::Text: return text(type, into);
    case Kind::DateTime:
    case Kind::Date: return text(type, into);
    case Kind::Word: return word(type, into);
    case Kind::List: return list(type, into);
    case Kind::Map: return map(type, into);
    case Kind::Record: return record(type, into);
    case Kind::Choice: return choice(type, into);
    case Kind::Optional:
      // No JSON value but null begins with n, so one character decides. The element is created
      // before it is read, because value() needs a place to write to.
      if (text_[cursor_] != 'n') return value(type.element(), type.emplace(into));
      type.clear(into);
      return literal("null");
    // A custom reader may fail without a position, so its error gets the current one here.
    case Kind::Custom: return placed(type.read_json(into, *this));
  }
  return false;
}

bool Reader::boolean(bool& into) {
  into = text_[cursor_] == 't';
  if (into) return literal("true");
  return text_[cursor_] == 'f' ? literal("false") : unexpected("a boolean");
}

// Gives names such as i32, u8 or f64: the size in bytes times 8, after a letter for the kind.
static std::string number_name(const Type& type) {
  return fmt::format("{}{}", type.kind == Kind::Real ? 'f' : type.is_signed ? 'i' : 'u', type.size * 8);
}

bool Reader::integer(const Type& type, void* into) {
  char c = text_[cursor_];
  if (c != '-' && !is_digit(c)) return unexpected(number_name(type));
  Found found;
  if (!number(found)) return false;
  // Real covers more than fractions here: 1.0, 1e3 and -0 are refused for an integer too.
  if (found.kind == Found::Real) return wrong("type", found.text(), number_name(type));
  // Shifts out the bits that the type lacks, and the sign bit. A signed byte gives a shift of 57
  // and a largest value of 127, an unsigned one 56 and 255. The negative side reaches one further,
  // to -128.
  uint64_t largest = ~uint64_t(0) >> (64 - type.size * 8 + type.is_signed);
  bool negative = found.kind == Found::Negative;
  if (negative ? !type.is_signed || found.magnitude > largest + 1 : found.magnitude > largest)
    return wrong("value", found.text(), number_name(type));
  // Negating an unsigned number wraps around: 5 becomes 2^64 - 5, which has the bits of -5 in
  // two's complement.
  reflect::write_integer(type, into, negative ? -found.magnitude : found.magnitude);
  return true;
}

bool Reader::real(const Type& type, void* into) {
  char c = text_[cursor_];
  if (c != '-' && !is_digit(c)) return unexpected(number_name(type));
  Found found;
  if (!number(found)) return false;
  // Integers are accepted for real fields. Above 2^53, the conversion may round them.
  double number = found.kind == Found::Real ? found.real : static_cast<double>(found.magnitude);
  if (found.kind == Found::Negative) number = -number;
  return reflect::write_finite_real(type, into, number) || at_cursor("number out of range");
}

bool Reader::text(const Type& type, void* into) {
  std::string_view found;
  if (text_[cursor_] != '"') return unexpected(type.kind == Kind::Text ? "a string" : "a date and time");
  if (!string(found)) return false;
  if (type.kind == Kind::Text) {
    // Copies the characters, because `found` is only a view into the document or the reader's
    // buffer.
    static_cast<std::string*>(into)->assign(found);
    return true;
  }
  if (type.kind == Kind::DateTime) {
    // If the text can't be parsed, the value in `into` stays as it was.
    auto time = parse_rfc3339(found);
    if (time) *static_cast<::DateTime*>(into) = *time;
    return time || placed(fail("input contains invalid characters"));
  }
  auto date = parse_date(found);
  if (date) *static_cast<::Date*>(into) = *date;
  return date || placed(fail("input contains invalid characters"));
}

bool Reader::unknown_variant(std::string_view found, std::span<const std::string_view> accepted) {
  return placed(
      fail(fmt::format("unknown variant `{}`, expected {}", repeated_text(found), reflect::one_of(accepted))));
}

// The index of the word is stored as the integer, just as write_to() uses the integer as an index,
// so the order of json_words must agree with the values. Older words are accepted as well and come
// last in the error message.
bool Reader::known_word(const Type& type, void* into) {
  std::string_view found;
  if (!string(found)) return false;
  for (size_t i = 0; i < type.json_words.size(); ++i)
    if (type.json_words[i] == found) return reflect::write_integer(type, into, i), true;
  std::vector<std::string_view> accepted(type.json_words.begin(), type.json_words.end());
  for (const auto& older : type.older_json_words) {
    if (older.word == found) return reflect::write_integer(type, into, older.value), true;
    accepted.push_back(older.word);
  }
  return unknown_variant(found, accepted);
}

// Reads "tag", or an object with the tag as its only key. `tag` reads the tag, and `content` reads the value after it.
template <class Tag, class Content>
bool Reader::tagged(bool& is_alone, Tag tag, Content content) {
  // Tells the caller which of the two forms it was. `content` isn't called for a tag that stands
  // alone.
  is_alone = text_[cursor_] == '"';
  if (is_alone) return tag();
  if (text_[cursor_] != '{') return at_next("expected value");
  ++cursor_;
  if (peek() != '"')
    return cursor_ == text_.size() ? at_next("EOF while parsing a value") : unexpected("variant identifier");
  if (!tag() || !colon()) return false;
  // unit() looks at text_[cursor_] without checking for the end, so this has to be done before
  // `content`.
  if (!peek() && cursor_ == text_.size()) return at_next("EOF while parsing a value");
  if (!content()) return false;
  // Only one key is allowed, so a comma here is an error.
  if (peek() == '}') return ++cursor_, true;
  return at_cursor(cursor_ == text_.size() ? "EOF while parsing an object" : "expected value");
}

// Lets {"tag":null} mean the same as "tag" if nothing belongs to the tag.
bool Reader::unit() { return text_[cursor_] == 'n' ? literal("null") : unexpected("unit"); }

bool Reader::word(const Type& type, void* into) {
  bool is_alone;
  return tagged(is_alone, [&] { return known_word(type, into); }, [&] { return unit(); });
}

bool Reader::choice(const Type& type, void* into) {
  if (++depth_ == deepest) return at_next("recursion limit exceeded");
  size_t chosen = 0;
  auto tag = [&] {
    std::string_view found;
    if (!string(found)) return false;
    // An unknown tag gives words.size(), which is refused before it can be used as an index into
    // `alternatives`.
    chosen = std::find(type.words.begin(), type.words.end(), found) - type.words.begin();
    return chosen < type.words.size() || unknown_variant(found, type.words);
  };
  auto content = [&] {
    // The alternative must be chosen first, since its content is read straight into the place that
    // this returns. An empty entry in `alternatives` means that the tag has no content, so only
    // null may follow.
    void* place = type.choose(into, chosen);
    return type.alternatives[chosen] ? value(type.alternatives[chosen](), place) : unit();
  };
  bool is_alone, success = tagged(is_alone, tag, content);
  --depth_;
  if (!success || !is_alone) return success;
  // A lone tag isn't enough if the alternative has content. For the others, choosing it completes
  // the value.
  if (type.alternatives[chosen]) return wrong("type", "unit variant", "newtype variant");
  type.choose(into, chosen);
  return true;
}

// ---- lists, maps, records ----

bool Reader::colon() {
  if (peek() == ':') return ++cursor_, true;
  return at_next(cursor_ == text_.size() ? "EOF while parsing an object" : "expected `:`");
}

// Returning true means only that there was no error; `found` says whether an element follows. In
// [1,2], the first call stops at 1, the second steps over the comma to 2, and the third leaves the
// cursor on the bracket for end_array().
bool Reader::next_element(bool& first, bool& found) {
  char c = peek();
  found = c != ']';
  if (!found) return true;
  if (cursor_ == text_.size()) return at_next("EOF while parsing a list");
  if (first) return first = false, true;
  if (c != ',') return at_next("expected `,` or `]`");
  ++cursor_;
  if (peek() == ']') return at_next("trailing comma");
  return cursor_ < text_.size() || at_next("EOF while parsing a value");
}

// Works like next_element(), but also reads the key. The colon and the value are left to the
// caller.
bool Reader::next_key(bool& first, bool& found, std::string_view& key) {
  char c = peek();
  found = c != '}';
  if (!found) return true;
  if (cursor_ == text_.size()) return at_next("EOF while parsing an object");
  if (!first) {
    if (c != ',') return at_next("expected `,` or `}`");
    ++cursor_;
    c = peek();
    if (c == '}') return at_next("trailing comma");
    if (cursor_ == text_.size()) return at_next("EOF while parsing a value");
  }
  first = false;
  return c == '"' ? string(key) : at_next("key must be a string");
}

// The allowance is shared by the lists and maps of the whole document, at any depth. Record fields
// and skipped values don't use it up.
bool Reader::next_item() { return items_left_-- > 0 || at_next("too many items"); }

// Reads the end of a list. If an element has failed, this only moves to the position at which that error is reported.
bool Reader::end_array(bool success) {
  char c = peek();
  if (c == ']') return ++cursor_, placed(success);
  if (!success && c == ',') ++cursor_, peek();
  if (!success) return placed(false);
  // A record read from an array stops after its last field, so surplus elements are noticed here:
  // [1,2,3] for two fields leaves the cursor on the second comma.
  if (c == ',') return ++cursor_, peek() == ']' ? at_next("trailing comma") : at_next("trailing characters");
  return at_next(cursor_ == text_.size() ? "EOF while parsing a list" : "trailing characters");
}

bool Reader::end_object(bool success) {
  char c = peek();
  if (c == '}') return ++cursor_, placed(success);
  if (!success) return placed(false);
  return at_next(cursor_ == text_.size() ? "EOF while parsing an object" : "trailing characters");
}

bool Reader::list(const Type& type, void* into) {
  if (text_[cursor_] != '[') return unexpected("a sequence");
  if (++depth_ == deepest) return at_next("recursion limit exceeded");
  ++cursor_;
  // Elements that the list had before are dropped, not kept in front of the new ones.
  type.clear(into);
  bool first = true, found = true, success = true;
  // The loop ends on an error or at the closing bracket. The item is counted before append() makes
  // room for it, so nothing is added beyond the limit.
  while (success && (success = next_element(first, found)) && found)
    success = next_item() && value(type.element(), type.append(into));
  --depth_;
  return end_array(success);
}

bool Reader::map(const Type& type, void* into) {
  if (text_[cursor_] != '{') return unexpected("a map");
  if (++depth_ == deepest) return at_next("recursion limit exceeded");
  ++cursor_;
  type.clear(into);
  bool first = true, found = true, success = true;
  std::string_view key;
  while (success && (success = next_key(first, found, key)) && found) {
    // The key must be inserted before the value is read: it may be a view into the buffer that the
    // next string with escapes overwrites.
    void* place = type.insert(into, key);
    success = next_item() && colon() && value(type.element(), place);
  }
  --depth_;
  return end_object(success);
}

// A record may be an object with keys in any order, or an array with the fields in their declared
// order.
bool Reader::record(const Type& type, void* into) {
  char c = text_[cursor_];
  if (c != '{' && c != '[') return unexpected(fmt::format("struct {}", type.name));
  if (++depth_ == deepest) return at_next("recursion limit exceeded");
  ++cursor_;
  bool success = c == '{' ? record_from_object(type, into) : record_from_array(type, into);
  --depth_;
  return c == '{' ? end_object(success) : end_array(success);
}

bool Reader::record_from_object(const Type& type, void* into) {
  auto fields = type.fields;
  std::bitset<256> seen;  // throws if a record has more fields
  bool first = true, found = true;
  std::string_view key;
  size_t guess = 0;  // keys mostly come in the order of the fields
  while (true) {
    if (!next_key(first, found, key)) return false;
    if (!found) break;
    // If the guess fails, the search starts again at 0. With fields a, b, c and keys a, c, the
    // guess after a is b, and the search then finds c at 2. An empty alias means that there is
    // none, so it must not match an empty key.
    size_t i = guess < fields.size() && fields[guess].key == key ? guess : 0;
    while (i < fields.size() && fields[i].key != key && (fields[i].alias.empty() || fields[i].alias != key)) ++i;
    // Unknown keys are ignored, but their values must still be valid JSON.
    if (i == fields.size()) {
      if (!colon() || !skip()) return false;
      continue;
    }
    guess = i + 1;
    // A key and its alias count as the same field, so having both is a duplicate too. The error
    // gets its position in end_object().
    if (seen.test(i)) return fail(fmt::format("duplicate field `{}`", fields[i].key));
    seen.set(i);
    if (!colon() || !value(fields[i].type(), static_cast<char*>(into) + fields[i].offset)) return false;
  }
  // The first missing field in declared order is reported. One that may be missing isn't written
  // at all and keeps what it held before the read.
  for (size_t i = 0; i < fields.size(); ++i)
    if (!seen.test(i) && !fields[i].type().may_be_missing)
      return fail(fmt::format("missing field `{}`", fields[i].key));
  return true;
}

bool Reader::record_from_array(const Type& type, void* into) {
  bool first = true, found = true;
  for (size_t i = 0; i < type.fields.size(); ++i) {
    const Field& field = type.fields[i];
    if (!next_element(first, found)) return false;
    // Here every field is required, even one that may be missing from an object. Surplus elements
    // are left for end_array().
    if (!found)
      return fail(fmt::format("invalid length {}, expected struct {} with {} element{}", i, type.name,
                              type.fields.size(), type.fields.size() == 1 ? "" : "s"));
    if (!value(field.type(), static_cast<char*>(into) + field.offset)) return false;
  }
  return true;
}

// ---- skipping ----

bool Reader::skip(std::string_view* text) {
  // Whitespace in front is skipped before `start` is taken, so the returned text begins with the
  // value itself.
  peek();
  size_t start = cursor_;
  std::string open;  // the brackets that are open at the cursor
  do {
    char c = peek();
    if (cursor_ == text_.size()) return at_next("EOF while parsing a value");
    // Becomes `first` below: right after an opening bracket, no comma is expected.
    bool opened = false;
    if (c == '"') {
      if (!skip_string()) return false;
    } else if (c == '{' || c == '[') {
      open += c;
      ++cursor_;
      opened = true;
    } else if (c == 'n' || c == 't' || c == 'f') {
      if (!literal(c == 'n' ? "null" : c == 't' ? "true" : "false")) return false;
    } else if (c != '-' && !is_digit(c)) {
      return at_next("expected value");
    } else if (!skip_number()) {
      return false;
    }
    // Close what ends here, then step over a comma and a key to the next value.
    while (!open.empty()) {
      bool object = open.back() == '{', found, first = opened;
      std::string_view key;
      if (!(object ? next_key(first, found, key) : next_element(first, found))) return false;
      if (found) {
        if (object && !colon()) return false;
        break;
      }
      ++cursor_;
      open.pop_back();
      // The closed list or object was itself an element of the one around it, so a comma must come
      // before the next: [[],1].
      opened = false;
    }
  } while (!open.empty());
  // This is a view into the document, with the whitespace inside the value unchanged.
  if (text) *text = text_.substr(start, cursor_ - start);
  return true;
}

// The text is checked as JSON while it is skipped, but it isn't converted.
bool Raw::read_json(Reader& reader) {
  std::string_view found;
  if (!reader.skip(&found)) return false;
  text = found;
  return true;
}

}  // namespace json
