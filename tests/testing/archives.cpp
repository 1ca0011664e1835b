#include "tests/testing/archives.h"

#include <archive.h>
#include <archive_entry.h>
#include <gtest/gtest.h>

std::string make_zip(const std::vector<std::pair<std::string, std::string>>& files) {
  size_t most = 1024;
  for (const auto& [name, content] : files) most += content.size() + 3 * name.size() + 512;
  std::string bytes(most, '\0');
  size_t size = 0;
  auto* zip = archive_write_new();
  archive_write_set_format_zip(zip);
  archive_write_set_options(zip, "zip:compression=store,zip:hdrcharset=UTF-8");
  archive_write_set_bytes_in_last_block(zip, 1);
  EXPECT_EQ(archive_write_open_memory(zip, bytes.data(), bytes.size(), &size), ARCHIVE_OK);
  for (const auto& [name, content] : files) {
    auto* entry = archive_entry_new();
    archive_entry_update_pathname_utf8(entry, name.c_str());
    archive_entry_set_filetype(entry, name.ends_with('/') ? AE_IFDIR : AE_IFREG);
    archive_entry_set_perm(entry, 0644);
    archive_entry_set_size(entry, static_cast<int64_t>(content.size()));
    EXPECT_GE(archive_write_header(zip, entry), ARCHIVE_WARN) << name << archive_error_string(zip);
    archive_write_data(zip, content.data(), content.size());
    archive_entry_free(entry);
  }
  EXPECT_EQ(archive_write_close(zip), ARCHIVE_OK);
  archive_write_free(zip);
  bytes.resize(size);
  return bytes;
}
