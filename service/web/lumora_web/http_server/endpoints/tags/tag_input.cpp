/*
 * Turns the tag fields of a request into trimmed, distinct tags with their lower-case forms.
 * entries picks the one field that was given and splits it, parse_each_once parses and filters the
 * pieces, and an error in either step ends the whole request.
 */
#include "service/web/lumora_web/http_server/endpoints/tags/tag_input.h"

#include "lib/runtime/offload_if_many.h"
#include "lib/text/text.h"
#include "service/web/lumora_web/http_server/web_utils/bulk_requests.h"

using mysql_queries::NewTagValue;

static constexpr size_t longest_tag = 255, most_tags = 100;

Result<NewTagValue, CommonWebError> parse_tag_value(std::string_view text) {
  text = trim(text);
  NewTagValue value{std::string(text), to_lower(text)};
  // Checks both forms because lower case can be longer: 200 times "İ" fits, but becomes 400
  // characters. Characters count, not bytes, so 255 times "é" passes.
  for (const auto& form : {value.tag_value, value.tag_value_lowercase})
    if (truncate_str(form, longest_tag).size() < form.size())
      return fail(CommonWebError::bad_input(fmt::format("tag is too long (max {} characters)", longest_tag)));
  return value;
}

// The views point into input, which must outlive them. List entries are not split, so "Cat, dog"
// there is one tag.
static Result<std::vector<std::string_view>, CommonWebError> entries(const TagInput& input) {
  if (input.maybe_tags && input.maybe_tags_list)
    return fail(CommonWebError::bad_input("supply either maybe_tags or maybe_tags_list, not both"));
  if (input.maybe_tags) return comma_separated(*input.maybe_tags);
  if (input.maybe_tags_list)
    return std::vector<std::string_view>(input.maybe_tags_list->begin(), input.maybe_tags_list->end());
  return fail(CommonWebError::bad_input("supply one of maybe_tags or maybe_tags_list"));
}

static Result<std::vector<NewTagValue>, CommonWebError> parse_each_once(const std::vector<std::string_view>& entries) {
  std::vector<NewTagValue> values;
  std::set<std::string> seen;
  for (auto entry : entries) {
    auto value = TRY(parse_tag_value(entry));
    if (!value.tag_value.empty() && seen.insert(value.tag_value_lowercase).second) values.push_back(std::move(value));
  }
  // Counts only distinct tags that are not empty, so repeated ones do not use up the limit.
  TRY(refuse_too_many(values.size(), "tags", most_tags));
  return values;
}

Result<std::vector<NewTagValue>, CommonWebError> parse_tag_input(const TagInput& input) {
  auto given = TRY(entries(input));
  return runtime::offload_if_many(given.size(), [] { return 0; }, [&] { return parse_each_once(given); });
}
