/*
 * Checks how zip archives are listed and unpacked. Each test stores the bytes of an archive in a
 * temporary file, because the functions under test take a path, and compares names, contents or
 * errors. `list` turns both outcomes of a listing into text, so that one table can hold expected
 * names next to expected errors.
 */
#include "lib/files/archives/zip_archive.h"

#include <gtest/gtest.h>
#include <zlib.h>

#include "lib/files/filesys/filesys.h"
#include "lib/files/scoped_temp_dir.h"
#include "lib/files/temporary_file.h"
#include "lib/text/hex.h"
#include "tests/testing/archives.h"

using namespace std::string_literals;

static std::string list(const std::string& bytes, size_t most_entries = 10) {
  auto file = TemporaryFile::create(bytes).value();
  auto entries = list_zip_archive(file.path(), most_entries);
  if (!entries) return std::string(to_str(entries.error()));
  std::string text;
  for (const auto& entry : *entries) text += fmt::format("{}:{} ", entry.name, entry.size);
  return text;
}

TEST(ZipArchive, ListsFilesThatStayInside) {
  // Folders and `__MACOSX` are left out. `b/../c` stays below the archive's root, so it is
  // allowed, and its name isn't simplified.
  EXPECT_EQ(list(make_zip({{"a/", ""}, {"a/é.png", "123"}, {"__MACOSX/../x", ""}, {"b/../c", "1"}})),
            "a/é.png:3 b/../c:1 ");
  // `a/../../b` goes down once but up twice, so it ends outside. One such name fails the whole
  // listing.
  for (auto name : {"../a", "/a", "a/../../b"})
    EXPECT_EQ(list(make_zip({{"a", ""}, {name, ""}})), "file error") << name;
  // The limit counts entries, not listed files: the two folders count as well as `b`, so 3 is
  // enough and 2 isn't.
  EXPECT_EQ(list(make_zip({{"a/", ""}, {"b", ""}, {"c/", ""}}), 3), "b:0 ");
  EXPECT_EQ(list(make_zip({{"a/", ""}, {"b", ""}, {"c/", ""}}), 2), "too many files");
  EXPECT_EQ(list("no archive"), "invalid archive file");
  EXPECT_EQ(list("PK\3\4 no archive"), "invalid archive file");
}

TEST(ZipArchive, KeepsNamesAsTheyAreAndChecksEveryEntry) {
  // Without `.flags`, names are marked as UTF-8: their accents stay separate and a bad byte
  // becomes U+FFFD. With `.flags = 0`, bytes that aren't valid UTF-8 are read as code page 437,
  // where 0x82 is é.
  const std::pair<ZippedFile, std::string_view> cases[] = {
      {{"e\u0301.png"}, "e\u0301.png:0 "},
      {{"tex\\a.png"}, "tex\\a.png:0 "},
      {{"..\\a.png"}, "..\\a.png:0 "},
      {{"tex\\"}, ""},
      {{"caf\xe9.png"}, "caf\uFFFD.png:0 "},
      {{"__MACOSX/caf\xe9.png"}, ""},
      {{.name = "caf\x82\xff.png", .flags = 0}, "café\u00a0.png:0 "},
      // As macOS writes them, with separate accents and without the flag for UTF-8.
      {{.name = "テクスチャ/\u30ab\u3099ラス.png", .flags = 0}, "テクスチャ/ガラス.png:0 "},
      {{.name = "\u1112\u1161\u11ab/ve\u0302\u0301.png", .flags = 0}, "\ud55c/v\u1ebf.png:0 "},
      {{"b.txt\0.png"s}, "file error"},
      {{std::string(5000, 'a')}, "file error"},
      {{.name = "a.txt", .method = 77}, "invalid archive file"},
      {{.name = "__MACOSX/", .method = 14}, "invalid archive file"},
      {{.name = "a.txt", .flags = 1}, "invalid archive file"},
  };
  for (const auto& [file, listed] : cases) EXPECT_EQ(list(make_zip({file})), listed) << file.name;
}

TEST(ZipArchive, ReadsEveryMethodAndZip64ButNoTruncatedArchive) {
  const std::string content = "frameframeframeframe";
  const std::string archives[] = {
      make_zip({{"f", content, 8, from_hex("4b2b4acc4d4d432500")}}),
      make_zip(
          {{"f", content, 12,
            from_hex("425a68393141592653592f6ab3fa000005818023021000200030cd00550c94a4214f1772453850902f6ab3fa")}}),
      make_zip({{"f", content, 93, from_hex("28b52ffd24145d0000286672616d650100e88a16fc3dac4d")}}),
      // The output of `zip -fz`.
      from_hex("504b03042d000000080029929a5d5d7ee372ffffffffffffffff010014006601001000140000000000000009000000000000"
               "004b2b4acc4d4d432500504b01021e032d000000080029929a5d5d7ee37209000000ffffffff01000c000000000001000000"
               "a4810000000066010008001400000000000000504b06062c000000000000001e032d00000000000000000001000000000000"
               "0001000000000000003b000000000000003c00000000000000504b060700000000770000000000000001000000504b050600"
               "000000010001003b000000ffffffff0000")
          .value()};
  auto unpacked = TemporaryFile::create().value();
  for (const auto& bytes : archives) {
    EXPECT_EQ(list(bytes), "f:20 ");
    EXPECT_TRUE(unpack_zip_archive(TemporaryFile::create(bytes)->path(), [&](size_t) { return unpacked.path(); }));
    EXPECT_EQ(filesys::file_read_bytes(unpacked.path()), content);
    // Without these nine bytes, the recorded position of the directory, or of the ZIP64 record, is
    // nine bytes too far, and the expected mark isn't there.
    EXPECT_EQ(list(std::string(bytes).erase(10, 9)), "invalid archive file");
    // The end record needs at least 22 bytes, and only 19 are left.
    EXPECT_EQ(list(bytes.substr(0, bytes.size() - 3)), "invalid archive file");
  }
}

TEST(ZipArchive, UnpacksOnlyTheRequestedFiles) {
  auto folder = ScopedTempDirCreator::auto_setup().new_tempdir("zip").value();
  auto bytes = make_zip({{"a", std::string(200'000, 'a')}, {"b/", ""}, {"b/c", "second"}});
  auto file = TemporaryFile::create(bytes).value();
  // The number counts listed files, not entries: `b/` is skipped, so `b/c` has number 1. A file
  // without a path isn't unpacked.
  auto second = [&](size_t number) { return number == 1 ? std::optional(folder.path() / "c") : std::nullopt; };
  EXPECT_TRUE(unpack_zip_archive(file.path(), second));
  EXPECT_EQ(filesys::file_read_bytes(folder.path() / "c"), "second");
  EXPECT_FALSE(std::filesystem::exists(folder.path() / "a"));
  // The content is stored uncompressed, so this leaves a readable archive whose checksum no longer
  // matches.
  bytes[bytes.find("second")] = 'S';
  auto damaged = TemporaryFile::create(bytes).value();
  EXPECT_EQ(unpack_zip_archive(damaged.path(), second).error(), ZipError::ExtractionError);
}

static ZippedFile flat_file(size_t size) {
  ZippedFile file{"a", std::string(size, 'a'), 8};
  auto packed_size = compressBound(size);
  file.packed.emplace(packed_size, '\0');
  compress2(reinterpret_cast<Bytef*>(file.packed->data()), &packed_size,
            reinterpret_cast<const Bytef*>(file.content.data()), size, 1);
  // Drops 2 bytes at the front and 4 at the end: of 100 bytes, the 94 from index 2 on remain.
  file.packed = file.packed->substr(2, packed_size - 6);  // without zlib's header and checksum, which zip archives omit
  return file;
}

TEST(ZipArchive, UnpacksPlainPicturesWithinALimit) {
  auto file = flat_file(64 << 20);
  auto unpacked = TemporaryFile::create().value();
  // One file unpacks to 64 MiB and passes, while nine need 576 MiB and fail, so the limit applies
  // to the archive as a whole.
  for (size_t files : {1, 9}) {
    auto archive = TemporaryFile::create(make_zip(std::vector(files, file))).value();
    auto done = unpack_zip_archive(archive.path(), [&](size_t) { return unpacked.path(); });
    EXPECT_EQ(done.has_value(), files == 1);
  }
}
