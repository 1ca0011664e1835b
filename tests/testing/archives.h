#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

struct ZippedFile {
  std::string name, content;  // a name that ends in a slash is a folder's
  uint16_t method = 0;
  std::optional<std::string> packed;  // the content as that method has it
  uint16_t flags = 1 << 11;           // the name is UTF-8
};

// A zip archive with these entries exactly as they are given, also where no honest program would write them.
std::string make_zip(const std::vector<ZippedFile>& files);
