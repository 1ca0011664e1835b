#include "lib/files/temporary_file.h"

#include <fcntl.h>
#include <unistd.h>

#include "lib/files/temporary_folder.h"
#include "lib/runtime/runtime.h"

static bool write_all(int descriptor, std::string_view content) {
  while (!content.empty()) {
    ssize_t written = write(descriptor, content.data(), content.size());
    if (written < 0 && errno != EINTR) return false;
    if (written > 0) content.remove_prefix(written);
  }
  return true;
}

Result<TemporaryFile> TemporaryFile::create(std::string_view content) {
  return runtime::offload([&]() -> Result<TemporaryFile> {
    auto name = (temporary_folder() / "lumora-XXXXXX").string();
    int descriptor = mkostemp(name.data(), O_CLOEXEC);
    if (descriptor < 0) return fail(fmt::format("{}: {}", name, strerror(errno)));
    TemporaryFile file(name);
    bool is_written = write_all(descriptor, content);
    if (close(descriptor) != 0 || !is_written) return fail(fmt::format("{}: {}", name, strerror(errno)));
    return file;
  });
}

TemporaryFile::~TemporaryFile() {
  if (!path_.empty()) unlink(path_.c_str());
}
