#pragma once
// The tags in requests and responses.
#include "schema/database/mysql_queries/queries/tags/tags.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"

struct TagDetails {
  TagToken tag_token;
  std::string tag_value, tag_value_lowercase;
  uint32_t use_count;
};

// Converts any row that contains a tag.
template <class Row>
TagDetails tag_row_to_details(const Row& tag) {
  return {tag.token, tag.tag_value, tag.tag_value_lowercase, tag.use_count};
}
template <class Row>
std::vector<TagDetails> tag_rows_to_details(const std::vector<Row>& tags) {
  std::vector<TagDetails> all;
  for (const Row& tag : tags) all.push_back(tag_row_to_details(tag));
  return all;
}

// Requests must have exactly one of these two, which may be empty.
struct TagInput {
  std::optional<std::string> maybe_tags;  // separated by commas
  std::optional<std::vector<std::string>> maybe_tags_list;
};
// Returns each tag once, in its first spelling.
Result<std::vector<mysql_queries::NewTagValue>, CommonWebError> parse_tag_input(const TagInput& input);

// Trims the text. Accepts an empty one.
Result<mysql_queries::NewTagValue, CommonWebError> parse_tag_value(std::string_view text);
