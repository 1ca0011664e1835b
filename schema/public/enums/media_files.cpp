/*
 * Turns MIME types and file names into a MediaFileType, and that into a broader MediaFileClass.
 * Both lookups reduce their input to a short format name and search the words of MediaFileType for
 * it.
 */
#include "schema/public/enums/media_files.h"

#include "lib/file_types/mime_types.h"
#include "lib/text/text.h"

std::optional<MediaFileType> try_from_mime_type(std::string_view mime_type) {
  auto format = mimetype_to_format(mime_type);
  return format ? find_str<MediaFileType>(*format) : std::nullopt;
}

std::optional<MediaFileType> try_from_filename_or_extension(std::string_view text) {
  text = trim(text);
  auto extension = to_ascii_lower(text.substr(text.rfind('.') + 1));  // the whole text if it has no period
  // The enumeration only has the word "jpg", so the longer spelling needs its own case.
  if (extension == "jpeg") return MediaFileType::Jpg;
  auto type = find_str<MediaFileType>(extension);
  using enum MediaFileType;
  // These words name kinds of content, not extensions. Without the loop, "video" would give Video.
  for (auto no_extension : {Audio, Image, Video, SceneRon, SceneJson, MoodJson, TimelineJson, EditorJson})
    if (type == no_extension) return std::nullopt;
  return type;
}

// clang-format off
MediaFileClass to_media_class(MediaFileType type) {
  switch (type) {
    using enum MediaFileType;
    case Audio: case Aac: case M4a: case Mp3: case Ogg: case Opus: case Flac: case Wav: return MediaFileClass::Audio;
    case Image: case Gif: case Jpg: case Png: case Webp: return MediaFileClass::Image;
    case Video: case Mp4: case Webm: case Mov: return MediaFileClass::Video;
    case Bvh: case Vmd: case Csv: return MediaFileClass::Dimensional;
    case Fbx: case Obj: case Glb: case Gltf: case Pmd: case Pmx: return MediaFileClass::Mesh;
    case Spz: case Ply: return MediaFileClass::Splat;
    // These reach the return below the switch, as would a value without a case.
    case SceneRon: case SceneJson: case MoodJson: case TimelineJson: case EditorJson: case Json: break;
  }
  return MediaFileClass::Project;
}
