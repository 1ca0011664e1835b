#pragma once
// Describes how a media file was made. It is stored as JSON in the file's row and sent in responses.
#include "lib/reflect/type.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

struct FaceFusionVideoExtraInfo {
  reflect::OmitEmpty<MediaFileToken> a;  // the speech
  reflect::OmitEmpty<MediaFileToken> i;  // the image or video that shows the face
};

struct LivePortraitVideoExtraInfo {
  reflect::OmitEmpty<MediaFileToken> p;  // the portrait
  reflect::OmitEmpty<MediaFileToken> d;  // the video whose face drives it
};

struct StableDiffusionExtraInfo {
  reflect::OmitEmpty<std::string> prompt;
  reflect::OmitEmpty<uint32_t> cfg_scale;
  reflect::OmitEmpty<std::string> negative_prompt;
  reflect::OmitEmpty<std::string> lora_model_weight_token;
  reflect::OmitEmpty<std::string> lora_name;
  reflect::OmitEmpty<std::string> sampler;
  reflect::OmitEmpty<uint32_t> width;
  reflect::OmitEmpty<uint32_t> height;
  reflect::OmitEmpty<int64_t> seed;
  reflect::OmitEmpty<uint32_t> number_of_samples;
};

struct TaggedMediaFileExtraInfo
    : std::variant<FaceFusionVideoExtraInfo, LivePortraitVideoExtraInfo, StableDiffusionExtraInfo> {
  using variant::variant;
  static constexpr auto tags = words("F", "L", "S");
};

struct MediaFileExtraInfo : TaggedMediaFileExtraInfo {
  using TaggedMediaFileExtraInfo::TaggedMediaFileExtraInfo;
  void write_json(json::Writer& writer) const;
  bool read_json(json::Reader& reader);  // also reads older rows, which hold a StableDiffusionExtraInfo without its tag
};

}  // namespace mysql_queries
