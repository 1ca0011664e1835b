#pragma once
#include <string>
#include <string_view>

namespace bucket_paths {

// Returns folders such as "q/7/d/", one for each of the first `most_levels` characters of the hash. The last character
// of a short hash never gets one.
inline std::string hashed_levels(std::string_view hash, size_t most_levels) {
  std::string levels;
  for (size_t i = 0; i < most_levels && i + 1 < hash.size(); ++i) (levels += hash[i]) += '/';
  return levels;
}

}  // namespace bucket_paths
