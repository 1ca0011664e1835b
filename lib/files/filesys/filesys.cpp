/*
 * Reads, writes and inspects files, and turns failures of the system into errors that name the
 * path. Reading and writing contents goes through `runtime::offload`, while the other functions
 * call the system directly.
 */
#include "lib/files/filesys/filesys.h"

#include "lib/reflect/words.h"
#include "lib/runtime/runtime.h"
#include "lib/text/utf8.h"

namespace filesys {

static Error io_error(const std::filesystem::path& path, std::error_code code) {
  return Error(fmt::format("{}: {}", path_to_string(path), code.message()));
}

Result<std::string> file_read_start(const std::filesystem::path& path, size_t most) {
  return runtime::offload([&]() -> Result<std::string> {
    std::unique_ptr<FILE, int (*)(FILE*)> file(fopen(path.c_str(), "rbe"), fclose);
    std::string bytes;
    char buffer[8192];
    // If the file couldn't be opened, the loop is skipped and `errno` still tells why.
    while (file) {
      size_t wanted = std::min(sizeof buffer, most - bytes.size());
      size_t got = fread(buffer, 1, wanted, file.get());
      bytes.append(buffer, got);
      // A full chunk may be followed by more. A short one means the end or an error, and `wanted`
      // is 0 once the limit is reached: for 10,000 bytes, the chunks are 8192, 1808 and 0.
      if (got == wanted && wanted != 0) continue;
      if (ferror(file.get())) break;
      return bytes;
    }
    return fail(io_error(path, std::error_code(errno, std::generic_category())));
  });
}

Result<std::string> file_read_bytes(const std::filesystem::path& path) { return file_read_start(path, SIZE_MAX); }

Result<uint64_t> file_size(const std::filesystem::path& path) {
  std::error_code code;
  auto status = std::filesystem::status(path, code);
  // Covers both a missing file and a status that couldn't be read. `code` has the reason.
  if (!std::filesystem::exists(status)) return fail(io_error(path, code));
  if (!std::filesystem::is_regular_file(status))
    return fail(fmt::format("path {} is not a file", quoted_text(path_to_string(path))));
  auto size = std::filesystem::file_size(path, code);
  if (code) return fail(io_error(path, code));
  return size;
}

// For messages only: a path with replaced bytes no longer leads to its file.
std::string path_to_string(const std::filesystem::path& path) { return to_valid_utf8(path.native()); }

Result<void> file_write_bytes(const std::filesystem::path& path, std::string_view bytes) {
  return runtime::offload([&]() -> Result<void> {
    std::unique_ptr<FILE, int (*)(FILE*)> file(fopen(path.c_str(), "wbe"), fclose);
    // Small contents stay in the buffer until `fflush`, so without it a full disk would go
    // unnoticed, because the result of `fclose` is ignored.
    if (file && fwrite(bytes.data(), 1, bytes.size(), file.get()) == bytes.size() && fflush(file.get()) == 0) return {};
    return fail(io_error(path, std::error_code(errno, std::generic_category())));
  });
}

Result<void> create_directories(const std::filesystem::path& path) {
  std::error_code code;
  std::filesystem::create_directories(path, code);
  if (code) return fail(io_error(path, code));
  return {};
}

// `wanted` decides, and `name` only completes the message.
static Result<void> check_type(const std::filesystem::path& path, std::filesystem::file_type wanted,
                               std::string_view name) {
  std::error_code code;
  auto status = std::filesystem::status(path, code);
  if (code) return fail("Path doesn't exist: " + quoted_text(path_to_string(path)));
  if (status.type() != wanted) return fail(fmt::format("Path isn't a {}: {}", name, quoted_text(path_to_string(path))));
  return {};
}

Result<void> check_directory_exists(const std::filesystem::path& path) {
  return check_type(path, std::filesystem::file_type::directory, "directory");
}

Result<void> check_file_exists(const std::filesystem::path& path) {
  return check_type(path, std::filesystem::file_type::regular, "file");
}

}  // namespace filesys
