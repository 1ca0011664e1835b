/*
 * Builds the table of video models offered for generation, with what each accepts: prompts,
 * keyframes, reference media, aspect ratios, resolutions and durations. One function per group of
 * models adds its entries to a shared Catalogue, either singly or as a family, where the first
 * argument holds the common values and the entries after it hold what is particular to each model.
 * The builder near the end runs these functions in a fixed order and turns the catalogue into the
 * response constant. That constant is filled during static initialization, so the shared option
 * lists must stay defined above it.
 */
#include "service/web/lumora_web/configs/omni_gen/catalogue.h"

using enum CommonVideoModel;
using enum CommonAspectRatio;
using enum CommonResolution;
using Videos = Catalogue<OmniGenVideoModelDetails>;

// The order runs by width over height: 21:9 is about 2.33, 16:9 about 1.78, 4:3 about 1.33, then
// 1, 0.75 and about 0.56. The order is part of the data, which is why lists with the same ratios
// in another order exist separately. A model whose entry uses a different order should keep its
// own list.
static const Ratios widest_to_tallest{WideTwentyOneByNine, WideSixteenByNine, WideFourByThree, Square,
                                      TallThreeByFour,     TallNineBySixteen};
// Same sequence as widest_to_tallest with Auto in front. The two are separate constants, so a
// ratio added to one must be added to the other by hand if both groups of models support it.
static const Ratios auto_then_widest_to_tallest{Auto,   WideTwentyOneByNine, WideSixteenByNine, WideFourByThree,
                                                Square, TallThreeByFour,     TallNineBySixteen};
// Each wide ratio is followed by its inverse, 16:9 by 9:16 and 4:3 by 3:4, with the square last.
// There is neither Auto nor 21:9 here, so it can't stand in for the lists above.
static const Ratios wide_and_tall_in_turn{WideSixteenByNine, TallNineBySixteen, WideFourByThree, TallThreeByFour,
                                          Square};
// These lists are shared by several families, so adding a resolution here offers it for all the
// models that use the list. To change a single model, give that model's entry its own list
// instead.
static const Resolutions up_to_720p{FourEightyP, SevenTwentyP};
static const Resolutions up_to_1080p{FourEightyP, SevenTwentyP, TenEightyP};
static const Resolutions up_to_4k{FourEightyP, SevenTwentyP, TenEightyP, FourK};
// Unlike the up_to lists, this one has no 480p. A model that moves from up_to_1080p to this list
// must not keep 480p as its default.
static const Resolutions high_definition{SevenTwentyP, TenEightyP};
// The element type is deduced from the enumerators, giving a vector of CommonBitrate.
static const std::vector both_bitrates{CommonBitrate::Normal, CommonBitrate::High};
// Used for batch sizes (up_to_four, only_one) and for durations in seconds (five_or_ten). A
// duration list means exactly these values: five_or_ten permits 5 and 10 but not 7, whereas
// duration_seconds_min and duration_seconds_max describe a range.
static const Numbers up_to_four{1, 2, 3, 4}, only_one{1}, five_or_ten{5, 10};

// The resolution lists differ per model, but the default is shared, so it has to be in both lists.
// 720p is: Flux 3 has 720p and 1080p, the draft model only 720p. Changing the shared default to
// 1080p would leave the draft model with a default it doesn't offer.
static void flux_video_models(Videos& videos) {
  // Designated initializers must name the fields in the order in which the struct declares them,
  // or the code doesn't compile. Put a new field at its declared place, not at the end of the
  // entry.
  videos.add_family({.model_creator = ModelCreator::BlackForestLabs,
                     .text_prompt_supported = true,
                     .starting_keyframe_supported = true,
                     .ending_keyframe_supported = true,
                     .show_generate_with_sound_toggle = true,
                     .aspect_ratio_options = auto_then_widest_to_tallest,
                     .aspect_ratio_default = Auto,
                     .resolution_default = SevenTwentyP,
                     .duration_seconds_min = 5,
                     .duration_seconds_max = 20,
                     .duration_seconds_default = 5},
                    {{.model = Flux3, .full_name = "Flux 3", .resolution_options = high_definition},
                     {.model = Flux3Draft,
                      .full_name = "Flux 3 Draft",
                      .extra_info_short = "Fast low-cost drafts",
                      .resolution_options = Resolutions{SevenTwentyP}}});
}

// The longest duration depends on the input: up to 15 seconds in general, but 10 once image
// references are used. The default of 8 lies within both limits, so it stays valid when a user
// adds a reference image. Only the first model accepts such references, up to 7 of them.
static void grok_video_models(Videos& videos) {
  // For Grok Imagine 1.5, text_prompt_supported stays true while text_to_video_supported is false.
  // These are different things: the model takes a prompt of up to 4096 characters, but not a
  // prompt alone, since it needs a starting frame, as its extra_info tells the user.
  videos.add_family({.model_creator = ModelCreator::Grok,
                     .text_prompt_supported = true,
                     .starting_keyframe_supported = true,
                     .ending_keyframe_supported = false,
                     .aspect_ratio_options = Ratios{Auto, WideSixteenByNine, WideFourByThree, WideThreeByTwo, Square,
                                                    TallTwoByThree, TallThreeByFour, TallNineBySixteen},
                     .aspect_ratio_default = WideSixteenByNine,
                     .resolution_default = SevenTwentyP,
                     .duration_seconds_min = 1,
                     .duration_seconds_max = 15,
                     .duration_seconds_max_with_image_references = 10,
                     .duration_seconds_default = 8},
                    {{.model = GrokImagineVideo,
                      .full_name = "Grok Imagine",
                      .image_references_supported = true,
                      .image_references_max = 7,
                      .resolution_options = up_to_720p},
                     {.model = GrokImagineVideo1p5,
                      .full_name = "Grok Imagine 1.5",
                      .extra_info = "Fast and high quality. Requires a starting frame.",
                      .extra_info_short = "Fast and high quality",
                      .text_to_video_supported = false,
                      .text_prompt_max_length = 4096,
                      .image_references_supported = false,
                      .resolution_options = up_to_1080p}});
}

// A single model, so it is added with add and carries all its values itself, including the
// model_creator that a family would otherwise supply. Ending keyframes are not mentioned, which
// leaves that field at its initial state rather than setting it to false.
static void happy_horse_video_models(Videos& videos) {
  videos.add(
      {.model = HappyHorse1p0,
       .model_creator = ModelCreator::Alibaba,
       .full_name = "Happy Horse 1.0",
       .text_prompt_supported = true,
       .starting_keyframe_supported = true,
       .aspect_ratio_options = Ratios{WideSixteenByNine, WideFourByThree, Square, TallThreeByFour, TallNineBySixteen},
       .aspect_ratio_default = WideSixteenByNine,
       .resolution_options = high_definition,
       .resolution_default = SevenTwentyP,
       .duration_seconds_min = 3,
       .duration_seconds_max = 15,
       .duration_seconds_default = 5,
       .batch_size_options = up_to_four,
       .batch_size_default = 1});
}

// Durations are a list here, so a request has 5 or 10 seconds and nothing between. No resolution
// options are set for these models. Only Kling 1.6 Pro adds image references, at most 4.
static void kling_video_models(Videos& videos) {
  videos.add_family({.model_creator = ModelCreator::Kling,
                     .text_prompt_supported = true,
                     .starting_keyframe_supported = true,
                     .ending_keyframe_supported = true,
                     .aspect_ratio_options = Ratios{WideSixteenByNine, Square, TallNineBySixteen},
                     .aspect_ratio_default = WideSixteenByNine,
                     .duration_seconds_options = five_or_ten,
                     .duration_seconds_default = 5},
                    {{.model = Kling16Pro,
                      .full_name = "Kling 1.6 Pro",
                      .image_references_supported = true,
                      .image_references_max = 4},
                     {.model = Kling2p5TurboPro, .full_name = "Kling 2.5 Turbo Pro"},
                     {.model = Kling2p6Pro, .full_name = "Kling 2.6 Pro"}});
}

// Holds the entries marked is_disabled. Kling16Pro, Kling2p5TurboPro and Kling2p6Pro also have
// entries in kling_video_models with different values; image references for 1.6 Pro, for example,
// are set only there. An edit to one entry doesn't reach the other, so look at both when one of
// these models changes.
static void kling_disabled_video_models(Videos& videos) {
  // The durations are left to the entries because the models use two schemes: the 3.0 models have
  // a range of 3 to 15 seconds, the others the list of 5 and 10. The shared default of 5 fits
  // both. Prompts, ending keyframes and sound also vary, so the entries that support them say so
  // themselves.
  videos.add_family({.model_creator = ModelCreator::Kling,
                     .starting_keyframe_supported = true,
                     .aspect_ratio_options = Ratios{Square, WideSixteenByNine, TallNineBySixteen},
                     .aspect_ratio_default = WideSixteenByNine,
                     .duration_seconds_default = 5,
                     .is_disabled = true},
                    {{.model = Kling16Pro,
                      .full_name = "Kling 1.6 Pro",
                      .ending_keyframe_supported = true,
                      .duration_seconds_options = five_or_ten},
                     {.model = Kling21Pro,
                      .full_name = "Kling 2.1 Pro",
                      .ending_keyframe_supported = true,
                      .duration_seconds_options = five_or_ten},
                     {.model = Kling21Master, .full_name = "Kling 2.1 Master", .duration_seconds_options = five_or_ten},
                     {.model = Kling2p5TurboPro,
                      .full_name = "Kling 2.5 Turbo Pro",
                      .text_prompt_supported = true,
                      .ending_keyframe_supported = true,
                      .duration_seconds_options = five_or_ten},
                     {.model = Kling2p6Pro,
                      .full_name = "Kling 2.6 Pro",
                      .text_prompt_supported = true,
                      .show_generate_with_sound_toggle = true,
                      .duration_seconds_options = five_or_ten},
                     {.model = Kling3p0Pro,
                      .full_name = "Kling 3.0 Pro",
                      .text_prompt_supported = true,
                      .ending_keyframe_supported = true,
                      .show_generate_with_sound_toggle = true,
                      .duration_seconds_min = 3,
                      .duration_seconds_max = 15},
                     {.model = Kling3p0Standard,
                      .full_name = "Kling 3.0 Standard",
                      .text_prompt_supported = true,
                      .ending_keyframe_supported = true,
                      .show_generate_with_sound_toggle = true,
                      .duration_seconds_min = 3,
                      .duration_seconds_max = 15}});
}

// The three models differ only in identifier and name, so any change to the shared values applies
// to all of them. If one gains a different limit, set it in that model's entry and leave the
// family value for the rest.
static void minimax_video_models(Videos& videos) {
  // The limits on reference media work together: up to 3 videos, but no more than 15 seconds in
  // total, so three clips of 5 seconds fit while two of 8 seconds, 16 in total, don't. Audio has
  // the same pair of limits. The resolutions go from 720p straight to 2K, so none of the shared
  // lists matches.
  videos.add_family({.model_creator = ModelCreator::Hailuo,
                     .text_prompt_supported = true,
                     .text_prompt_max_length = 7000,
                     .starting_keyframe_supported = true,
                     .ending_keyframe_supported = true,
                     .image_references_supported = true,
                     .image_references_max = 9,
                     .video_references_supported = true,
                     .video_references_max = 3,
                     .video_references_max_total_duration_seconds = 15,
                     .audio_references_supported = true,
                     .audio_references_max = 3,
                     .audio_references_max_total_duration_seconds = 15,
                     .aspect_ratio_options = widest_to_tallest,
                     .aspect_ratio_default = WideSixteenByNine,
                     .resolution_options = Resolutions{SevenTwentyP, TwoK},
                     .resolution_default = TwoK,
                     .duration_seconds_min = 5,
                     .duration_seconds_max = 15,
                     .duration_seconds_default = 5},
                    {{.model = MinimaxH3, .full_name = "MiniMax H3"},
                     {.model = MinimaxH3Turbo, .full_name = "MiniMax H3 Turbo"},
                     {.model = MinimaxH3Ultra, .full_name = "MiniMax H3 Ultra"}});
}

// Disabled, yet still registered and still named in the list handed to serving below. It sets no
// prompt support and uses the fixed durations of 5 and 10 seconds, unlike the later Seedance
// models, which have a range.
static void seedance_1p0_video_models(Videos& videos) {
  videos.add({.model = Seedance10Lite,
              .model_creator = ModelCreator::Bytedance,
              .full_name = "Seedance 1.0 Lite",
              .starting_keyframe_supported = true,
              .ending_keyframe_supported = true,
              .aspect_ratio_options = auto_then_widest_to_tallest,
              .aspect_ratio_default = WideSixteenByNine,
              .resolution_options = up_to_1080p,
              .resolution_default = SevenTwentyP,
              .duration_seconds_options = five_or_ten,
              .duration_seconds_default = 5,
              .is_disabled = true});
}

// The ratio list is written out because Auto comes last here, while auto_then_widest_to_tallest
// has it first. Swapping in the shared list would keep the same choices but change their order.
static void seedance_1p5_video_models(Videos& videos) {
  videos.add({.model = Seedance1p5Pro,
              .model_creator = ModelCreator::Bytedance,
              .full_name = "Seedance 1.5 Pro",
              .text_prompt_supported = true,
              .starting_keyframe_supported = true,
              .ending_keyframe_supported = true,
              .show_generate_with_sound_toggle = true,
              .aspect_ratio_options = Ratios{WideTwentyOneByNine, WideSixteenByNine, WideFourByThree, Square,
                                             TallThreeByFour, TallNineBySixteen, Auto},
              .aspect_ratio_default = WideSixteenByNine,
              .resolution_options = up_to_1080p,
              .resolution_default = TenEightyP,
              .duration_seconds_min = 4,
              .duration_seconds_max = 12,
              .duration_seconds_default = 8});
}

// Most limits are common to the nine models; the entries vary in resolution, character references,
// bitrate default and descriptions. The family stops at 720p, and the three entries that are
// neither fast nor mini raise this to 4K. The Fast and Mini entries set no resolutions of their
// own and so rely on the family's list.
static void seedance_2p0_video_models(Videos& videos) {
  constexpr auto normal = CommonBitrate::Normal;
  // character_references_max is 9 although support is false at this level. The number matters for
  // the entries that turn support on, namely Seedance2p0, Seedance2p0Fast and Seedance2p0Mini,
  // which set only the flag and don't repeat the maximum.
  videos.add_family(
      {.model_creator = ModelCreator::Bytedance,
       .text_prompt_supported = true,
       .text_prompt_max_length = 10000,
       .starting_keyframe_supported = true,
       .ending_keyframe_supported = true,
       .image_references_supported = true,
       .image_references_max = 9,
       .video_references_supported = true,
       .video_references_max = 3,
       .video_references_max_total_duration_seconds = 15,
       .audio_references_supported = true,
       .audio_references_max = 3,
       .audio_references_max_total_duration_seconds = 15,
       .character_references_supported = false,
       .character_references_max = 9,
       .aspect_ratio_options = widest_to_tallest,
       .aspect_ratio_default = WideSixteenByNine,
       .resolution_options = up_to_720p,
       .resolution_default = SevenTwentyP,
       .bitrate_options = both_bitrates,
       .duration_seconds_min = 4,
       .duration_seconds_max = 15,
       .duration_seconds_default = 5,
       .batch_size_options = up_to_four,
       .batch_size_default = 1},
      {{.model = Seedance2p0,
        .full_name = "Seedance 2.0",
        .extra_info = "The Chinese Volcengine (ByteDance China API platform) version of Seedance 2.0. Checkpoint is "
                      "from January 2026. This may be better at some characters than the other Seedance models.",
        .extra_info_short = "Original Seedance 2.0",
        .character_references_supported = true,
        .resolution_options = up_to_4k,
        .bitrate_default = normal},
       {.model = Seedance2p0Fast,
        .full_name = "Seedance 2.0 Fast",
        .extra_info = "The Chinese Volcengine (ByteDance China API platform) version of Seedance 2.0 Fast. Checkpoint "
                      "is from January 2026. This may be better at some characters than the other Seedance models.",
        .extra_info_short = "Original Seedance 2.0 Fast",
        .character_references_supported = true,
        .bitrate_default = normal},
       {.model = Seedance2p0BytePlus,
        .full_name = "Seedance 2.0 Plus",
        .extra_info = "The Chinese BytePlus (ByteDance's Western API platform) version of Seedance 2.0. This has fewer "
                      "restrictions on faces and IP.",
        .extra_info_short = "Seedance 2.0 (BytePlus version)",
        .resolution_options = up_to_4k,
        .bitrate_default = normal},
       {.model = Seedance2p0BytePlusFast,
        .full_name = "Seedance 2.0 Plus Fast",
        .extra_info = "The Chinese BytePlus (ByteDance's Western API platform) version of Seedance 2.0 Fast. This has "
                      "fewer restrictions on faces and IP.",
        .extra_info_short = "Seedance 2.0 Fast (BytePlus version)",
        .bitrate_default = normal},
       {.model = Seedance2p0BytePlusUltra,
        .full_name = "Seedance 2.0 Plus Ultra",
        .extra_info = "This is the same BytePlus version of Seedance 2.0, but with even fewer restrictions around "
                      "content. Horror movies, action movie violence, and more is possible.",
        .extra_info_short = "Seedance 2.0 (BytePlus version); less filtered",
        .resolution_options = up_to_4k,
        .bitrate_default = normal},
       {.model = Seedance2p0BytePlusUltraFast,
        .full_name = "Seedance 2.0 Plus Ultra Fast",
        .extra_info = "This is the same BytePlus version of Seedance 2.0 Fast, but with even fewer restrictions around "
                      "content. Horror movies, action movie violence, and more is possible.",
        .extra_info_short = "Seedance 2.0 Fast (BytePlus version); less filtered"},
       {.model = Seedance2p0Mini,
        .full_name = "Seedance 2.0 Mini",
        .extra_info = "The Chinese Volcengine (ByteDance China API platform) version of Seedance 2.0 Mini. This may be "
                      "better at some characters than the other Seedance models.",
        .extra_info_short = "Chinese Volcengine Version",
        .character_references_supported = true,
        .bitrate_default = normal},
       {.model = Seedance2p0BytePlusMini,
        .full_name = "Seedance 2.0 Plus Mini",
        .extra_info = "The Chinese BytePlus (ByteDance's Western API platform) version of Seedance 2.0 Mini. This has "
                      "fewer restrictions on faces and IP.",
        .extra_info_short = "BytePlus Version",
        .bitrate_default = normal},
       {.model = Seedance2p0BytePlusUltraMini,
        .full_name = "Seedance 2.0 Plus Ultra Mini",
        .extra_info = "This is the same BytePlus version of Seedance 2.0 Mini, but with even fewer restrictions around "
                      "content. Horror movies, action movie violence, and more is possible.",
        .extra_info_short = "BytePlus Version",
        .bitrate_default = normal}});
}

// The two full models share everything but their names and texts. The preview narrows the family:
// it turns both keyframe flags off, drops 1080p and allows one video per batch. The shared
// defaults of 720p and batch size 1 remain valid after that narrowing, which must stay true if
// either is changed.
static void seedance_2p5_video_models(Videos& videos) {
  using enum CommonVideoOutputFormat;
  // A std::string rather than a literal, because the entries below join it to a literal with +,
  // which two literals don't allow. The numbers in this text repeat the fields below, such as
  // duration_seconds_max of 30 and up_to_1080p, so a change there needs a change here.
  const std::string abilities =
      "Supports videos up to 30 seconds, start/end keyframes (adaptive aspect ratio), and image/video/audio "
      "references, with 480p/720p/1080p output. Video references bill their input seconds on top of the output "
      "duration.";
  // The reference limits are higher than for Seedance 2.0: 30 images, and 10 videos and 10 audio
  // clips with 30 seconds in total for each kind. Ten clips therefore fit only if they average 3
  // seconds or less.
  videos.add_family(
      {.model_creator = ModelCreator::Bytedance,
       .text_prompt_supported = true,
       .text_prompt_max_length = 10000,
       .starting_keyframe_supported = true,
       .ending_keyframe_supported = true,
       .image_references_supported = true,
       .image_references_max = 30,
       .video_references_supported = true,
       .video_references_max = 10,
       .video_references_max_total_duration_seconds = 30,
       .audio_references_supported = true,
       .audio_references_max = 10,
       .audio_references_max_total_duration_seconds = 30,
       .character_references_supported = false,
       .aspect_ratio_options = widest_to_tallest,
       .aspect_ratio_default = WideSixteenByNine,
       .resolution_options = up_to_1080p,
       .resolution_default = SevenTwentyP,
       .bitrate_options = both_bitrates,
       .bitrate_default = CommonBitrate::Normal,
       .duration_seconds_min = 4,
       .duration_seconds_max = 30,
       .duration_seconds_default = 5,
       .batch_size_options = up_to_four,
       .batch_size_default = 1},
      {{.model = Seedance2p5,
        .full_name = "Seedance 2.5",
        .extra_info = "Seedance 2.5. " + abilities,
        .extra_info_short = "Seedance 2.5; up to 30s videos",
        .output_format_options = std::vector{Mp4, Mov},
        .output_format_default = Mp4},
       {.model = Seedance2p5Ultra,
        .full_name = "Seedance 2.5 Ultra",
        .extra_info = "Seedance 2.5 Ultra. " + abilities,
        .extra_info_short = "Seedance 2.5 Ultra; up to 30s videos",
        .output_format_options = std::vector{Mp4, Mov},
        .output_format_default = Mp4},
       {.model = Seedance2p5Preview,
        .full_name = "Seedance 2.5 Preview",
        .extra_info = "A preview of Seedance 2.5. Supports videos up to 30 seconds and up to 30 reference images, but "
                      "only reference mode (no start/end keyframes) and 480p/720p output.",
        .extra_info_short = "Seedance 2.5 preview; up to 30s videos",
        .starting_keyframe_supported = false,
        .ending_keyframe_supported = false,
        .resolution_options = up_to_720p,
        .batch_size_options = only_one}});
}

// Resolutions and their defaults are set per model, since Sora 2 has only 720p while the Pro model
// also has 1080p and starts with it. Durations are the exact values 4, 8 and 12. The whole family
// is disabled.
static void sora_video_models(Videos& videos) {
  videos.add_family({.model_creator = ModelCreator::OpenAi,
                     .text_prompt_supported = true,
                     .starting_keyframe_supported = true,
                     .aspect_ratio_options = Ratios{WideSixteenByNine, TallNineBySixteen},
                     .aspect_ratio_default = WideSixteenByNine,
                     .duration_seconds_options = Numbers{4, 8, 12},
                     .duration_seconds_default = 4,
                     .is_disabled = true},
                    {{.model = Sora2,
                      .full_name = "Sora 2",
                      .resolution_options = Resolutions{SevenTwentyP},
                      .resolution_default = SevenTwentyP},
                     {.model = Sora2Pro,
                      .full_name = "Sora 2 Pro",
                      .resolution_options = high_definition,
                      .resolution_default = TenEightyP}});
}

// Covers three generations that build on each other: Veo 2 stands alone, veo_3 holds the common
// values of the next, and veo_3p1 starts as a copy of veo_3. A change to veo_3 therefore reaches
// the 3.1 models too, unless they replace the value.
static void veo_video_models(Videos& videos) {
  const Ratios auto_wide_or_tall{Auto, WideSixteenByNine, TallNineBySixteen};
  videos.add({.model = Veo2,
              .model_creator = ModelCreator::Google,
              .full_name = "Veo 2",
              .text_prompt_supported = true,
              .starting_keyframe_supported = true,
              .aspect_ratio_options = auto_wide_or_tall,
              .aspect_ratio_default = WideSixteenByNine,
              .duration_seconds_min = 5,
              .duration_seconds_max = 8,
              .duration_seconds_default = 5,
              .is_disabled = true});

  // A named variable instead of a temporary, because it is needed twice: as the family for Veo 3
  // and as the base for Veo 3.1. It leaves out the aspect ratios, which differ in order between
  // the two: Veo 3 puts Auto last, Veo 3.1 puts it first.
  OmniGenVideoModelDetails veo_3{.model_creator = ModelCreator::Google,
                                 .text_prompt_supported = true,
                                 .starting_keyframe_supported = true,
                                 .show_generate_with_sound_toggle = true,
                                 .resolution_options = high_definition,
                                 .resolution_default = TenEightyP,
                                 .duration_seconds_min = 4,
                                 .duration_seconds_max = 8,
                                 .duration_seconds_default = 8};
  videos.add_family(veo_3, {{.model = Veo3,
                             .full_name = "Veo 3",
                             .aspect_ratio_options = Ratios{WideSixteenByNine, TallNineBySixteen, Auto},
                             .aspect_ratio_default = WideSixteenByNine,
                             .is_disabled = true},
                            {.model = Veo3Fast, .full_name = "Veo 3 Fast"}});

  // This is a copy, so the changes below don't alter veo_3. It must be made after veo_3 is
  // complete, since later changes to veo_3 wouldn't be carried over.
  auto veo_3p1 = veo_3;
  // The field is an optional, so emplace gives it a value where veo_3 had left it unset. An unset
  // flag and a flag set to false are different states.
  veo_3p1.ending_keyframe_supported.emplace(true);
  veo_3p1.aspect_ratio_options = auto_wide_or_tall;
  veo_3p1.aspect_ratio_default.emplace(WideSixteenByNine);
  const Resolutions from_720p_to_4k{SevenTwentyP, TenEightyP, FourK};
  // The first two models widen the inherited 720p and 1080p to include 4K and keep the inherited
  // default of 1080p. The Lite model keeps the inherited resolutions and lowers only the default
  // to 720p. It also sets no reference media, so a new reference limit belongs in the other two
  // entries, not in veo_3p1.
  videos.add_family(veo_3p1, {{.model = Veo3p1,
                               .full_name = "Veo 3.1",
                               .image_references_supported = true,
                               .image_references_max = 3,
                               .video_references_supported = true,
                               .video_references_max = 1,
                               .resolution_options = from_720p_to_4k},
                              {.model = Veo3p1Fast,
                               .full_name = "Veo 3.1 Fast",
                               .image_references_supported = true,
                               .image_references_max = 3,
                               .video_references_supported = true,
                               .video_references_max = 1,
                               .resolution_options = from_720p_to_4k},
                              {.model = Veo3p1Lite, .full_name = "Veo 3.1 Lite", .resolution_default = SevenTwentyP}});
}

// Both models take 1 to 16 seconds and start at 5. Image references are set for Vidu Q3 alone, so
// they are in its entry; moving them into the shared part would announce them for the Turbo model
// as well.
static void vidu_video_models(Videos& videos) {
  videos.add_family(
      {.model_creator = ModelCreator::Vidu,
       .text_prompt_supported = true,
       .starting_keyframe_supported = true,
       .ending_keyframe_supported = true,
       .show_generate_with_sound_toggle = true,
       .aspect_ratio_options = wide_and_tall_in_turn,
       .aspect_ratio_default = WideSixteenByNine,
       .resolution_options = up_to_1080p,
       .resolution_default = SevenTwentyP,
       .duration_seconds_min = 1,
       .duration_seconds_max = 16,
       .duration_seconds_default = 5},
      {{.model = ViduQ3, .full_name = "Vidu Q3", .image_references_supported = true, .image_references_max = 4},
       {.model = ViduQ3Turbo, .full_name = "Vidu Q3 Turbo"}});
}

// The extra_info states a rule that the separate limits below don't express: reference videos and
// output share 30 seconds. With 15 seconds of reference video, the most allowed here, 15 seconds
// remain for the output, even though duration_seconds_max is 30. Keep the text in step when either
// limit changes.
static void wan_video_models(Videos& videos) {
  videos.add_family({.model_creator = ModelCreator::Alibaba,
                     .extra_info = "Reference videos and output must fit within 30 seconds combined. Keyframes and "
                                   "reference media are separate modes.",
                     .text_to_video_supported = true,
                     .text_prompt_supported = true,
                     .text_prompt_max_length = 20000,
                     .starting_keyframe_supported = true,
                     .ending_keyframe_supported = true,
                     .image_references_supported = true,
                     .image_references_max = 10,
                     .video_references_supported = true,
                     .video_references_max = 5,
                     .video_references_max_total_duration_seconds = 15,
                     .audio_references_supported = true,
                     .audio_references_max = 5,
                     .audio_references_max_total_duration_seconds = 15,
                     .show_generate_with_sound_toggle = true,
                     .aspect_ratio_options = wide_and_tall_in_turn,
                     .aspect_ratio_default = WideSixteenByNine,
                     .resolution_options = up_to_1080p,
                     .resolution_default = SevenTwentyP,
                     .duration_seconds_min = 2,
                     .duration_seconds_max = 30,
                     .duration_seconds_default = 5,
                     .batch_size_options = only_one,
                     .batch_size_default = 1},
                    {{.model = Wan3p0, .full_name = "Wan 3.0"}, {.model = Wan3p0Prime, .full_name = "Wan 3.0 Prime"}});
}

// A new group function has to be added to this list, or its models never reach the catalogue. The
// list's element type is deduced, so all functions must have the same signature. They run in the
// order given, with the active Kling entries before the disabled ones.
static OmniGenModelsResponse<OmniGenVideoModelDetails> build_omni_gen_video_models() {
  Videos videos;
  for (auto add_family :
       {flux_video_models, grok_video_models, happy_horse_video_models, kling_video_models, kling_disabled_video_models,
        minimax_video_models, seedance_1p0_video_models, seedance_1p5_video_models, seedance_2p0_video_models,
        seedance_2p5_video_models, sora_video_models, veo_video_models, vidu_video_models, wan_video_models})
    add_family(videos);
  // Names the 27 models handed to serving, a smaller set than the one registered above: the Grok,
  // Happy Horse and Seedance 2.5 models are absent, for example, as are the Seedance 2.0 variants
  // other than Seedance2p0. Disabled models are included. Registering a model doesn't add it here,
  // so this list needs its own edit.
  return videos.serving(
      {Wan3p0,      Wan3p0Prime,   Seedance1p5Pro,   Seedance2p0,    Seedance10Lite, Sora2,           Sora2Pro,
       Veo2,        Veo3,          Veo3Fast,         Veo3p1,         Veo3p1Fast,     Veo3p1Lite,      ViduQ3,
       ViduQ3Turbo, MinimaxH3,     MinimaxH3Turbo,   MinimaxH3Ultra, Flux3,          Flux3Draft,      Kling16Pro,
       Kling21Pro,  Kling21Master, Kling2p5TurboPro, Kling2p6Pro,    Kling3p0Pro,    Kling3p0Standard});
}

// Built once, before main, and constant afterwards, so readers need no lock. Initializers in other
// source files may run earlier than this one and must not read it.
const OmniGenModelsResponse<OmniGenVideoModelDetails> OMNI_GEN_VIDEO_MODELS_AND_PROVIDERS =
    build_omni_gen_video_models();
