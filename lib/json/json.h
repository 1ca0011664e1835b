#pragma once
// Reads and writes plain structs as JSON:  auto request = TRY(json::read<Request>(text));  json::write(response);
//
// The reader is strict where it matters: a duplicate key, a missing field or a wrong type is an error with line and
// column. It is lenient where clients rely on it: it skips unknown keys at any depth, and accepts a record as an array
// of its fields in order. Use Boost.JSON for free-form JSON.
#include <string>
#include <string_view>

#include "lib/reflect/type.h"

namespace json {

struct ReadError {
  std::string message;
  size_t line = 0, column = 0;  // where the reader stopped, counted from 1; column 0 is the start of a line
  std::string display() const { return fmt::format("{} at line {} column {}", message, line, column); }
};

// Fails if all lists and maps together have more than `most_items` items, because each item takes more memory than its
// text.
Result<void, ReadError> read_into(std::string_view text, const reflect::Type& type, void* value,
                                  size_t most_items = SIZE_MAX);
void write_to(std::string& out, const reflect::Type& type, const void* value);

template <class T>
Result<T, ReadError> read(std::string_view text) {
  T value{};
  TRY(read_into(text, reflect::type_of<T>(), &value));
  return value;
}

template <class T>
std::string write(const T& value) {
  std::string out;
  write_to(out, reflect::type_of<T>(), &value);
  return out;
}

// Appends the text to `out`, with JSON's escapes and in quotes.
void write_string(std::string& out, std::string_view text);
// Appends the shortest text that reads back as the same number. It always has a point or an exponent. Infinity and NaN
// become null.
void write_real(std::string& out, double number);

// Any JSON value, kept as the text that was read.
struct Raw {
  std::string text = "null";
  void write_json(Writer& writer) const;
  bool read_json(Reader& reader);
  bool operator==(const Raw&) const = default;
};

// A type with its own JSON format has these members:
//   void write_json(json::Writer&) const;
//   bool read_json(json::Reader&);
//   using SameJson = std::string;  // a type that looks the same in JSON, for the description of endpoints; optional
class Writer {
 public:
  explicit Writer(std::string& out) : out_(out) {}
  template <class T>
  void value(const T& value) {
    write_to(out_, reflect::type_of<T>(), &value);
  }
  void raw(std::string_view json) { out_ += json; }

 private:
  std::string& out_;
};

class Reader {
 public:
  explicit Reader(std::string_view text, size_t most_items = SIZE_MAX) : text_(text), items_left_(most_items) {}

  template <class T>
  bool value(T& into) {
    return value(reflect::type_of<T>(), &into);
  }
  bool value(const reflect::Type& type, void* into);
  // Skips the next value, however deeply nested, and stores its text in `text`.
  bool skip(std::string_view* text = nullptr);
  // Returns the first character of the next value, or 0 at the end.
  char peek();
  // Sets the error message and returns false. read_json() uses this to report an error. The reader adds the position.
  bool fail(std::string message);

  bool end();  // fails unless only white space follows
  ReadError take_error();

 private:
  struct Found;
  bool syntax(std::string_view message, size_t position);
  bool at_cursor(std::string_view message) { return syntax(message, cursor_); }
  bool at_next(std::string_view message) { return syntax(message, std::min(cursor_ + 1, text_.size())); }
  bool placed(bool success);
  bool unexpected(std::string_view expected);
  bool wrong(std::string_view what, std::string_view found, std::string_view expected);

  bool literal(std::string_view rest);
  bool string(std::string_view& into);
  bool escape(std::string& into);
  bool hex(unsigned& into);
  bool skip_string();
  bool skip_number();
  bool number(Found& into);

  bool boolean(bool& into);
  bool integer(const reflect::Type& type, void* into);
  bool real(const reflect::Type& type, void* into);
  bool text(const reflect::Type& type, void* into);
  template <class Tag, class Content>
  bool tagged(bool& is_alone, Tag tag, Content content);
  bool word(const reflect::Type& type, void* into);
  bool known_word(const reflect::Type& type, void* into);
  bool unknown_variant(std::string_view found, std::span<const std::string_view> accepted);
  bool unit();
  bool choice(const reflect::Type& type, void* into);
  bool list(const reflect::Type& type, void* into);
  bool map(const reflect::Type& type, void* into);
  bool record(const reflect::Type& type, void* into);
  bool record_from_object(const reflect::Type& type, void* into);
  bool record_from_array(const reflect::Type& type, void* into);
  bool colon();
  bool next_key(bool& first, bool& found, std::string_view& key);
  bool next_element(bool& first, bool& found);
  bool next_item();
  bool end_object(bool success);
  bool end_array(bool success);

  std::string_view text_;
  size_t cursor_ = 0, items_left_;
  int depth_ = 0;
  std::string unescaped_;
  std::string error_;
  size_t error_at_ = 0;
  bool error_placed_ = false;
};

}  // namespace json
