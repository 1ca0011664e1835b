#pragma once
// Selects the files of an archive that belong to a PMX model, and their paths relative to it.
#include "lib/files/archives/zip_archive.h"

struct PmxFiles {
  size_t model;  // the index of its entry
  // One path per entry, relative to the model's folder if all other files are inside it. Empty for PMX files, of which
  // only `model` is stored.
  std::vector<std::filesystem::path> names;
};
// Fails with the reason why there is no usable model.
Result<PmxFiles, std::string_view> choose_pmx_files(const std::vector<ZipEntry>& entries);
