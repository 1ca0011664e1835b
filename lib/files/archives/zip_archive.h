#pragma once
// Zip archives from strangers. What an archive unpacks to is counted, and an entry whose name leads out of the archive
// spoils it as a whole. Folders and what macOS adds beside the files are left out.
#include <filesystem>
#include <functional>
#include <vector>

#include "lib/reflect/words.h"
#include "lib/result/result.h"

enum class ZipError : uint8_t { InvalidArchive, TooManyFiles, ExtractionError, FileError };
constexpr auto words_of(ZipError) {
  return words("invalid archive file", "too many files", "zip extraction error", "file error");
}

struct ZipEntry {
  std::string name;   // a relative path, as the archive has it; it may have ".." where that stays inside
  uint64_t size = 0;  // as the archive says
};

// The entries in their order. `most_entries` counts folders, too.
Result<std::vector<ZipEntry>, ZipError> list_zip_archive(const std::filesystem::path& archive, size_t most_entries);

// Writes the entry of that number in the list to the file that `target` names, if it names one. All together may be no
// larger than the archive's size allows, or half a gigabyte.
using ZipTarget = std::function<std::optional<std::filesystem::path>(size_t number)>;
Result<void, ZipError> unpack_zip_archive(const std::filesystem::path& archive, const ZipTarget& target);
