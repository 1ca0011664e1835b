#pragma once
// Header fields in their order; names compare in any letter case.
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

  std::optional<std::string_view> get(std::string_view name) const;  // the first of that name
  std::vector<std::string_view> all(std::string_view name) const;
  void set(std::string_view name, std::string value);  // in place of all of that name
  void add(std::string_view name, std::string value) { list_.push_back({std::string(name), std::move(value)}); }
  void remove(std::string_view name);

  auto begin() const { return list_.begin(); }
  auto end() const { return list_.end(); }
  size_t size() const { return list_.size(); }

 private:
  std::vector<Header> list_;
};

bool equals_ignoring_case(std::string_view a, std::string_view b);
std::string_view reason_phrase(int status);  // "Not Found"; empty for unknown ones
// %41 to A; a broken escape stays as it is. In queries and forms + is a space.
std::string percent_decode(std::string_view text, bool plus_is_space = false);
std::string percent_encode(std::string_view text);  // all but letters, digits and -._~
// The pairs of a query string or a URL-encoded form, decoded, in their order.
std::vector<std::pair<std::string, std::string>> parse_query(std::string_view text);

}  // namespace http
