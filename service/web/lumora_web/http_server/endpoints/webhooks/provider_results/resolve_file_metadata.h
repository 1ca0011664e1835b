#pragma once
// Determines the type of a provider's result file. If its bytes are recognized, they decide, otherwise the type that
// the provider declares. If that fails, too, the file's name decides, but only if the caller passes it.
#include "lib/file_types/mime_types.h"

enum class MetadataSource : uint8_t { MagicBytes, FalContentType, FileNameExtension };
constexpr auto words_of(MetadataSource) { return words("MagicBytes", "FalContentType", "FileNameExtension"); }

struct ResolvedFileMetadata {
  std::string mime_type;
  MetadataSource source;
  FileExtension extension;
};

// The first `bytes_to_sniff` bytes are enough.
std::optional<ResolvedFileMetadata> resolve_file_metadata(std::string_view bytes,
                                                          const std::optional<std::string>& content_type,
                                                          const std::optional<std::string>& file_name = std::nullopt);
