#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

struct ZippedFile {
  std::string name, content;  // a name that ends in a slash is a folder's
  uint16_t method = 0;
  std::optional<std::string> packed;  // the content, compressed with `method`
  uint16_t flags = 1 << 11;           // the name is UTF-8
};

// Returns a zip archive with exactly these entries, even if no ordinary program would write them.
std::string make_zip(const std::vector<ZippedFile>& files);
