/*
 * Describes what each model accepts, with one struct per kind of media, and wraps these structs in
 * a response shared by all kinds. OmniGenModelsResponse holds the general entries in models and,
 * in providers, a group per provider whose entries can override the general values. The three
 * templates take the details struct as their parameter, so they work with any struct that has a
 * member called model.
 */
#pragma once
// The models on offer and the options of each. Front ends build their forms from them. An absent key means "not
// specified", not "no". Some options have different names for different kinds of media. Keep these names, because
// clients rely on them.
//
// `is_disabled` tells front ends not to offer an entry's model. The entry stays in the list, and the server still
// accepts and charges orders for the model. "Retired models" in docs/providers.md says how to refuse them. Some models
// have two entries. To withdraw such a model, disable both.
#include "lib/reflect/type.h"
#include "schema/public/enums/generation_options.h"
#include "schema/public/enums/models.h"

struct OmniGenVideoModelDetails {
  // The model is the one field without OmitEmpty, because it identifies the entry. The braces
  // start it at the enumeration's zero value instead of an indeterminate one, so every entry must
  // set it.
  CommonVideoModel model{};
  reflect::OmitEmpty<ModelCreator> model_creator;
  reflect::OmitEmpty<std::string> full_name, extra_info, extra_info_short;
  reflect::OmitEmpty<bool> text_to_video_supported;
  reflect::OmitEmpty<bool> text_prompt_supported;
  reflect::OmitEmpty<uint16_t> text_prompt_max_length;
  reflect::OmitEmpty<bool> negative_text_prompt_supported;
  reflect::OmitEmpty<uint16_t> negative_text_prompt_max_length;
  // Supported and required are separate: a model can accept a starting frame without insisting on
  // one. For the ending frame there is only a supported flag.
  reflect::OmitEmpty<bool> starting_keyframe_supported, starting_keyframe_required, ending_keyframe_supported;
  reflect::OmitEmpty<bool> image_references_supported;
  reflect::OmitEmpty<uint16_t> image_references_max;
  reflect::OmitEmpty<bool> video_references_supported;
  // The second limit is for the references together, not for each: two videos of 8 seconds count
  // as 16.
  reflect::OmitEmpty<uint16_t> video_references_max, video_references_max_total_duration_seconds;
  reflect::OmitEmpty<bool> audio_references_supported;
  reflect::OmitEmpty<uint16_t> audio_references_max, audio_references_max_total_duration_seconds;
  reflect::OmitEmpty<bool> character_references_supported;
  reflect::OmitEmpty<uint16_t> character_references_max;
  reflect::OmitEmpty<bool> show_generate_with_sound_toggle;
  // Nothing in the type ties a default to its list of options, so whoever changes a list must make
  // sure that the default is still in it.
  reflect::OmitEmpty<std::vector<CommonAspectRatio>> aspect_ratio_options;
  reflect::OmitEmpty<CommonAspectRatio> aspect_ratio_default;
  reflect::OmitEmpty<std::vector<CommonResolution>> resolution_options;
  reflect::OmitEmpty<CommonResolution> resolution_default;
  reflect::OmitEmpty<std::vector<CommonBitrate>> bitrate_options;
  reflect::OmitEmpty<CommonBitrate> bitrate_default;
  reflect::OmitEmpty<std::vector<CommonVideoOutputFormat>> output_format_options;
  reflect::OmitEmpty<CommonVideoOutputFormat> output_format_default;
  reflect::OmitEmpty<std::vector<CommonQuality>> quality_options;
  // Here the word default comes first, unlike in resolution_default and the other defaults.
  reflect::OmitEmpty<CommonQuality> default_quality;
  // A minimum and maximum describe a continuous range, while duration_seconds_options can express
  // gaps, such as 5 or 10 seconds but nothing between. The batch sizes below have the same two
  // forms.
  reflect::OmitEmpty<uint16_t> duration_seconds_min, duration_seconds_max, duration_seconds_max_with_image_references;
  reflect::OmitEmpty<std::vector<uint16_t>> duration_seconds_options;
  reflect::OmitEmpty<uint16_t> duration_seconds_default;
  reflect::OmitEmpty<uint16_t> batch_size_min, batch_size_max;
  reflect::OmitEmpty<std::vector<uint16_t>> batch_size_options;
  reflect::OmitEmpty<uint16_t> batch_size_default;
  reflect::OmitEmpty<bool> is_disabled;
};

struct OmniGenImageModelDetails {
  CommonImageModel model{};
  reflect::OmitEmpty<ModelCreator> model_creator;
  reflect::OmitEmpty<std::string> full_name;
  reflect::OmitEmpty<bool> text_prompt_supported;
  reflect::OmitEmpty<uint16_t> text_prompt_max_length;
  reflect::OmitEmpty<bool> negative_text_prompt_supported;
  reflect::OmitEmpty<uint16_t> negative_text_prompt_max_length;
  // The image models say image_refs where the other kinds say image_references, so code shared
  // between the kinds can't use one name for both.
  reflect::OmitEmpty<bool> image_refs_supported;
  reflect::OmitEmpty<uint16_t> image_refs_max;
  reflect::OmitEmpty<bool> has_fixed_editing_aspect_ratio;
  reflect::OmitEmpty<std::vector<CommonAspectRatio>> aspect_ratio_options;
  // Editing has a default aspect ratio of its own, so the two values may differ for one model.
  reflect::OmitEmpty<CommonAspectRatio> aspect_ratio_default, aspect_ratio_default_when_editing;
  reflect::OmitEmpty<std::vector<CommonResolution>> resolution_options;
  reflect::OmitEmpty<CommonResolution> resolution_default;
  reflect::OmitEmpty<std::vector<CommonQuality>> quality_options;
  reflect::OmitEmpty<CommonQuality> default_quality;
  reflect::OmitEmpty<uint16_t> batch_size_min, batch_size_max;
  reflect::OmitEmpty<std::vector<uint16_t>> batch_size_options;
  reflect::OmitEmpty<uint16_t> batch_size_default;
  reflect::OmitEmpty<bool> is_disabled;
};

struct OmniGenAudioModelDetails {
  CommonAudioModel model{};
  reflect::OmitEmpty<ModelCreator> model_creator;
  reflect::OmitEmpty<std::string> full_name, extra_info, extra_info_short;
  reflect::OmitEmpty<bool> text_prompt_supported, style_prompt_supported;
  reflect::OmitEmpty<bool> audio_references_supported;
  reflect::OmitEmpty<uint16_t> audio_references_max;
  reflect::OmitEmpty<bool> image_references_supported;
  reflect::OmitEmpty<uint16_t> image_references_max;
  reflect::OmitEmpty<bool> keep_lyrics_supported, instrumental_toggle_supported, loopable_toggle_supported;
  reflect::OmitEmpty<bool> bpm_supported, musical_key_supported;
  // Sample rates need 32 bits: a common rate such as 96000 Hz exceeds 65535, the largest uint16_t.
  reflect::OmitEmpty<std::vector<uint32_t>> sample_rate_hz_options;
  reflect::OmitEmpty<uint32_t> sample_rate_hz_default;
  reflect::OmitEmpty<bool> speed_supported, volume_supported, pitch_supported;
  reflect::OmitEmpty<bool> is_disabled;
};

struct OmniGenMeshModelDetails {
  CommonMeshModel model{};
  reflect::OmitEmpty<ModelCreator> model_creator;
  reflect::OmitEmpty<std::string> full_name, extra_info, extra_info_short;
  reflect::OmitEmpty<bool> text_prompt_supported, image_input_supported, sketch_input_supported;
  reflect::OmitEmpty<bool> multi_view_supported, mesh_input_supported;
  reflect::OmitEmpty<std::vector<CommonMeshOutputType>> mesh_output_types;
  reflect::OmitEmpty<std::vector<CommonPolygonType>> polygon_types;
  reflect::OmitEmpty<bool> face_count_supported, pbr_supported, texture_toggle_supported;
  reflect::OmitEmpty<bool> texture_quality_supported, geometry_quality_supported;
  reflect::OmitEmpty<bool> is_disabled;
};

struct OmniGenSplatModelDetails {
  CommonSplatModel model{};
  reflect::OmitEmpty<ModelCreator> model_creator;
  reflect::OmitEmpty<std::string> full_name, extra_info, extra_info_short;
  reflect::OmitEmpty<bool> text_prompt_supported;
  reflect::OmitEmpty<bool> image_references_supported;
  reflect::OmitEmpty<uint16_t> image_references_max;
  // The video reference is singular and has no maximum, because a splat request carries one
  // reference_video_media_token, whereas its images are a list.
  reflect::OmitEmpty<bool> video_reference_supported, panorama_supported, disable_recaption_supported;
  reflect::OmitEmpty<bool> is_disabled;
};

template <class Details>
struct OmniGenProviderModelDetails {
  // Takes the type of the member from the details struct, so that OmniGenVideoModelDetails gives
  // CommonVideoModel here without a second template parameter.
  decltype(Details::model) model;
  // Since this is a whole Details, it has a model field of its own, which should be set to the
  // same model as the one above. An absent key inside it means that the provider doesn't differ
  // there, not that the option is missing.
  reflect::OmitEmpty<Details> overrides;  // the values in which the provider differs from the model's general entry
};

template <class Details>
struct OmniGenModelProviderDetails {
  // Has no initializer, so a default-initialized group holds an indeterminate provider until one
  // is assigned.
  GenerationProvider provider;
  std::vector<OmniGenProviderModelDetails<Details>> models;
};

template <class Details>
struct OmniGenModelsResponse {
  bool success = true;
  std::vector<Details> models;
  std::vector<OmniGenModelProviderDetails<Details>> providers;
};

// A different type from the GenerationProvider that labels the groups in the response, so neither
// converts to the other implicitly.
enum class OmniGenModelsProvider : uint8_t { Zentile, Fal, All };
constexpr auto words_of(OmniGenModelsProvider) { return words("zentile", "fal", "all"); }

// The query of the video and image lists. It is validated, but has no effect.
struct OmniGenModelsQuery {
  std::optional<OmniGenModelsProvider> provider;
};
