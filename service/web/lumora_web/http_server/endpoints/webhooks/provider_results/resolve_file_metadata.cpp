/*
 * Tries three sources in a fixed order and stops at the first that yields a known file extension:
 * the bytes, the declared type, the file name. Each fallback logs a warning, so a wrong type can
 * be traced to its source. If none of them yields an extension, the result is nullopt and the
 * caller must handle it.
 */
#include "service/web/lumora_web/http_server/endpoints/webhooks/provider_results/resolve_file_metadata.h"

#include "lib/file_types/sniff.h"
#include "lib/log/log.h"
#include "lib/text/text.h"

// The nullopt for other extensions keeps a name such as a.png from deciding a type:
// from_file_name() gives up if there is no model type.
static std::optional<std::string_view> mime_type_of_model(FileExtension extension) {
  switch (extension) {
    case FileExtension::Fbx: return "model/fbx";
    case FileExtension::Obj: return "model/obj";
    case FileExtension::Ply: return "model/ply";
    case FileExtension::Glb: return "model/gltf-binary";
    default: return std::nullopt;
  }
}

static std::optional<ResolvedFileMetadata> from_file_name(const std::string& file_name) {
  auto ending = to_ascii_lower(file_name.substr(file_name.rfind('.') + 1));  // the whole name if it has no period
  auto extension = find_str<FileExtension>(ending);
  auto mime_type = extension.and_then(mime_type_of_model);
  if (!mime_type) return std::nullopt;
  log_warn("Using file name extension of {} as fallback (magic bytes and fal content_type both failed)", file_name);
  return ResolvedFileMetadata{std::string(*mime_type), MetadataSource::FileNameExtension, *extension};
}

std::optional<ResolvedFileMetadata> resolve_file_metadata(std::string_view bytes,
                                                          const std::optional<std::string>& content_type,
                                                          const std::optional<std::string>& file_name) {
  if (auto sniffed = MimetypeInfo::get_for_bytes(bytes)) {
    // Recognized bytes without a known extension do not end the search, so a WAV file can still be
    // resolved through a declared audio/wav.
    if (sniffed->file_extension)
      return ResolvedFileMetadata{std::string(sniffed->mime_type), MetadataSource::MagicBytes,
                                  *sniffed->file_extension};
    log_warn("Magic bytes detected mime type '{}' but no known file extension; trying fal content_type",
             sniffed->mime_type);
  }
  if (auto extension = content_type.and_then([](const auto& type) { return from_mimetype(type); })) {
    log_warn("Using fal content_type '{}' as fallback (magic-byte detection failed or had no extension)",
             *content_type);
    return ResolvedFileMetadata{*content_type, MetadataSource::FalContentType, *extension};
  }
  return file_name.and_then(from_file_name);
}
