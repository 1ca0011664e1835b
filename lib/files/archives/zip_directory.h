#pragma once
// Reads the central directory of a zip archive, which lists its entries. The libraries don't return it as it is:
// libarchive rewrites names, and libzip hides a NUL in them and rejects the archive because of a stray byte.
#include <vector>

#include "lib/files/archives/zip_archive.h"

// An entry whose `raw_name` and `data` point into the archive's bytes.
struct PackedZipEntry {
  std::string_view raw_name, data;
  uint64_t size = 0;  // unpacked
  uint32_t checksum = 0;
  uint16_t flags = 0, method = 0;

  std::string name() const;  // in UTF-8
  bool is_readable() const;  // not encrypted, and compressed with a supported method
  // Returns a header that forms an archive of this single entry if it is followed by `data`.
  std::string header() const;
};

Result<std::vector<PackedZipEntry>, ZipError> read_zip_directory(std::string_view archive, size_t most_entries);
