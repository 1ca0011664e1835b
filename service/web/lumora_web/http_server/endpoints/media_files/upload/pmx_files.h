#pragma once
// Which files of an archive make a PMX model, and where they lie beside it.
#include "lib/files/archives/zip_archive.h"

struct PmxFiles {
  size_t model;  // the number of its entry
  // Of the other entries, relative to the model's folder when they are all in there; empty for further models, which
  // are left out.
  std::vector<std::filesystem::path> names;
};
// The error says why there is no model.
Result<PmxFiles, std::string_view> choose_pmx_files(const std::vector<ZipEntry>& entries);
