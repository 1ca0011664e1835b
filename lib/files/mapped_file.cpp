#include "lib/files/mapped_file.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>

#include "lib/files/filesys/filesys.h"

Result<MappedFile> MappedFile::open(const std::filesystem::path& path) {
  auto failure = [&](int number) { return fail(path.string() + ": " + std::generic_category().message(number)); };
  auto size = TRY(filesys::file_size(path));
  int file = ::open(path.c_str(), O_RDONLY | O_CLOEXEC);
  if (file < 0) return failure(errno);
  void* start = mmap(nullptr, size, PROT_READ, MAP_PRIVATE, file, 0);
  int number = errno;
  close(file);
  if (start == MAP_FAILED) return failure(number);
  return MappedFile({static_cast<const char*>(start), size});
}

MappedFile::~MappedFile() {
  if (!bytes_.empty()) munmap(const_cast<char*>(bytes_.data()), bytes_.size());
}
