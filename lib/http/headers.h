#pragma once
// The headers of a request or a response, in order. Their names are case-insensitive.
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace http {

struct Header {
  std::string name, value;
};

class Headers {
 public:
  Headers() = default;
  Headers(std::initializer_list<Header> headers) : list_(headers) {}

  std::optional<std::string_view> get(std::string_view name) const;  // the first with this name
  std::vector<std::string_view> all(std::string_view name) const;
  void set(std::string_view name, std::string value);  // replaces all with this name
  void add(std::string_view name, std::string value) { list_.push_back({std::string(name), std::move(value)}); }
  void remove(std::string_view name);

  auto begin() const { return list_.begin(); }
  auto end() const { return list_.end(); }
  size_t size() const { return list_.size(); }

 private:
  std::vector<Header> list_;
};

bool equals_ignoring_case(std::string_view a, std::string_view b);
// Removes the spaces and tabs at both ends. HTTP allows no other white space around a value.
std::string_view trim_blanks(std::string_view text);
std::string_view reason_phrase(int status);  // "Not Found"; empty if unknown
// Decodes escapes such as %41, and leaves invalid ones as they are. In queries and forms, "+" means a space.
std::string percent_decode(std::string_view text, bool plus_is_space = false);
std::string percent_encode(std::string_view text);  // escapes all but letters, digits and -._~
// Returns the pairs of a query string or a URL-encoded form, decoded and in order.
std::vector<std::pair<std::string, std::string>> parse_query(std::string_view text);

}  // namespace http
