/*
 * Writes the info as tagged JSON and reads either that or an image's untagged fields.
 */
#include "schema/database/mysql_queries/payloads/media_file_extra_info.h"

#include "lib/json/json.h"

namespace mysql_queries {

void MediaFileExtraInfo::write_json(json::Writer& writer) const { writer.value<TaggedMediaFileExtraInfo>(*this); }

bool MediaFileExtraInfo::read_json(json::Reader& reader) {
  std::string_view text;
  // Takes the value's whole text, since it may have to be parsed twice.
  if (!reader.skip(&text)) return false;
  auto tagged = json::read<TaggedMediaFileExtraInfo>(text);
  if (tagged) {
    static_cast<TaggedMediaFileExtraInfo&>(*this) = *std::move(tagged);
    return true;
  }
  // Without this word the tagged error is reported: {"width":512} gives unknown variant `width`.
  if (text.find("prompt") == text.npos) return reader.fail(tagged.error().message);
  auto untagged = json::read<StableDiffusionExtraInfo>(text);
  if (!untagged) return reader.fail(untagged.error().message);
  emplace<StableDiffusionExtraInfo>(*std::move(untagged));
  return true;
}

}  // namespace mysql_queries
