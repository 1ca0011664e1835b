/*
 * Locates the checkout and inserts its path into settings.
 */
#include "lib/easyenv/repository_root.h"

#include "lib/easyenv/dotenv.h"

std::optional<std::filesystem::path> find_repository_root() {
  auto git = find_upwards(".git", [](const auto& path) {
    std::error_code error;
    // Any kind of entry counts, because in a git worktree ".git" is a file.
    return std::filesystem::exists(path, error);
  });
  if (!git) return std::nullopt;
  return git->parent_path();
}

std::filesystem::path get_substituted_path(std::string text) {
  constexpr std::string_view placeholder = "%lumora_root%";
  auto position = text.find(placeholder);
  if (position == text.npos) return text;
  // Only the first placeholder in the text is replaced.
  if (auto root = find_repository_root()) text.replace(position, placeholder.size(), root->string());
  return text;
}
