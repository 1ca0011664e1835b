#pragma once
// What MIME types mean, by exact match; none for those that aren't in the table. Callers rely on which spelling is
// known where, so the columns differ.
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
