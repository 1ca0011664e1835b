#include "lib/toml/read_toml_file.h"

#include <gtest/gtest.h>

#include "lib/files/temporary_file.h"

struct PartnerKey {
  std::string name;
  std::optional<int> limit;
};
struct PartnerKeys {
  std::vector<PartnerKey> keys;
};

static std::string read(std::string_view text) {
  auto file = TemporaryFile::create(text);
  auto keys = read_toml_file_to_struct<PartnerKeys>(file->path());
  return keys ? debug(*keys) : keys.error().cause()->message();
}

TEST(ReadTomlFile, FillsARecordOrSaysWhatIsWrong) {
  EXPECT_EQ(
      read("# partners\n[[keys]]\nname = \"é\\\"\"\nlimit = 3\n\n[[keys]]\nname = 'b'\n"),
      R"(PartnerKeys { keys: [PartnerKey { name: "é\"", limit: Some(3) }, PartnerKey { name: "b", limit: None }] })");
  EXPECT_EQ(read(""), "missing field `keys`");
  EXPECT_EQ(read("[[keys]]\nname = 5"), "invalid type: integer `5`, expected a string");
  EXPECT_TRUE(read("keys = []\nkeys = [").ends_with(" at line 2")) << read("keys = []\nkeys = [");
  EXPECT_FALSE(read_toml_file_to_struct<PartnerKeys>("/nowhere.toml"));
}
