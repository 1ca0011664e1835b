#include "lib/files/archives/zip_archive.h"

#include <archive.h>
#include <archive_entry.h>

#include <clocale>
#include <fstream>

#include "lib/file_types/sniff.h"
#include "lib/files/filesys/filesys.h"
#include "lib/log/log.h"
#include "lib/runtime/runtime.h"
#include "lib/text/text.h"

namespace {

// libarchive gives names in the encoding of the thread's locale.
class Utf8Locale {
 public:
  Utf8Locale() : locale_(newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr)), before_(uselocale(locale_)) {}
  ~Utf8Locale() {
    uselocale(before_);
    if (locale_) freelocale(locale_);
  }
  Utf8Locale(const Utf8Locale&) = delete;

 private:
  locale_t locale_, before_;
};

struct CloseArchive {
  void operator()(archive* archive) const { archive_read_free(archive); }
};

// Whether the path leads to something below the folder where it begins.
bool stays_inside(const std::filesystem::path& path) {
  if (path.empty() || path.is_absolute()) return false;
  int depth = 0;
  for (const auto& component : path) {
    if (component == "..") --depth;
    else if (component != "." && !component.empty()) ++depth;
    if (depth < 0) return false;
  }
  return true;
}

class Reader {
 public:
  static Result<Reader, ZipError> open(const std::filesystem::path& file) {
    auto start = filesys::file_read_start(file, bytes_to_sniff);
    if (!start || get_mimetype_for_bytes(*start) != "application/zip") {
      log_warn("File must be an application/zip");
      return fail(ZipError::InvalidArchive);
    }
    Reader reader;
    auto* archive = reader.archive_.get();
    archive_read_support_format_zip_seekable(archive);
    archive_read_set_format_option(archive, "zip", "hdrcharset", "CP437");  // of names that aren't marked as UTF-8
    if (archive_read_open_filename(archive, file.c_str(), 64 * 1024) != ARCHIVE_OK)
      return reader.failed("reading zip archive", ZipError::InvalidArchive);
    return reader;
  }

  // None at the end.
  Result<std::optional<ZipEntry>, ZipError> next() {
    archive_entry* entry;
    for (;;) {
      int status = archive_read_next_header(archive_.get(), &entry);
      if (status == ARCHIVE_EOF) return std::nullopt;
      if (status < ARCHIVE_WARN || archive_entry_is_encrypted(entry))
        return failed("reading file from archive", ZipError::InvalidArchive);
      ++entries_;
      const char* name = archive_entry_pathname_utf8(entry);
      if (!name) return fail(ZipError::FileError);
      bool is_folder = archive_entry_filetype(entry) == AE_IFDIR || std::string_view(name).ends_with('\\');
      if (is_folder || to_lower(name).starts_with("__macosx/")) continue;
      if (!stays_inside(name)) return fail(ZipError::FileError);
      return ZipEntry{name, static_cast<uint64_t>(std::max<int64_t>(archive_entry_size(entry), 0))};
    }
  }

  Result<void, ZipError> write_to(const std::filesystem::path& path, uint64_t& bytes_left) {
    std::ofstream file(path, std::ios::binary | std::ios::trunc);
    std::array<char, 64 * 1024> piece;
    for (;;) {
      auto count = archive_read_data(archive_.get(), piece.data(), piece.size());
      if (count < 0) return failed("copying file bytes", ZipError::ExtractionError);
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

  size_t entries() const { return entries_; }  // seen so far

 private:
  std::unexpected<ZipError> failed(std::string_view what, ZipError error) const {
    const char* reason = archive_error_string(archive_.get());
    log_error("Problem {}: {}", what, reason ? reason : "it is encrypted");
    return fail(error);
  }

  std::unique_ptr<archive, CloseArchive> archive_{archive_read_new()};
  size_t entries_ = 0;
};

}  // namespace

Result<std::vector<ZipEntry>, ZipError> list_zip_archive(const std::filesystem::path& archive, size_t most_entries) {
  return runtime::offload([&]() -> Result<std::vector<ZipEntry>, ZipError> {
    Utf8Locale locale;
    auto reader = TRY(Reader::open(archive));
    std::vector<ZipEntry> entries;
    while (auto entry = TRY(reader.next())) {
      if (reader.entries() > most_entries) return fail(ZipError::TooManyFiles);
      entries.push_back(*std::move(entry));
    }
    if (reader.entries() > most_entries) return fail(ZipError::TooManyFiles);
    return entries;
  });
}

Result<void, ZipError> unpack_zip_archive(const std::filesystem::path& archive, const ZipTarget& target,
                                          uint64_t most_bytes) {
  return runtime::offload([&]() -> Result<void, ZipError> {
    Utf8Locale locale;
    auto reader = TRY(Reader::open(archive));
    for (size_t number = 0; TRY(reader.next()); ++number)
      if (auto path = target(number)) TRY(reader.write_to(*path, most_bytes));
    return {};
  });
}
