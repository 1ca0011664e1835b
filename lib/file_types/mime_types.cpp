/*
 * Answers three questions about a MIME type from one table, whose flags withhold some of the
 * answers. find() scans the table for the name, and the lookups then take the format from its row,
 * or return nullopt if there is no row or its flag is off. The returned views point to string
 * literals, so they stay valid after the argument is gone.
 */
#include "lib/file_types/mime_types.h"

namespace {
// The flags let the accepted spellings differ by function: audio/x-flac yields an extension but no
// FileExtension, and audio/flac the reverse. Formats that aren't words of FileExtension, such as
// m4a, have the second flag off.
struct MimeType {
  std::string_view name, format;
  bool has_extension, has_file_extension;
};
}  // namespace

// clang-format off
static constexpr MimeType mime_types[] = {
    {"image/png", "png", true, true},
    {"image/gif", "gif", true, true},
    {"image/jpeg", "jpg", true, true},
    {"image/webp", "webp", true, true},
    {"video/mp4", "mp4", true, true},
    {"video/webm", "webm", true, true},
    {"video/quicktime", "mov", true, true},
    {"audio/wav", "wav", true, true},
    {"audio/x-wav", "wav", true, false},
    {"audio/wave", "wav", false, false},
    {"audio/mpeg", "mp3", true, true},
    {"audio/mp3", "mp3", false, false},
    {"audio/ogg", "ogg", true, true},
    {"audio/aac", "aac", true, true},
    {"audio/m4a", "m4a", true, false},
    {"audio/x-m4a", "m4a", false, false},
    {"audio/mp4", "m4a", false, false},
    {"audio/opus", "opus", true, true},
    {"audio/x-flac", "flac", true, false},
    {"audio/flac", "flac", false, true},
    {"model/fbx", "fbx", false, true},
    {"application/fbx", "fbx", false, true},
    {"model/obj", "obj", false, true},
    {"model/ply", "ply", false, true},
    {"model/gltf+json", "gltf", false, false},
    {"model/gltf-binary", "glb", false, true},
};
// clang-format on

static const MimeType* find(std::string_view name) {
  // The whole string is compared, so "audio/ogg; codecs=opus" finds nothing.
  auto found = std::ranges::find(mime_types, name, &MimeType::name);
  return found == std::end(mime_types) ? nullptr : found;
}

std::optional<std::string_view> mimetype_to_format(std::string_view mime_type) {
  auto type = find(mime_type);
  return type ? std::optional(type->format) : std::nullopt;
}

std::optional<std::string_view> mimetype_to_extension(std::string_view mime_type) {
  auto type = find(mime_type);
  return type && type->has_extension ? std::optional(type->format) : std::nullopt;
}

std::optional<FileExtension> from_mimetype(std::string_view mime_type) {
  auto type = find(mime_type);
  return type && type->has_file_extension ? find_str<FileExtension>(type->format) : std::nullopt;
}

std::string extension_with_period(FileExtension extension) { return fmt::format(".{}", extension); }
