/*
 * Picks the model among an archive's entries and works out a path for each other file, using only
 * names and sizes. The paths are first collected in the order of the entries, and then shortened
 * together if the model's folder contains them all.
 */
#include "service/web/lumora_web/http_server/endpoints/media_files/upload/pmx_files.h"

#include "lib/text/text.h"

static bool is_pmx(const ZipEntry& entry) { return to_lower(entry.name).ends_with(".pmx"); }

// Compares whole path components.
static bool lies_in(const std::filesystem::path& path, const std::filesystem::path& folder) {
  return std::mismatch(folder.begin(), folder.end(), path.begin(), path.end()).first == folder.end();
}

Result<PmxFiles, std::string_view> choose_pmx_files(const std::vector<ZipEntry>& entries) {
  std::optional<size_t> model;
  // On a tie the later entry wins: sizes 300, 300 and 100 select index 1.
  for (size_t i = 0; i < entries.size(); ++i)
    if (is_pmx(entries[i]) && (!model || entries[i].size >= entries[*model].size)) model = i;
  if (!model) return fail(std::string_view("no pmx files"));

  PmxFiles files{.model = *model};
  for (const auto& entry : entries) {
    std::filesystem::path path = entry.name;
    // Clients that resolve such a path would end up outside of the model's folder.
    if (std::ranges::find(path, "..") != path.end()) return fail(std::string_view("file error"));
    // Normalizing turns "./tex/a.png" into "tex/a.png", so that its components can be compared
    // with the folder's.
    files.names.push_back(is_pmx(entry) ? "" : path.lexically_normal());
  }
  auto folder = std::filesystem::path(entries[*model].name).lexically_normal().parent_path();
  bool all_in_folder =
      std::ranges::all_of(files.names, [&](auto& name) { return name.empty() || lies_in(name, folder); });
  // With an empty folder the paths are relative to the model already.
  if (all_in_folder && !folder.empty())
    for (auto& name : files.names)
      if (!name.empty()) name = name.lexically_relative(folder);
  return files;
}
