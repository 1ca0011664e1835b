#pragma once
#include <string>
#include <string_view>

namespace bucket_paths {

// "q/7/d/": a folder for each of the first characters, but never for the hash's last.
inline std::string hashed_levels(std::string_view hash, size_t most_levels) {
  std::string levels;
  for (size_t i = 0; i < most_levels && i + 1 < hash.size(); ++i) (levels += hash[i]) += '/';
  return levels;
}

}  // namespace bucket_paths
