#include "service/web/lumora_web/http_server/web_utils/shorten_texts.h"

#include "lib/json/escaped_size.h"
#include "lib/reflect/each_part.h"

// Returns the beginning of the text, without cutting through an HTML tag. Otherwise, a browser would treat what follows
// on the page as part of that tag.
static std::string_view beginning(std::string_view text, size_t bytes) {
  text = json::truncate_to_escaped_size(text, bytes);
  size_t last_tag = std::min(text.rfind('<'), text.size());
  return text.substr(last_tag).contains('>') ? text : text.substr(0, last_tag);
}

void shorten_texts(const reflect::Type& type, void* value) {
  constexpr size_t most = 4 << 20;          // for all texts; keys and numbers of a long list may need as much again
  constexpr size_t never_shortened = 1024;  // long enough for tokens and links
  std::vector<std::pair<std::string*, size_t>> texts;
  reflect::each_part(type, value, [&](const reflect::Type& type, const void* part) {
    if (type.kind != reflect::Kind::Text) return;
    auto* text = static_cast<std::string*>(const_cast<void*>(part));
    if (text->size() > never_shortened / 6) texts.emplace_back(text, json::escaped_size(*text));
  });

  auto fit_with = [&](size_t longest) {
    size_t sum = 0;
    for (auto [text, size] : texts) sum += std::min(size, longest);
    return sum <= most;
  };
  size_t longest = most;
  while (longest > never_shortened && !fit_with(longest)) longest /= 2;
  for (auto [text, size] : texts)
    if (size > longest) text->resize(beginning(*text, longest).size());
}
