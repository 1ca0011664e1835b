#pragma once
// What a provider's result file is. Its bytes decide where they are recognised; only then what the provider declares,
// and last, for who gives it, the file's name.
#include "lib/file_types/mime_types.h"

enum class MetadataSource : uint8_t { MagicBytes, FalContentType, FileNameExtension };
constexpr auto words_of(MetadataSource) { return words("MagicBytes", "FalContentType", "FileNameExtension"); }

struct ResolvedFileMetadata {
  std::string mime_type;
  MetadataSource source;
  FileExtension extension;
};

// The first bytes_to_sniff bytes will do.
std::optional<ResolvedFileMetadata> resolve_file_metadata(std::string_view bytes,
                                                          const std::optional<std::string>& content_type,
                                                          const std::optional<std::string>& file_name = std::nullopt);
