/*
 * Checks which type a file name or a bare extension gives, and which inputs give none.
 */
#include "schema/public/enums/media_files.h"

#include <gtest/gtest.h>

TEST(MediaFileType, FromFilenameOrExtension) {
  using enum MediaFileType;
  // An empty {} expects nullopt. "png.exe" shows that only the last extension counts.
  const std::pair<std::string_view, std::optional<MediaFileType>> cases[] = {
      {"png", Png},  {"cat.png", Png}, {" my.cat.MP4 ", Mp4},  {"photo.JPEG", Jpg},
      {".glb", Glb}, {"video", {}},    {"clip.scene_ron", {}}, {"cat", {}},
      {"cat.", {}},  {"", {}},         {"png.exe", {}},
  };
  for (auto [text, type] : cases) EXPECT_EQ(try_from_filename_or_extension(text), type) << text;
}
