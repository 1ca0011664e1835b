/*
 * Fills rows by hand, writes them through MediaFileInfo objects and compares the complete JSON
 * text, so a changed key, order or null breaks a test. One test varies the origin's model on a
 * plain media file row. The other uses a row that has a media file inside it and a column of its
 * own.
 */
#include "service/web/lumora_web/http_server/common_responses/media_file_info.h"

#include <gtest/gtest.h>

#include "schema/database/mysql_queries/queries/folders/folder_media_files.h"
#include "tests/testing/support.h"

using namespace mysql_queries;

static const MediaHost host{"https://cdn", true};

// The model is written if its type is known and its token and title are either both present or
// both absent. A type with just one of the two gives null, and so does a token with a title but no
// type.
TEST(MediaFileInfo, OriginOmitsAnIncompleteModel) {
  using Text = std::optional<std::string>;
  using Type = std::optional<MediaFileOriginModelType>;
  const MediaFileInfo<MediaFileListItem> info("origin maybe_creator");
  const std::tuple<Type, Text, Text, std::string_view> cases[] = {
      {std::nullopt, "weight_1", "Fox", "null"},
      {MediaFileOriginModelType::RvcV2, "weight_1", "Fox",
       R"({"model_type":"rvc_v2","token":"weight_1","title":"Fox"})"},
      {MediaFileOriginModelType::RvcV2, std::nullopt, std::nullopt, R"({"model_type":"rvc_v2"})"},
      {MediaFileOriginModelType::RvcV2, "weight_1", std::nullopt, "null"},
      {MediaFileOriginModelType::RvcV2, std::nullopt, "Fox", "null"},
  };
  for (const auto& [type, token, title, model] : cases) {
    MediaFileListItem file{};
    file.origin_category = MediaFileOriginCategory::Upload;
    file.origin_product_category = MediaFileOriginProductCategory::Vst;
    file.maybe_origin_model_type = type;
    file.maybe_origin_model_token = token;
    file.maybe_origin_model_title = title;
    file.creator = {UserToken("user_1"), "ann", "Ann", std::nullopt};  // incomplete, and therefore left out
    EXPECT_EQ(info.of(file, host).text,
              fmt::format(R"({{"origin":{{"origin_category":"upload","product_category":"vst","maybe_model":{}}},)"
                          R"("maybe_creator":null}})",
                          model));
  }
}

// The row's file member supplies the values up to maybe_frame_width, and added_to_folder_at comes
// from the row itself. The key cover_image loses its /compact, and the cover's hash cd becomes the
// path c/cd/cd.png.
TEST(MediaFileInfo, ShowsColumnsOutsideOfTheMediaFile) {
  FolderMediaFileRow row{};
  row.file.token = MediaFileToken("abc");
  row.file.location.public_bucket_directory_hash = "ab";
  row.file.cover_image = {"cd", std::nullopt, ".png"};
  row.file.maybe_frame_width = 7;
  row.file.maybe_origin_filename = "a.png";
  row.added_to_folder_at = DateTime(std::chrono::seconds(1));
  const MediaFileInfo<FolderMediaFileRow> info(
      "token public_bucket_url cover_image/compact maybe_original_filename maybe_frame_width added_to_folder_at");
  EXPECT_EQ(info.of(row, host).text, one_line(R"(
      {"token":"abc","public_bucket_url":"https://cdn/media/a/ab/file.bin",
      "cover_image":{"maybe_links":{"cdn_url":"https://cdn/media/c/cd/cd.png",
      "thumbnail_template":"https://cdn/cdn-cgi/image/width={WIDTH},quality=95/media/c/cd/cd.png"},
      "default_cover":{"image_index":9,"color_index":0}},"maybe_original_filename":"a.png","maybe_frame_width":7,
      "added_to_folder_at":"1970-01-01T00:00:01Z"})"));
}
