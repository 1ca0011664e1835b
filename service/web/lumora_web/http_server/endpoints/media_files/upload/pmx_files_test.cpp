/*
 * Checks choose_pmx_files by writing each result as one line of text, so that a case needs only
 * its entries and that line.
 */
#include "service/web/lumora_web/http_server/endpoints/media_files/upload/pmx_files.h"

#include <gtest/gtest.h>

TEST(PmxFiles, AreNamedRelativeToTheLargestModel) {
  // In the third case "mod" is a prefix of the text "model" but not the same folder, so the paths
  // stay whole.
  struct {
    std::vector<ZipEntry> entries;
    std::string_view chosen;
  } cases[] = {
      {{{"doll/tex/body.png"}, {"doll/readme.txt"}, {"doll/doll.pmx"}}, "tex/body.png readme.txt * "},
      {{{"model/m.pmx"}, {"textures/a.png"}}, "* textures/a.png "},
      {{{"mod/m.pmx"}, {"model/x.png"}}, "* model/x.png "},
      {{{"M.PMX"}, {"tex/a.png"}}, "* tex/a.png "},
      {{{"a.pmx", 300}, {"b.pmx", 300}, {"c.pmx", 100}}, "- * - "},
      {{{"a/b.pmx"}, {"a/../x.png"}}, "file error"},
      {{{"a.png"}}, "no pmx files"},
  };
  for (const auto& [entries, chosen] : cases) {
    auto files = choose_pmx_files(entries);
    std::string text(files ? "" : files.error());
    // The model is written as "*" and an entry with an empty name, another PMX file, as "-".
    for (size_t i = 0; files && i < entries.size(); ++i)
      text += (i == files->model ? "*" : files->names[i].empty() ? "-" : files->names[i].string()) + " ";
    EXPECT_EQ(text, chosen);
  }
}
