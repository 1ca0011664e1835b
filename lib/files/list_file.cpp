#include "lib/files/list_file.h"

#include <ranges>

#include "lib/files/filesys/filesys.h"
#include "lib/text/text.h"
#include "lib/text/utf8.h"

std::vector<std::string_view> list_entries(std::string_view text) {
  if (text.starts_with("\ufeff")) text.remove_prefix(3);
  std::vector<std::string_view> entries;
  for (auto line : std::views::split(text, '\n')) {
    auto entry = trim(std::string_view(line));
    if (!entry.empty() && !entry.starts_with('#')) entries.push_back(entry);
  }
  return entries;
}

Result<std::vector<std::string>> read_list_file(const std::filesystem::path& path) {
  auto text = TRY(filesys::file_read_bytes(path));
  std::vector<std::string> entries;
  for (auto entry : list_entries(text))
    if (is_utf8(entry)) entries.emplace_back(entry);
  return entries;
}
