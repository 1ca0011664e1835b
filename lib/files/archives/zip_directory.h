#pragma once
// The list of entries at the end of a zip archive. It is read here because the libraries don't tell what stands in it:
// libarchive rewrites names, and libzip hides a NUL in them and refuses the archive for a stray byte.
#include <vector>

#include "lib/files/archives/zip_archive.h"

// Points into the archive's bytes.
struct PackedZipEntry {
  std::string_view raw_name, data;
  uint64_t size = 0;  // unpacked
  uint32_t checksum = 0;
  uint16_t flags = 0, method = 0;

  std::string name() const;  // in UTF-8
  bool is_readable() const;  // not encrypted, and packed by a method that we know
  // Followed by `data` it is an archive of this entry alone.
  std::string header() const;
};

Result<std::vector<PackedZipEntry>, ZipError> read_zip_directory(std::string_view archive, size_t most_entries);
