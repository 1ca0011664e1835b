#pragma once
#include <optional>
#include <string>
#include <string_view>

// An API key that a caller has sent. Its form isn't checked here. Only write the redacted text to logs.
class ZentileApiKey {
 public:
  explicit ZentileApiKey(std::string text) : text_(std::move(text)) {}
  // Accepts "KEY", "key KEY" and "bearer KEY", in upper or lower case.
  static std::optional<ZentileApiKey> parse_from_authorization_header_value(std::string_view value);

  std::string redacted() const;
  std::string debug() const { return "ZentileApiKey(" + redacted() + ")"; }
  const std::string& to_string_be_careful() const { return text_; }

 private:
  std::string text_;
};

// All API keys begin with this.
inline constexpr std::string_view api_key_marker = "zentile_api_";
// Generates the text of a new API key.
std::string generate_api_key();
