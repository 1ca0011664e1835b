#pragma once
// Filters that clients send as "image,video". Everything that isn't exactly a word of the enumeration is skipped,
// including words with blanks around them. An empty set means that there is no filter.
#include <ranges>
#include <set>

#include "lib/reflect/words.h"

template <Enumeration E>
std::set<E> words_in_comma_list(const std::optional<std::string>& list) {
  std::set<E> words;
  if (!list) return words;
  for (auto piece : std::views::split(*list, ','))
    if (auto word = find_str<E>(std::string_view(piece))) words.insert(*word);
  return words;
}
