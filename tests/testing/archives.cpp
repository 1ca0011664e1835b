/*
 * Builds a zip archive in memory: each file adds a local entry and a directory record that share
 * the same facts, and the directory follows all the entries.
 */
#include "tests/testing/archives.h"

#include <zlib.h>

// Lowest byte first: number(20, 2) gives the bytes 20 and 0.
static std::string number(uint64_t value, size_t width) {
  std::string bytes;
  for (size_t i = 0; i < width; ++i) bytes += static_cast<char>(value >> (8 * i));
  return bytes;
}

std::string make_zip(const std::vector<ZippedFile>& files) {
  std::string entries, directory;
  for (const auto& file : files) {
    auto data = file.packed.value_or(file.content);
    auto checksum = crc32_z(0, reinterpret_cast<const Bytef*>(file.content.data()), file.content.size());
    auto facts = number(20, 2) + number(file.flags, 2) + number(file.method, 2) + number(0, 4) + number(checksum, 4) +
                 number(data.size(), 4) + number(file.content.size(), 4) + number(file.name.size(), 2) + number(0, 2);
    // Must precede the append below, since entries.size() is still the offset of this file's local
    // header.
    directory += "PK\1\2" + number(20, 2) + facts + std::string(10, '\0') + number(entries.size(), 4) + file.name;
    entries.append("PK\3\4").append(facts).append(file.name).append(data);
  }
  return entries + directory + "PK\5\6" + number(0, 4) + number(files.size(), 2) + number(files.size(), 2) +
         number(directory.size(), 4) + number(entries.size(), 4) + number(0, 2);
}
