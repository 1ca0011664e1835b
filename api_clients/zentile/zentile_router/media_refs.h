#pragma once
// References to the input media of a generation. A reference is either the token of a stored file or a public URL, and
// a list contains only one of the two kinds.
#include "lib/reflect/type.h"
#include "schema/public/tokens/tokens.h"

struct MediaRef : std::variant<MediaFileToken, std::string> {
  using variant::variant;
  static constexpr auto tags = words("MediaFileToken", "Url");

  const MediaFileToken* token() const { return std::get_if<0>(this); }
  const std::string* url() const { return std::get_if<1>(this); }
};

struct MediaListRef : std::variant<std::vector<MediaFileToken>, std::vector<std::string>> {
  using variant::variant;
  static constexpr auto tags = words("MediaFileTokens", "Urls");

  const std::vector<MediaFileToken>* tokens() const { return std::get_if<0>(this); }
  const std::vector<std::string>* urls() const { return std::get_if<1>(this); }
  size_t size() const { return tokens() ? tokens()->size() : urls()->size(); }
};

inline size_t count_of(const std::optional<MediaListRef>& list) { return list ? list->size() : 0; }

// The URLs from which stored files can be downloaded.
using MediaUrls = std::map<MediaFileToken, std::string>;
