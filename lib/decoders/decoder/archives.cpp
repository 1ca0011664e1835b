/*
 * Unpacks chosen entries of a zip archive into files. The order holds the archive's path, the
 * number of bytes that all files together may take, and then pairs of an entry's description and
 * its target path. Each entry is given to libarchive as a small stream of its own, a header
 * followed by the packed bytes from the mapped file, so the rest of the archive isn't read.
 */
#include <archive.h>
#include <archive_entry.h>

#include <fstream>
#include <sstream>

#include "lib/decoders/decoder/operations.h"
#include "lib/files/archives/zip_directory.h"
#include "lib/files/mapped_file.h"

namespace {

// The data that libarchive reads.
struct Input {
  // Only views, so the header's text and the mapped file must outlive the reader.
  std::string_view header, data;

  static la_ssize_t read(archive*, void* self, const void** bytes) {
    constexpr size_t piece = 1 << 20;
    auto& input = *static_cast<Input*>(self);
    // Gives out the header first and then the data, at most 1 MiB per call. When both are used up,
    // the count of 0 tells libarchive that the input has ended.
    auto& rest = input.header.empty() ? input.data : input.header;
    size_t count = std::min(rest.size(), piece);
    *bytes = rest.data();
    rest.remove_prefix(count);
    return static_cast<la_ssize_t>(count);
  }
};

std::unexpected<Error> not_extracted(archive* reader) {
  const char* reason = archive_error_string(reader);
  return fail(Error(reason ? reason : "the file is corrupt"));
}

Result<void> copy_bytes(archive* reader, const std::string& path, uint64_t& bytes_left) {
  std::ofstream file(path, std::ios::binary | std::ios::trunc);
  std::array<char, 64 * 1024> piece;
  for (;;) {
    auto count = archive_read_data(reader, piece.data(), piece.size());
    if (count < 0) return not_extracted(reader);
    if (count == 0) break;
    // Compared before subtracting, as the unsigned number would wrap around. It is shared by all
    // entries: with 100 bytes allowed and 70 written, the next file may have 30.
    if (static_cast<uint64_t>(count) > bytes_left) return fail("the unpacked archive is too large");
    bytes_left -= static_cast<uint64_t>(count);
    file.write(piece.data(), count);
  }
  // Closing writes out what is still buffered, so a full disk may show only now.
  file.close();
  if (file) return {};
  return fail("can't write " + path);
}

Result<void> unpack(const PackedZipEntry& entry, const std::string& path, uint64_t& bytes_left) {
  auto header = entry.header();
  Input input{header, entry.data};
  std::unique_ptr<archive, decltype(&archive_read_free)> reader(archive_read_new(), archive_read_free);
  // This reader goes by the header in front of the data and needs no directory at the archive's
  // end.
  archive_read_support_format_zip_streamable(reader.get());
  archive_entry* only;
  if (archive_read_open(reader.get(), &input, nullptr, Input::read, nullptr) != ARCHIVE_OK ||
      archive_read_next_header(reader.get(), &only) != ARCHIVE_OK)
    return not_extracted(reader.get());
  return copy_bytes(reader.get(), path, bytes_left);
}

PackedZipEntry read_entry(const std::string& text, std::string_view archive) {
  PackedZipEntry entry;
  uint64_t offset = 0, packed_size = 0;
  // "8 12345 1000 64 400" describes 400 packed bytes from offset 64 that unpack to 1000.
  std::istringstream(text) >> entry.method >> entry.checksum >> entry.size >> offset >> packed_size;
  // Throws if the offset lies beyond the archive's end, and gives fewer bytes if only the size
  // reaches past it.
  entry.data = archive.substr(offset, packed_size);
  return entry;
}

}  // namespace

Result<std::string> unpack_archive(std::span<const std::string> order) {
  auto archive = TRY(MappedFile::open(order[0]));
  uint64_t bytes_left = std::stoull(order[1]);
  // Stops at the first failure. Files that were already written stay.
  for (size_t i = 2; i + 1 < order.size(); i += 2)
    TRY(unpack(read_entry(order[i], archive.bytes()), order[i + 1], bytes_left));
  return "";
}
