#pragma once
// Reads untrusted zip archives. The unpacked size is limited, and an archive is rejected if the name of any entry leads
// out of it. Folders and the extra files that macOS adds are skipped.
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
  std::string name;   // a relative path, as in the archive; may contain ".." if that stays inside
  uint64_t size = 0;  // according to the archive
};

// Returns the entries in the order of the archive. Fails if it has more than `most_entries`, including folders.
Result<std::vector<ZipEntry>, ZipError> list_zip_archive(const std::filesystem::path& archive, size_t most_entries);

// Gets the position of an entry in the result of list_zip_archive(). Returns the file to which the entry is written, or
// nullopt to skip it.
using ZipTarget = std::function<std::optional<std::filesystem::path>(size_t number)>;
// Unpacks an archive. The limit for all files together is between 512 MiB and 4 GiB, depending on the archive's size.
Result<void, ZipError> unpack_zip_archive(const std::filesystem::path& archive, const ZipTarget& target);
