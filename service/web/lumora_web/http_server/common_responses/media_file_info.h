#pragma once
// Media files in replies. Each reply shows other things of them in an order of its own, and just names these:
//
//   static const MediaFileInfo<MediaFileListItem> entry("token media_class media_links cover_image/compact ...");
//   reply.results = entry.of_all(std::move(rows), call.server.media_host);
//
// A name is that of a column in the row or of something made from the row (see media_file_info.cpp); what follows a
// slash tells forms of the same thing apart. An unknown name is a mistake in the program and ends it at its start.
#include "lib/json/json.h"
#include "schema/database/mysql_queries/queries/media_files/media_file_records.h"
#include "service/web/lumora_web/http_server/common_responses/media_links.h"
#include "service/web/lumora_web/http_server/web_utils/shorten_texts.h"

// How one file is shown when it isn't as usual.
struct MediaFileView {
  bool by_moderator = false;
  std::optional<std::string> maybe_older_result_path = {};      // the file stands for a result of the older voices
  std::optional<VideoThumbnailInfo> maybe_thumbnail_info = {};  // where the row doesn't know
};

// Of a row that tells more than its media file.
template <class Row>
const auto& media_file_of(const Row& row) {
  if constexpr (requires { row.file; }) return row.file;
  else return row;
}

template <class Row>
class MediaFileInfo {
 public:
  explicit MediaFileInfo(std::string_view names);

  json::Raw of(const Row& row, const MediaHost& host, const MediaFileView& view = {}) const;
  std::vector<json::Raw> of_all(std::vector<Row> rows, const MediaHost& host) const {
    shorten_texts(reflect::type_of<std::vector<Row>>(), &rows);
    std::vector<json::Raw> all;
    for (const Row& row : rows) all.push_back(of(row, host));
    return all;
  }

 private:
  struct Shown;  // a file on its way into a reply
  using Write = void (*)(const Shown& file, json::Writer& json);
  struct Field {
    std::string key;  // with what stands around it in JSON
    Write write = nullptr;
    reflect::TypeOf type = nullptr;  // of a column, where there is nothing to make
    size_t offset = 0;
  };
  static std::map<std::string_view, Write> made_from_row();

  std::vector<Field> fields_;
};

struct SimpleEntityStats {
  uint32_t positive_rating_count = 0, bookmark_count = 0;
};
SimpleEntityStats entity_stats(const mysql_queries::MediaFileStats& stats);
