#include "lib/files/list_file.h"

#include <gtest/gtest.h>

#include "lib/files/temporary_file.h"

TEST(ListFile, SkipsCommentsEmptyLinesAndWhatIsNotText) {
  auto file = TemporaryFile::create("# people\r\n user_1 \r\n\n\t# more\n\xff\nuser #2\nlast");
  EXPECT_EQ(read_list_file(file->path()).value(), (std::vector<std::string>{"user_1", "user #2", "last"}));
  EXPECT_FALSE(read_list_file("/nowhere.txt"));
  auto saved_on_windows = TemporaryFile::create("\ufeffuser_1\r\nuser_2\r\n");
  EXPECT_EQ(read_list_file(saved_on_windows->path()).value(), (std::vector<std::string>{"user_1", "user_2"}));
}
