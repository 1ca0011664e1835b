#include "lib/files/temporary_folder.h"

#include "lib/easyenv/repository_root.h"
#include "lib/easyenv/variable.h"

std::filesystem::path temporary_folder() {
  for (auto name : {"TEMP_DIR", "TMPDIR"}) {
    auto value = read_variable(name).value_or("");  // without the usual warning, which would be logged for every file
    if (value.empty()) continue;
    auto folder = get_substituted_path(std::move(value));
    std::error_code error;
    auto absolute = std::filesystem::absolute(folder, error);  // other programs may take a relative name for an option
    return error ? folder : absolute;
  }
  return "/tmp";
}
