#pragma once
// Media files in responses. Responses contain different fields in different orders, so each response lists the names of
// its fields in a constant outside of all functions:
//
//   const MediaFileInfo<MediaFileListItem> entry("token media_class media_links cover_image/compact ...");
//   ... reply.results = entry.of_all(std::move(rows), call.server.media_host);
//
// A name refers to a column of the row, or to a value that is made from the row (see media_file_info.cpp). The part
// after a slash selects one of several forms of the value, and isn't part of the JSON key. An unknown name aborts the
// program when it starts.
#include "lib/json/json.h"
#include "schema/database/mysql_queries/queries/media_files/media_file_records.h"
#include "service/web/lumora_web/http_server/common_responses/media_links.h"
#include "service/web/lumora_web/http_server/web_utils/shorten_texts.h"

// Options for the description of a single file.
struct MediaFileView {
  bool by_moderator = false;
  std::optional<std::string> maybe_older_result_path = {};      // for results of the older voices
  std::optional<VideoThumbnailInfo> maybe_thumbnail_info = {};  // if the row doesn't contain it
};

// Returns the media file of a row, which may contain further columns.
template <class Row>
const auto& media_file_of(const Row& row) {
  if constexpr (requires { row.file; }) return row.file;
  else return row;
}

// A media file as JSON.
struct MediaFileDetails : json::Raw {};

// Returns the keys and types that each existing MediaFileInfo writes, for the description of the endpoints. The map's
// keys only make its order the same in every build.
using MediaFileFields = std::map<std::string, reflect::TypeOf>;
std::multimap<std::string, MediaFileFields>& fields_of_media_files();

// Never create one in a handler. The list above isn't locked, and must be complete when the program starts.
template <class Row>
class MediaFileInfo {
 public:
  explicit MediaFileInfo(std::string_view names);
  ~MediaFileInfo() { fields_of_media_files().erase(types_); }
  MediaFileInfo(const MediaFileInfo&) = delete;

  MediaFileDetails of(const Row& row, const MediaHost& host, const MediaFileView& view = {}) const;
  std::vector<MediaFileDetails> of_all(std::vector<Row> rows, const MediaHost& host) const {
    shorten_texts(reflect::type_of<std::vector<Row>>(), &rows);
    std::vector<MediaFileDetails> all;
    for (const Row& row : rows) all.push_back(of(row, host));
    return all;
  }

 private:
  struct Shown;  // a file while it is written to a response
  struct Value {
    reflect::TypeOf type;
    void (*write)(const Shown& file, json::Writer& json) = nullptr;  // null for a column
  };
  struct Field {
    std::string key;  // includes the JSON punctuation around it
    Value value;
    size_t offset = 0;  // of a column
  };
  static std::map<std::string_view, Value> made_from_row();

  std::vector<Field> fields_;
  std::multimap<std::string, MediaFileFields>::iterator types_;
};

struct SimpleEntityStats {
  uint32_t positive_rating_count = 0, bookmark_count = 0;
};
SimpleEntityStats entity_stats(const mysql_queries::MediaFileStats& stats);
