#include "lib/files/archives/zip_archive.h"

#include "lib/decoders/decoders.h"
#include "lib/encoding/unpacked_size.h"
#include "lib/file_types/sniff.h"
#include "lib/files/archives/zip_directory.h"
#include "lib/files/mapped_file.h"
#include "lib/log/log.h"
#include "lib/runtime/runtime.h"
#include "lib/text/text.h"

using namespace std::chrono_literals;
using namespace std::string_literals;

namespace {

// Returns true if the name leads to something inside the folder to which the archive is unpacked.
bool is_safe(const std::string& name) {
  constexpr size_t longest = 4096;  // no file system allows more, and thousands of longer ones would fill the memory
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
      log_error("Problem reading file from archive: it is encrypted or uses the unsupported compression method {}",
                entry.method);
      return fail(ZipError::InvalidArchive);
    }
    auto name = entry.name();
    if (name.ends_with('/') || name.ends_with('\\') || to_ascii_lower(name).starts_with("__macosx/")) continue;
    if (!is_safe(name)) return fail(ZipError::FileError);
    files.push_back(entry);
  }
  return files;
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

// Builds the request with which the decoder unpacks the archive, and sets the decoder's limits.
static Result<std::vector<std::string>, ZipError> order_of(const std::filesystem::path& archive,
                                                           const ZipTarget& target, decoders::Bounds& bounds) {
  // Plain pictures compress to almost nothing, so this allows more than usual. The files are on the disk only for a
  // moment.
  constexpr uint64_t always_allowed = 512 << 20, always_most = 4ull << 30;
  auto mapped = TRY(open_zip_archive(archive));
  auto files = TRY(files_of(mapped, SIZE_MAX));
  bounds.file_size = std::clamp(largest_unpacked_size(mapped.bytes().size()), always_allowed, always_most);
  std::vector order = {"unpack"s, archive.string(), std::to_string(bounds.file_size)};
  for (size_t number = 0; number < files.size(); ++number) {
    auto path = target(number);
    if (!path) continue;
    const auto& file = files[number];
    order.push_back(fmt::format("{} {} {} {} {}", file.method, file.checksum, file.size,
                                file.data.data() - mapped.bytes().data(), file.data.size()));
    order.push_back(path->string());
  }
  // Several times as long as bzip2 needs, which is the slowest method.
  bounds.cpu_time = 2s + std::chrono::milliseconds(mapped.bytes().size() / 2000 + bounds.file_size / 50'000);
  return order;
}

Result<void, ZipError> unpack_zip_archive(const std::filesystem::path& archive, const ZipTarget& target) {
  decoders::Bounds bounds{.memory = 192 << 20};  // zstd may look back 128 MiB
  auto order = TRY(runtime::offload(runtime::Effort::Long, [&] { return order_of(archive, target, bounds); }));
  auto unpacked = decoders::ask(order, bounds);
  if (unpacked) return {};
  log_error("Problem copying file bytes: {}", unpacked.error().display());
  return fail(ZipError::ExtractionError);
}
