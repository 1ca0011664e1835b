#pragma once
#include <optional>
#include <string>
#include <string_view>

// An API key as a caller presents it; nothing here checks its form. Logs show only the redacted text.
class ZentileApiKey {
 public:
  explicit ZentileApiKey(std::string text) : text_(std::move(text)) {}
  // "KEY", or "key KEY" and "bearer KEY" in any letter case.
  static std::optional<ZentileApiKey> parse_from_authorization_header_value(std::string_view value);

  std::string redacted() const;
  std::string debug() const { return "ZentileApiKey(" + redacted() + ")"; }
  const std::string& to_string_be_careful() const { return text_; }

 private:
  std::string text_;
};

// The text of a new API key.
std::string generate_api_key();
