/*
 * Checks both entry points of the sniffer with short, handmade beginnings of files. One table of
 * bytes and expected types serves two tests: whole entries must give their type, and truncated
 * ones must not throw. The others cover text that resembles a signature, and 3D types that only
 * MimetypeInfo reports.
 */
#include "lib/file_types/sniff.h"

#include <gtest/gtest.h>

using namespace std::string_view_literals;

static constexpr std::pair<std::string_view, std::string_view> beginnings[] = {
    {"\x89PNG\r\n\x1a\n"sv, "image/png"},
    {"\xff\xd8\xff\xe0\0\x10JFIF"sv, "image/jpeg"},
    {"RIFF\x24\0\0\0WEBPVP8 "sv, "image/webp"},
    {"RIFF\x24\0\0\0WAVEfmt "sv, "audio/x-wav"},
    {"\0\0\0 ftypisom"sv, "video/mp4"},
    {"\0\0\0 ftypqt  "sv, "video/quicktime"},
    {"\0\0\0\x08wide\0\0\x10\0mdat"sv, "video/quicktime"},
    {"\0\0\0 ftypM4A "sv, "audio/m4a"},
    {"\0\0\0 ftypavif"sv, "image/avif"},
    {"\x1a\x45\xdf\xa3\x9f\x42\x86\x81\1\x42\xf7\x81\1\x42\x82\x84webm"sv, "video/webm"},
    {"\x1a\x45\xdf\xa3\xa3\x42\x86\x81\1\x42\xf7\x81\1\x42\x82\x88matroska"sv, "video/x-matroska"},
    {"OggS\0\2\0\0\0\0\0\0\0\0\1\2\3\4\0\0\0\0\1\2\3\4\1\x13OpusHead"sv, "audio/opus"},
    {"OggS\0\2\0\0\0\0\0\0\0\0\1\2\3\4\0\0\0\0\1\2\3\4\1\x1e\1vorbis"sv, "audio/ogg"},
    {"\xff\xf1\x50\x40"sv, "audio/aac"},
    {"\xff\xfb\x50\xc4"sv, "audio/mpeg"},
    {"ID3\4\0"sv, "audio/mpeg"},
    {"\x1f\x8b\x08"sv, "application/gzip"},
    {"PK\3\4\x14"sv, "application/zip"},
};

TEST(Sniff, KnowsFilesByTheirFirstBytes) {
  for (auto [bytes, type] : beginnings) EXPECT_EQ(get_mimetype_for_bytes(bytes), type);
}

TEST(Sniff, AcceptsTruncatedFiles) {
  // Tries each proper prefix, from the empty one on, so that checks at fixed offsets such as 8 and
  // 28 meet input that ends before them.
  for (auto [bytes, type] : beginnings)
    for (size_t size = 0; size < bytes.size(); ++size)
      EXPECT_NO_THROW(MimetypeInfo::get_for_bytes(std::string(bytes, 0, size))) << type << " of " << size;
  for (size_t filling = 0; filling < 200; ++filling) {
    auto film = "\x1a\x45\xdf\xa3" + std::string(filling, '\0') + "\x42\x82";
    // The input ends right after the ID, so the place of the name, three bytes after the ID's
    // start, lies beyond the end.
    EXPECT_EQ(get_mimetype_for_bytes(film), "video/x-matroska") << filling;
    // The name ends after 4 + filling + 2 + 1 + 4 bytes. A filling of 117 makes that 128, which is
    // just within the searched header; with 118 the last letter is cut off.
    EXPECT_EQ(get_mimetype_for_bytes(film + "\x84webm"), filling + 11 <= 128 ? "video/webm" : "video/x-matroska");
  }
}

TEST(Sniff, DoesNotRecognizeText) {
  // "BMW" and "RIFF" begin like a signature but lack the bytes that must follow.
  for (auto text : {""sv, "{\"a\": 1}"sv, "\xff\xfe{\0"sv, "\xff\xfe\x61\0"sv, "BMW"sv, "RIFF"sv, "a skip over"sv,
                    "\xff"sv, "HIERARCHY"sv})
    EXPECT_EQ(get_mimetype_for_bytes(text), std::nullopt) << text;
}

TEST(Sniff, Recognizes3dFormatsOnlyTogetherWithTheirExtensions) {
  const std::pair<std::string_view, FileExtension> cases[] = {
      {"glTF\2\0\0\0"sv, FileExtension::Glb},
      {"Kaydara FBX Binary  \0"sv, FileExtension::Fbx},
      {"ply\nformat ascii 1.0"sv, FileExtension::Ply},
  };
  for (auto [bytes, extension] : cases) {
    EXPECT_EQ(get_mimetype_for_bytes(bytes), std::nullopt);
    EXPECT_EQ(MimetypeInfo::get_for_bytes(bytes)->file_extension, extension);
  }
  auto wave = MimetypeInfo::get_for_bytes("RIFF\x24\0\0\0WAVE"sv);
  EXPECT_EQ(wave->mime_type, "audio/x-wav");
  EXPECT_EQ(wave->file_extension, std::nullopt);  // this table knows it as audio/wav only
}
