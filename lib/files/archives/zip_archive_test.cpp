#include "lib/files/archives/zip_archive.h"

#include <gtest/gtest.h>

#include "lib/files/filesys/filesys.h"
#include "lib/files/scoped_temp_dir.h"
#include "lib/files/temporary_file.h"
#include "tests/testing/archives.h"

static std::string list(const std::string& bytes, size_t most_entries = 10) {
  auto file = TemporaryFile::create(bytes).value();
  auto entries = list_zip_archive(file.path(), most_entries);
  if (!entries) return std::string(to_str(entries.error()));
  std::string text;
  for (const auto& entry : *entries) text += fmt::format("{}:{} ", entry.path.string(), entry.size);
  return text;
}

TEST(ZipArchive, ListsFilesThatStayInside) {
  EXPECT_EQ(list(make_zip({{"a/", ""}, {"a/é.png", "123"}, {"__MACOSX/../x", ""}, {"b/../c", "1"}})),
            "a/é.png:3 b/../c:1 ");
  for (auto name : {"../a", "/a", "a/../../b"})
    EXPECT_EQ(list(make_zip({{"a", ""}, {name, ""}})), "file error") << name;
  EXPECT_EQ(list(make_zip({{"a/", ""}, {"b", ""}, {"c/", ""}}), 3), "b:0 ");
  EXPECT_EQ(list(make_zip({{"a/", ""}, {"b", ""}, {"c/", ""}}), 2), "too many files");
  EXPECT_EQ(list("no archive"), "invalid archive file");
  EXPECT_EQ(list("PK\3\4 no archive"), "invalid archive file");
}

TEST(ZipArchive, UnpacksWhatIsAskedForAndNotTooMuch) {
  auto folder = ScopedTempDirCreator::auto_setup().new_tempdir("zip").value();
  auto bytes = make_zip({{"a", std::string(200'000, 'a')}, {"b/", ""}, {"b/c", "second"}});
  auto file = TemporaryFile::create(bytes).value();
  auto second = [&](size_t number) { return number == 1 ? std::optional(folder.path() / "c") : std::nullopt; };
  EXPECT_TRUE(unpack_zip_archive(file.path(), second, 6));
  EXPECT_EQ(filesys::file_read_bytes(folder.path() / "c"), "second");
  auto all = [&](size_t number) { return std::optional(folder.path() / std::to_string(number)); };
  EXPECT_EQ(unpack_zip_archive(file.path(), all, 200'005).error(), ZipError::ExtractionError);
  bytes[bytes.find("second")] = 'S';
  auto damaged = TemporaryFile::create(bytes).value();
  EXPECT_EQ(unpack_zip_archive(damaged.path(), second).error(), ZipError::ExtractionError);
}
