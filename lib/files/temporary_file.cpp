/*
 * Creates temporary files that are reachable only through their open descriptor, and appends to
 * them. Their sizes are added up by client address, which leaves_room_for_others() compares with
 * the free space.
 */
#include "lib/files/temporary_file.h"

#include <fcntl.h>
#include <sys/statvfs.h>
#include <unistd.h>

#include "lib/files/temporary_folder.h"
#include "lib/runtime/runtime.h"

runtime::UsageByAddress& bytes_in_temporary_files() {
  static auto& bytes = *new runtime::UsageByAddress;  // outlives the files
  return bytes;
}

Result<TemporaryFile> TemporaryFile::create(std::string_view content) {
  return runtime::offload([&]() -> Result<TemporaryFile> {
    auto name = (temporary_folder() / "lumora-XXXXXX").string();
    // Replaces the X's in the name itself. O_APPEND makes each write go to the current end, even
    // if another program has extended the file.
    int descriptor = mkostemp(name.data(), O_CLOEXEC | O_APPEND);
    if (descriptor < 0) return fail(fmt::format("{}: {}", name, strerror(errno)));
    unlink(name.c_str());
    TemporaryFile file(descriptor);
    TRY(file.append(content));
    return file;
  });
}

TemporaryFile::TemporaryFile(int descriptor)
    : descriptor_(descriptor),
      path_(fmt::format("/proc/{}/fd/{}", getpid(), descriptor)),
      bytes_(bytes_in_temporary_files()) {}

TemporaryFile::~TemporaryFile() {
  // The descriptor is -1 after a move.
  if (descriptor_ >= 0) close(descriptor_);
}

bool TemporaryFile::leaves_room_for_others() const {
  constexpr uint64_t always_allowed = 64 << 20, most_for_each_byte_left = 3;
  struct statvfs disk;
  auto address_total = bytes_.address_total();
  // With 10 GB left on the disk, an address may hold up to 30 GB. If the free space is unknown,
  // the answer is true.
  return address_total <= always_allowed || fstatvfs(descriptor_, &disk) < 0 ||
         address_total <= most_for_each_byte_left * disk.f_bavail * disk.f_frsize;
}

Result<void> TemporaryFile::append(std::string_view content) {
  // Counted before writing, so a failed write still counts.
  bytes_.set(bytes_.amount() + content.size());
  return runtime::offload([&]() -> Result<void> {
    while (!content.empty()) {
      ssize_t written = write(descriptor_, content.data(), content.size());
      if (written < 0 && errno != EINTR)
        return fail(fmt::format("can't write to a temporary file: {}", strerror(errno)));
      // An interrupted write returned -1, so nothing is removed and the loop tries again.
      content.remove_prefix(std::max<ssize_t>(written, 0));
    }
    return {};
  });
}
