#include "lib/files/archives/zip_archive.h"

#include <archive.h>
#include <archive_entry.h>

#include <fstream>

#include "lib/file_types/sniff.h"
#include "lib/files/archives/zip_directory.h"
#include "lib/files/mapped_file.h"
#include "lib/log/log.h"
#include "lib/runtime/runtime.h"
#include "lib/text/text.h"

namespace {

// Whether the name leads to something below the folder where it begins.
bool is_safe(const std::string& name) {
  constexpr size_t longest = 4096;  // no file system takes more, and thousands of longer ones would fill the memory
  if (name.empty() || name.size() > longest || name.starts_with('/') || name.contains('\0')) return false;
  int depth = 0;
  for (const auto& component : std::filesystem::path(name)) {
    if (component == "..") --depth;
    else if (component != "." && !component.empty()) ++depth;
    if (depth < 0) return false;
  }
  return true;
}

Result<MappedFile, ZipError> open_zip_archive(const std::filesystem::path& path) {
  auto file = MappedFile::open(path);
  if (file && get_mimetype_for_bytes(file->bytes().substr(0, bytes_to_sniff)) == "application/zip")
    return *std::move(file);
  log_warn("File must be an application/zip");
  return fail(ZipError::InvalidArchive);
}

Result<std::vector<PackedZipEntry>, ZipError> files_of(const MappedFile& archive, size_t most_entries) {
  auto entries = TRY(read_zip_directory(archive.bytes(), most_entries));
  std::vector<PackedZipEntry> files;
  for (const auto& entry : entries) {
    if (!entry.is_readable()) {
      log_error("Problem reading file from archive: it is encrypted, or its method {} is unknown", entry.method);
      return fail(ZipError::InvalidArchive);
    }
    auto name = entry.name();
    if (name.ends_with('/') || name.ends_with('\\') || to_ascii_lower(name).starts_with("__macosx/")) continue;
    if (!is_safe(name)) return fail(ZipError::FileError);
    files.push_back(entry);
  }
  return files;
}

// What libarchive gets to read.
struct Input {
  std::string_view header, data;

  static la_ssize_t read(archive*, void* self, const void** bytes) {
    constexpr size_t piece = 1 << 20;
    auto& input = *static_cast<Input*>(self);
    auto& rest = input.header.empty() ? input.data : input.header;
    size_t count = std::min(rest.size(), piece);
    *bytes = rest.data();
    rest.remove_prefix(count);
    return static_cast<la_ssize_t>(count);
  }
};

std::unexpected<ZipError> not_extracted(archive* reader) {
  const char* reason = archive_error_string(reader);
  log_error("Problem copying file bytes: {}", reason ? reason : "they are damaged");
  return fail(ZipError::ExtractionError);
}

Result<void, ZipError> copy_bytes(archive* reader, const std::filesystem::path& path, uint64_t& bytes_left) {
  std::ofstream file(path, std::ios::binary | std::ios::trunc);
  std::array<char, 64 * 1024> piece;
  for (;;) {
    auto count = archive_read_data(reader, piece.data(), piece.size());
    if (count < 0) return not_extracted(reader);
    if (count == 0) break;
    if (static_cast<uint64_t>(count) > bytes_left) {
      log_warn("Archive unpacks to too much");
      return fail(ZipError::ExtractionError);
    }
    bytes_left -= static_cast<uint64_t>(count);
    file.write(piece.data(), count);
  }
  file.close();
  if (file) return {};
  log_error("Problem creating file {}", quoted_text(path.string()));
  return fail(ZipError::ExtractionError);
}

Result<void, ZipError> unpack(const PackedZipEntry& entry, const std::filesystem::path& path, uint64_t& bytes_left) {
  auto header = entry.header();
  Input input{header, entry.data};
  std::unique_ptr<archive, decltype(&archive_read_free)> reader(archive_read_new(), archive_read_free);
  archive_read_support_format_zip_streamable(reader.get());
  archive_entry* only;
  if (archive_read_open(reader.get(), &input, nullptr, Input::read, nullptr) != ARCHIVE_OK ||
      archive_read_next_header(reader.get(), &only) != ARCHIVE_OK)
    return not_extracted(reader.get());
  return copy_bytes(reader.get(), path, bytes_left);
}

}  // namespace

Result<std::vector<ZipEntry>, ZipError> list_zip_archive(const std::filesystem::path& archive, size_t most_entries) {
  return runtime::offload(runtime::Effort::Long, [&]() -> Result<std::vector<ZipEntry>, ZipError> {
    auto mapped = TRY(open_zip_archive(archive));
    auto files = TRY(files_of(mapped, most_entries));
    std::vector<ZipEntry> entries;
    entries.reserve(files.size());
    for (const auto& file : files) entries.push_back({file.name(), file.size});
    return entries;
  });
}

Result<void, ZipError> unpack_zip_archive(const std::filesystem::path& archive, const ZipTarget& target,
                                          uint64_t most_bytes) {
  return runtime::offload(runtime::Effort::Long, [&]() -> Result<void, ZipError> {
    auto mapped = TRY(open_zip_archive(archive));
    auto files = TRY(files_of(mapped, SIZE_MAX));
    for (size_t number = 0; number < files.size(); ++number)
      if (auto path = target(number)) TRY(unpack(files[number], *path, most_bytes));
    return {};
  });
}
