#pragma once
// Determines a file's type by its first bytes, because its name and the type that the sender declares can't be trusted.
#include <optional>
#include <string>
#include <string_view>

#include "lib/file_types/mime_types.h"

inline constexpr size_t bytes_to_sniff = 4096;  // enough for every format; more do no harm

std::optional<std::string_view> get_mimetype_for_bytes(std::string_view bytes);

// Also knows the 3D formats GLB, FBX and PLY, and rarer formats of images.
struct MimetypeInfo {
  std::string_view mime_type;
  std::optional<FileExtension> file_extension;
  static std::optional<MimetypeInfo> get_for_bytes(std::string_view bytes);
};
