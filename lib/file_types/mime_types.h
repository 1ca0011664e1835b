#pragma once
// Look up a MIME type in a table, by exact match, and return nullopt if it is unknown. The functions know different
// spellings of some types, and their callers rely on that.
#include "lib/reflect/words.h"

std::optional<std::string_view> mimetype_to_format(std::string_view mime_type);     // "wav", for media file types
std::optional<std::string_view> mimetype_to_extension(std::string_view mime_type);  // "wav", without a period

// clang-format off
enum class FileExtension : uint8_t {
  Aac, Fbx, Flac, Gif, Glb, Jpg, Mov, Mp3, Mp4, Obj, Ogg, Opus, Ply, Png, Wav, Webm, Webp
};
constexpr auto words_of(FileExtension) {
  return words("aac", "fbx", "flac", "gif", "glb", "jpg", "mov", "mp3", "mp4", "obj", "ogg", "opus", "ply", "png",
               "wav", "webm", "webp");
}
// clang-format on
std::optional<FileExtension> from_mimetype(std::string_view mime_type);
std::string extension_with_period(FileExtension extension);
