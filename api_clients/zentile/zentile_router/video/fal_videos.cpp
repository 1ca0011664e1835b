// The video models that run at fal. Fal's own prices are in the rows of fal_models.
#include "api_clients/fal_client/fal_models.h"
#include "api_clients/zentile/zentile_router/orders/fal_order.h"
#include "api_clients/zentile/zentile_router/video/video_model.h"

namespace zentile_router {
namespace {

using enum CommonAspectRatio;
using enum CommonResolution;
using enum CommonVideoModel;
using namespace fal_models;

// ---- checks for several families ----

RouterResult<void> start_frame_is_url(VideoPlan& plan) {
  // The URL is discarded, as only a failure matters here. order() later dereferences the frame's
  // url() without a test and relies on this check.
  TRY(url_for_fal(plan.wanted.start_frame));
  return {};
}

// Models that refuse an end frame through no_end_frame() don't need this.
RouterResult<void> end_frame_is_url(VideoPlan& plan) {
  TRY(url_for_fal(plan.wanted.end_frame));
  return {};
}

RouterResult<void> frames_are_urls(VideoPlan& plan) {
  TRY(start_frame_is_url(plan));
  return end_frame_is_url(plan);
}

RouterResult<void> images_are_urls(VideoPlan& plan) { return require_list_of_urls(plan.wanted.reference_images); }

// Meant for rows that name no text mode: without a start frame or references, mode_for() falls
// through to that mode.
RouterResult<void> has_start_frame(VideoPlan& plan) {
  if (!plan.wanted.start_frame) return plan.refuse("start_frame", "requires a starting frame");
  return {};
}

RouterResult<void> no_end_frame(VideoPlan& plan) {
  if (plan.wanted.end_frame) return plan.refuse("end_frame", "does not support an ending frame");
  return {};
}

// mode_for() looks at the end frame only after it has found a start frame. A lone end frame would
// therefore choose the text mode, and the user would get a video without the frame.
RouterResult<void> no_lone_end_frame(VideoPlan& plan) {
  if (plan.wanted.end_frame && !plan.wanted.start_frame)
    return plan.refuse("end_frame", "requires a start_frame when end_frame is provided");
  return {};
}

bool has_frame(const VideoPlan& plan) { return plan.wanted.start_frame || plan.wanted.end_frame; }

// Refuses the mix under each strategy, unlike kling_elements(). The refusal names reference_images
// even if the references are videos or audio.
RouterResult<void> no_frames_with_references(const VideoPlan& plan) {
  if (has_frame(plan))
    return plan.refuse("reference_images", "reference-to-video cannot also accept a start_frame or end_frame");
  return {};
}

// The limit itself is still allowed. With most 4, count 5 and "images", the message says "supports
// at most 4 reference images, got 5".
RouterResult<void> at_most(const VideoPlan& plan, size_t most, size_t count, std::string_view what,
                           std::string_view field) {
  if (count > most)
    return plan.refuse(field, fmt::format("supports at most {} reference {}, got {}", most, what, count));
  return {};
}

// ---- Flux 3 ----

// The messages say "Flux 3" for the Draft model as well.
RouterResult<void> flux_no_references(VideoPlan& plan) {
  // Images are tested first, then videos, then audio, so a request with several kinds is refused
  // for the first of them. An empty list counts as none and passes.
  const auto& wanted = plan.wanted;
  if (count_of(wanted.reference_images))
    return unsupported("reference_images", "Flux 3 does not support image references");
  if (count_of(wanted.reference_videos))
    return unsupported("reference_videos", "Flux 3 does not support video references");
  if (count_of(wanted.reference_audio))
    return unsupported("reference_audio", "Flux 3 does not support audio references");
  return {};
}

// Flux, MiniMax and Seedance 1.0 Lite build on this list, so a change here reaches all three.
constexpr auto six_ratios = five_ratios.offer("21:9", {WideTwentyOneByNine});
constexpr auto flux_ratios = six_ratios.offer("auto", any_auto).otherwise("auto");
// Flux has no 480p, so a request for it is answered with 720p. The price row accordingly has the
// same rate, 19.55, in its first two places.
constexpr auto flux_resolutions = from_720p.offer("720p", {FourEightyP});
// The Draft list lacks pick::resolution because that model's offer has no resolutions to pick
// from.
constexpr VideoChecks flux_checks = {flux_no_references, frames_are_urls, pick::aspect_ratio,
                                     pick::resolution,   pick::seconds,   no_lone_end_frame},
                      flux_draft_checks = {flux_no_references, frames_are_urls, pick::aspect_ratio, pick::seconds,
                                           no_lone_end_frame};

// ---- Kling ----

// Reference images replace the frames.
RouterResult<void> kling_elements(VideoPlan& plan) {
  // Without references the frames decide, so the usual rule for a lone end frame applies. With
  // references, frames are a clash only for a strict request; otherwise they pass without
  // complaint.
  if (count_of(plan.wanted.reference_images) == 0) return no_lone_end_frame(plan);
  if (has_frame(plan) && is_strict(plan.wanted))
    return plan.refuse("reference_images", "elements-to-video cannot also accept start_frame or end_frame");
  return {};
}

constexpr auto kling_ratios = three_ratios.offer("16:9", auto_but_3k).otherwise("16:9");
// The 2.1 models differ from the other Kling rows only in naming 16:9 if the request has no ratio.
constexpr auto kling_2p1_ratios = kling_ratios.if_absent("16:9");
// Shared by the Kling models up to 2.6 and, with a default of 5, by Seedance 1.0 Lite.
constexpr auto five_or_ten = Seconds::one_of({5, 10}).else_extreme();
// The last two lists hold the same checks in a different order. A lone end frame given as a token
// is reported as a token for Kling 2.6, but as a lone frame for 2.5 and 3.0.
constexpr VideoChecks kling_1p6_checks = {pick::aspect_ratio, pick::seconds, images_are_urls, frames_are_urls,
                                          kling_elements},
                      kling_2p1_pro_checks = {has_start_frame, frames_are_urls, pick::aspect_ratio, pick::seconds},
                      kling_2p1_master_checks = {has_start_frame, start_frame_is_url, no_end_frame, pick::aspect_ratio,
                                                 pick::seconds},
                      kling_2p6_checks = {pick::aspect_ratio, pick::seconds, frames_are_urls, no_lone_end_frame},
                      kling_checks = {pick::aspect_ratio, pick::seconds, no_lone_end_frame, frames_are_urls};

// ---- MiniMax ----

RouterResult<void> minimax_lists_are_urls(VideoPlan& plan) {
  // order() leaves out lists that aren't URLs, so each of the three lists is checked here;
  // otherwise references could vanish from the order.
  TRY(images_are_urls(plan));
  TRY(require_list_of_urls(plan.wanted.reference_videos));
  return require_list_of_urls(plan.wanted.reference_audio);
}

// Without references this is an ordinary text or frame request. With them, frames are refused
// first, then each kind is counted, then the total, and last comes the rule that audio can't stand
// alone.
RouterResult<void> minimax_references(VideoPlan& plan) {
  size_t images = count_of(plan.wanted.reference_images), videos = count_of(plan.wanted.reference_videos),
         clips = count_of(plan.wanted.reference_audio);
  if (images + videos + clips == 0) return no_lone_end_frame(plan);
  TRY(no_frames_with_references(plan));
  TRY(at_most(plan, 9, images, "images", "reference_images"));
  TRY(at_most(plan, 3, videos, "videos", "reference_videos"));
  TRY(at_most(plan, 3, clips, "audio clips", "reference_audio"));
  // The single limits add up to 15, so the total needs its own test. Nine images, three videos and
  // one clip pass each limit above but are refused here as 13 files.
  TRY(at_most(plan, 12, images + videos + clips, "files overall", "reference_images"));
  // At this point there is at least one reference, so no images and no videos means that there is
  // only audio.
  if (images + videos == 0)
    return plan.refuse("reference_audio", "requires at least one reference image or video alongside reference audio");
  return {};
}

constexpr auto minimax_ratios = six_ratios.offer(left_out, any_auto).otherwise("16:9");
// Starts from an empty list because MiniMax has its own steps: 480p and 720p become 768P, while
// 1080p and 2K become 2K. The spelling with capital letters is what goes into the order.
constexpr auto minimax_resolutions =
    Resolutions().offer("768P", {FourEightyP, SevenTwentyP}).offer("2K", {TenEightyP, TwoK}).otherwise("2K", "768P");
// The counts are checked last, so a list of tokens is reported as such even if it is also too
// long.
constexpr VideoChecks minimax_checks = {pick::aspect_ratio,     pick::resolution, pick::seconds,
                                        minimax_lists_are_urls, frames_are_urls,  minimax_references};

// ---- Seedance 1 ----

RouterResult<void> seedance_frame_is_url(const std::optional<MediaRef>& frame, std::string_view field) {
  // An absent frame passes. The field is a parameter because Lite names the frame at fault, while
  // Pro names both at once.
  if (frame && frame->token()) return unsupported(field, "Fal only supports image URLs, not media file tokens");
  return {};
}

// The start frame is mandatory, so a lone end frame can't occur and needs no check of its own. The
// end frame stays optional.
RouterResult<void> seedance_lite_frames(VideoPlan& plan) {
  TRY(has_start_frame(plan));
  TRY(seedance_frame_is_url(plan.wanted.start_frame, "start_frame"));
  return seedance_frame_is_url(plan.wanted.end_frame, "end_frame");
}

RouterResult<void> seedance_pro_frames(VideoPlan& plan) {
  // Both frames share one field name in the message, so the user isn't told which of them was a
  // token.
  for (const auto& frame : {plan.wanted.start_frame, plan.wanted.end_frame})
    TRY(seedance_frame_is_url(frame, "start_frame/end_frame"));
  return no_lone_end_frame(plan);
}

constexpr auto seedance_lite_ratios = six_ratios.offer("auto", auto_but_3k).otherwise("auto");
constexpr auto seedance_pro_ratios = nearest_of_six.offer("auto", auto_but_3k);
constexpr auto seedance_pro_resolutions = from_720p.offer("480p", {FourEightyP}).otherwise("1080p", "480p");
// Lite names 720p in the order if the request has no resolution; Pro has no such default.
constexpr auto seedance_lite_resolutions = seedance_pro_resolutions.if_absent("720p");
// The frames come before the picks here, so a missing or unusable frame is reported ahead of a
// wrong ratio, resolution or length.
constexpr VideoChecks seedance_lite_checks = {seedance_lite_frames, pick::aspect_ratio, pick::resolution,
                                              pick::seconds},
                      seedance_pro_checks = {seedance_pro_frames, pick::aspect_ratio, pick::resolution, pick::seconds};

// ---- Sora ----

constexpr auto sora_ratios = wide_or_tall.offer(left_out, auto_but_3k).otherwise("16:9");
// With a start frame the order can say "auto", which the list for prompts alone doesn't contain;
// there, the wish for it is met with left_out.
constexpr auto sora_ratios_from_frame = sora_ratios.offer("auto", auto_but_3k);
// Used by Sora 2 and by the extension mode of Veo 3.1, which have no other resolution.
constexpr auto only_720p = Resolutions().offer("720p", {SevenTwentyP}).otherwise("720p");
constexpr auto sora_seconds = Seconds::one_of({4, 8, 12}).else_extreme();

// Otherwise fal would choose the resolution of the frame, which may cost more than we charge.
RouterResult<void> sora_pro_resolution_from_frame(VideoPlan& plan) {
  // Must run after pick::resolution: it fills only a gap, so a resolution that the user chose
  // stays. The price row assumes the same 720p through usual_resolution_from_frame.
  if (plan.wanted.start_frame && !plan.resolution) plan.resolution = "720p";
  return {};
}

// An end frame is refused first, so the start frame is the only one whose URL must be checked for
// order().
constexpr VideoChecks sora_checks = {no_end_frame, start_frame_is_url, pick::aspect_ratio, pick::resolution,
                                     pick::seconds},
                      sora_pro_checks = {no_end_frame,
                                         start_frame_is_url,
                                         pick::aspect_ratio,
                                         pick::resolution,
                                         sora_pro_resolution_from_frame,
                                         pick::seconds};

// ---- Veo 2 and 3 ----

RouterResult<void> aspect_ratio_without_frame(VideoPlan& plan) {
  // With a start frame no ratio is picked, so a ratio in the request is neither checked nor
  // written into the plan.
  return plan.wanted.start_frame ? RouterResult<void>() : pick::aspect_ratio(plan);
}

RouterResult<void> sound_unless_refused(VideoPlan& plan) {
  // An absent flag becomes true, so the order states the sound explicitly; an explicit false
  // stays. This changes the plan's own copy of the request, from which order() reads the flag.
  plan.wanted.generate_audio = plan.wanted.generate_audio.value_or(true);
  return {};
}

constexpr auto veo_2_ratios = wide_or_tall.offer(left_out, any_auto);
constexpr auto veo_3_ratios_from_frame = wide_or_tall.offer("auto", any_auto).otherwise("auto").if_absent("auto");
constexpr auto four_six_eight = Seconds::one_of({4, 6, 8});
// Veo 3 and Veo 3 Fast share this offer and differ only in their fal rows and prices.
constexpr VideoOffer veo_3_offer{&wide_or_tall, &from_720p, four_six_eight.else_extreme(), 1, &veo_3_ratios_from_frame};
// Veo 2 has no pick::resolution, since its offer lists none.
constexpr VideoChecks veo_2_checks = {no_end_frame, pick::seconds, start_frame_is_url, aspect_ratio_without_frame},
                      veo_3_checks = {no_end_frame,         pick::resolution,   pick::seconds,
                                      sound_unless_refused, start_frame_is_url, pick::aspect_ratio};

// ---- Veo 3.1 ----

RouterResult<void> veo_references_are_urls(VideoPlan& plan) {
  // Only failures count here; order() reads the lists again from the request. Videos are checked
  // too, because an extension sends the first one.
  TRY(urls_for_fal(plan.wanted.reference_images));
  TRY(urls_for_fal(plan.wanted.reference_videos));
  return {};
}

// Accepts 4K for now. If it isn't available, veo_4k() rejects it with its own message.
RouterResult<void> veo_resolution(VideoPlan& plan) {
  if (plan.wanted.resolution != FourK) return pick::resolution(plan);
  // The offer depends on the media. Plain Veo 3.1 has the word "4k", but an extension offers just
  // 720p and Lite answers 4K with 1080p, so veo_4k() can tell from the word whether 4K was met.
  plan.resolution = plan.offer().resolutions->word_for(FourK, plan.strategy());
  return {};
}

// Relies on plan.resolution and so must follow veo_resolution() in a list. A request that isn't
// strict keeps the lower resolution found there; a strict one is refused, with a message of its
// own for extensions.
RouterResult<void> veo_4k(VideoPlan& plan) {
  if (plan.wanted.resolution != FourK || plan.resolution == "4k" || !is_strict(plan.wanted)) return {};
  return plan.refuse("resolution", plan.is_extension() ? "extend-video does not support 4k" : "does not support 4k");
}

// References can't be combined with each other or with frames, whatever the strategy. The tests
// run from the mixed lists through the start frame to the end frame, and the first clash is
// reported.
RouterResult<void> veo_references(VideoPlan& plan) {
  size_t images = count_of(plan.wanted.reference_images), videos = count_of(plan.wanted.reference_videos);
  if (images + videos == 0) return {};
  auto cannot_combine = [&](std::string_view field) {
    // A video makes it an extension, so the message speaks of one as soon as there is a video. One
    // video with a start frame gives "extend-video cannot combine start_frame with a reference
    // video".
    return plan.refuse(field, videos
                                  ? fmt::format("extend-video cannot combine {} with a reference video", field)
                                  : fmt::format("reference-to-video cannot combine {} with reference_images", field));
  };
  if (images && videos) return cannot_combine("reference_images");
  if (plan.wanted.start_frame) return cannot_combine("start_frame");
  if (plan.wanted.end_frame) return cannot_combine("end_frame");
  // order() sends just the first video as video_url, so a second one would otherwise be lost
  // without notice.
  if (videos > 1)
    return plan.refuse("reference_videos",
                       fmt::format("extend-video requires exactly 1 reference video, got {}", videos));
  return {};
}

// The row of Veo 3.1 Lite has no reference or extension modes, and mode_for() would ignore such
// references. They are refused here so that the user isn't charged for a video without them.
RouterResult<void> veo_lite_no_references(VideoPlan& plan) {
  if (count_of(plan.wanted.reference_videos))
    return plan.refuse("reference_videos", "does not support extend-video (reference videos)");
  if (count_of(plan.wanted.reference_images))
    return plan.refuse("reference_images", "does not support reference-to-video (reference images)");
  return {};
}

constexpr auto veo_3p1_ratios = wide_or_tall.offer(left_out, auto_but_3k);
constexpr auto veo_3p1_ratios_from_media = wide_or_tall.offer("auto", auto_but_3k).otherwise("auto");
// The two lists treat 4K differently: the first offers it as a word of its own, while the second
// answers it with 1080p.
constexpr auto veo_to_4k = from_720p.offer("4k", {FourK}), veo_to_1080p = from_720p.replace_by("1080p", {FourK});
// Veo 3.1 uses this for reference images, and Lite for a request with both frames. A request
// without a length gets 8 seconds.
constexpr auto only_eight = Seconds::one_of({8}).if_absent(8);
// The media select parts of this offer. A reference video switches to the extension with 7 seconds
// at 720p, reference images fix the length at 8 seconds, and a start frame brings in the ratios
// with "auto".
constexpr VideoOffer veo_extension{&veo_3p1_ratios_from_media, &only_720p, Seconds::one_of({7}).if_absent(7)},
    veo_3p1_offer{.ratios = &veo_3p1_ratios,
                  .resolutions = &veo_to_4k,
                  .seconds = four_six_eight.if_absent(6),
                  .ratios_from_frame = &veo_3p1_ratios_from_media,
                  .extension = &veo_extension,
                  .seconds_from_images = only_eight};
// In both lists veo_4k comes after veo_resolution, whose choice it reads. Lite refuses references
// first, so it doesn't need veo_references.
constexpr VideoChecks veo_3p1_checks = {frames_are_urls, veo_references_are_urls, pick::aspect_ratio,
                                        veo_resolution,  veo_references,          pick::seconds,
                                        veo_4k,          no_lone_end_frame},
                      veo_3p1_lite_checks = {veo_lite_no_references, frames_are_urls, pick::aspect_ratio,
                                             veo_resolution,         veo_4k,          pick::seconds,
                                             no_lone_end_frame};

// ---- Vidu ----

RouterResult<void> vidu_no_videos(VideoPlan& plan) {
  // Shared by both Vidu models, as neither row has a mode for videos.
  if (count_of(plan.wanted.reference_videos))
    return plan.refuse("reference_videos", "does not support video references");
  return {};
}

// Only for Turbo, which is why the message can point to Vidu Q3.
RouterResult<void> vidu_no_images(VideoPlan& plan) {
  if (count_of(plan.wanted.reference_images))
    return plan.refuse("reference_images", "does not support reference images (use Vidu Q3 for reference-to-video)");
  return {};
}

// Either frames or up to four images are accepted, never both. Without images the request is
// treated as a text or frame request.
RouterResult<void> vidu_references(VideoPlan& plan) {
  size_t images = count_of(plan.wanted.reference_images);
  if (images == 0) return no_lone_end_frame(plan);
  TRY(no_frames_with_references(plan));
  return at_most(plan, 4, images, "images", "reference_images");
}

constexpr auto vidu_ratios = five_ratios.offer("16:9", any_auto).otherwise("16:9");
// Vidu's lowest step is 540p, so a request for 480p is answered with it.
constexpr auto vidu_resolutions = from_720p.offer("540p", {FourEightyP}).otherwise("1080p", "540p");
// Both Vidu models share this offer; their checks decide that only Q3 takes reference images.
constexpr VideoOffer vidu_offer{&vidu_ratios, &vidu_resolutions, Seconds::between(1, 16)};
// Turbo ends with no_lone_end_frame directly, while Q3 reaches it through vidu_references when
// there are no images.
constexpr VideoChecks vidu_checks = {vidu_no_videos,  pick::aspect_ratio, pick::resolution, pick::seconds,
                                     images_are_urls, frames_are_urls,    vidu_references},
                      vidu_turbo_checks = {vidu_no_videos, vidu_no_images,  pick::aspect_ratio, pick::resolution,
                                           pick::seconds,  frames_are_urls, no_lone_end_frame};

// ---- the models ----

constexpr InHouseOffer with_sound{.takes_audio_flag = true}, with_ultrawide{.ratios = &nearest_of_six},
    with_ultrawide_and_sound{.ratios = &nearest_of_six, .takes_audio_flag = true},
    veo_3_in_house{.takes_audio_flag = true, .quoted_seconds = four_six_eight},
    veo_3p1_in_house{.resolutions = &up_to_4k, .takes_audio_flag = true, .quoted_seconds = four_six_eight};

// clang-format off
constexpr VideoModel models[] = {
    {.model = Flux3, .name = "Flux 3",
     .offer = {&flux_ratios, &flux_resolutions, Seconds::between(5, 20).if_absent(5)},
     .checks = flux_checks,
     .fal = {&flux_3_text_to_video, &flux_3_image_to_video, &flux_3_first_last_frame_to_video},
     .in_house = with_ultrawide_and_sound,
     .price = {.rates = {19.55, 19.55, 33.35}}},
    {.model = Flux3Draft, .name = "Flux 3 Draft",
     .offer = {&flux_ratios, nullptr, Seconds::between(5, 20).if_absent(5)},
     .checks = flux_draft_checks,
     .fal = {&flux_3_draft_text_to_video, &flux_3_draft_image_to_video, &flux_3_draft_first_last_frame_to_video},
     .in_house = with_ultrawide_and_sound,
     .price = {.rates = {6.9}}},

    {.model = Kling16Pro, .name = "Kling 1.6 Pro",
     .offer = {&kling_ratios, nullptr, five_or_ten},
     .checks = kling_1p6_checks,
     .fal = {.text = &kling_1p6_pro_text_to_video, .start_frame = &kling_1p6_pro_image_to_video,
             .one_image = &kling_1p6_pro_elements_to_video},
     .price = {.rates = {11.3}}},
    {.model = Kling21Pro, .name = "Kling 2.1 Pro",
     .offer = {&kling_2p1_ratios, nullptr, five_or_ten},
     .checks = kling_2p1_pro_checks,
     .fal = {.start_frame = &kling_2p1_pro_image_to_video, .is_older = true},
     .price = {.rates = {10.4}}},
    {.model = Kling21Master, .name = "Kling 2.1 Master",
     .offer = {&kling_2p1_ratios, nullptr, five_or_ten},
     .checks = kling_2p1_master_checks,
     .fal = {.start_frame = &kling_2p1_master_image_to_video, .is_older = true},
     .price = {.rates = {32.2}}},
    {.model = Kling2p5TurboPro, .name = "Kling 2.5 Turbo Pro",
     .offer = {&kling_ratios, nullptr, five_or_ten},
     .checks = kling_checks,
     .fal = {&kling_2p5_turbo_pro_text_to_video, &kling_2p5_turbo_pro_image_to_video},
     .price = {.rates = {8.1}}},
    {.model = Kling2p6Pro, .name = "Kling 2.6 Pro",
     .offer = {&kling_ratios, nullptr, five_or_ten},
     .checks = kling_2p6_checks,
     .fal = {&kling_2p6_pro_text_to_video, &kling_2p6_pro_image_to_video},
     .in_house = with_sound,
     .price = {.rates = {16.1}, .silent = Rates{8.1}}},
    {.model = Kling3p0Standard, .name = "Kling 3.0 Standard",
     .offer = {&kling_ratios, nullptr, Seconds::between(3, 15)},
     .checks = kling_checks,
     .fal = {&kling_3p0_standard_text_to_video, &kling_3p0_standard_image_to_video},
     .in_house = with_sound,
     .price = {.rates = {25.2}, .silent = Rates{16.8}, .percent = 115}},
    {.model = Kling3p0Pro, .name = "Kling 3.0 Pro",
     .offer = {&kling_ratios, nullptr, Seconds::between(3, 15)},
     .checks = kling_checks,
     .fal = {.text = &kling_3p0_pro_text_to_video, .start_frame = &kling_3p0_pro_image_to_video, .is_older = true},
     .in_house = with_sound,
     .price = {.rates = {33.6}, .silent = Rates{22.4}, .percent = 115}},

    {.model = MinimaxH3, .name = "MiniMax H3",
     .offer = {&minimax_ratios, &minimax_resolutions, Seconds::between(5, 15)},
     .checks = minimax_checks,
     .fal = {.text = &minimax_h3_text_to_video, .start_frame = &minimax_h3_image_to_video,
             .one_image = &minimax_h3_reference_to_video, .videos = &minimax_h3_reference_to_video},
     .in_house = with_ultrawide,
     .price = {.rates = {18.4, 18.4, 29.9}, .usual_resolution = TenEightyP, .reference_image = 9.2,
               .free_reference_images = 5}},

    {.model = Seedance10Lite, .name = "Seedance 1.0 Lite",
     .offer = {&seedance_lite_ratios, &seedance_lite_resolutions, five_or_ten.if_absent(5)},
     .checks = seedance_lite_checks,
     .fal = {.start_frame = &seedance_1_lite_image_to_video, .is_older = true},
     .in_house = with_ultrawide,
     .price = {.rates = {1.62, 4.86, 10.935}, .five_seconds_720p = {18}, .percent = 105}},
    {.model = Seedance1p5Pro, .name = "Seedance 1.5 Pro",
     .offer = {&seedance_pro_ratios, &seedance_pro_resolutions, Seconds::between(4, 12).else_extreme()},
     .checks = seedance_pro_checks,
     .fal = {.text = &seedance_1p5_pro_text_to_video, .start_frame = &seedance_1p5_pro_image_to_video,
             .is_older = true},
     .in_house = {.ratios = &nearest_of_six, .takes_audio_flag = true, .quoted_seconds = Seconds::between(4, 12)},
     .price = {.rates = {2.16, 6.48, 14.58}, .silent = Rates{1.08, 3.24, 7.29}, .five_seconds_720p = {26, 13},
               .percent = 115}},

    {.model = Sora2, .name = "Sora 2",
     .offer = {&sora_ratios, &only_720p, sora_seconds, 1, &sora_ratios_from_frame},
     .checks = sora_checks,
     .fal = {.text = &sora_2_text_to_video, .start_frame = &sora_2_image_to_video, .is_older = true},
     .price = {.rates = {11.5}, .usual_seconds = 4}},
    {.model = Sora2Pro, .name = "Sora 2 Pro",
     .offer = {&sora_ratios, &from_720p, sora_seconds, 1, &sora_ratios_from_frame},
     .checks = sora_pro_checks,
     .fal = {.text = &sora_2_pro_text_to_video, .start_frame = &sora_2_pro_image_to_video, .is_older = true},
     .price = {.rates = {57.5, 34.5, 57.5},  // 480p is generated as 1080p
               .usual_seconds = 4, .usual_resolution = TenEightyP, .usual_resolution_from_frame = SevenTwentyP}},

    {.model = Veo2, .name = "Veo 2",
     .offer = {&veo_2_ratios, nullptr, Seconds::between(5, 8).else_extreme()},
     .checks = veo_2_checks,
     .fal = {&veo_2_text_to_video, &veo_2_image_to_video},
     .price = {.rates = {55}}},
    {.model = Veo3, .name = "Veo 3",
     .offer = veo_3_offer,
     .checks = veo_3_checks,
     .fal = {&veo_3_text_to_video, &veo_3_image_to_video},
     .in_house = veo_3_in_house,
     .price = {.rates = {48}, .silent = Rates{24}, .usual_seconds = 8}},
    {.model = Veo3Fast, .name = "Veo 3 Fast",
     .offer = veo_3_offer,
     .checks = veo_3_checks,
     .fal = {&veo_3_fast_text_to_video, &veo_3_fast_image_to_video},
     .in_house = veo_3_in_house,
     .price = {.rates = {17.25}, .silent = Rates{11.5}, .usual_seconds = 8}},
    {.model = Veo3p1, .name = "Veo 3.1",
     .offer = veo_3p1_offer,
     .checks = veo_3p1_checks,
     .fal = {.text = &veo_3p1_text_to_video, .start_frame = &veo_3p1_image_to_video,
             .both_frames = &veo_3p1_first_last_frame_to_video, .one_image = &veo_3p1_reference_to_video,
             .videos = &veo_3p1_extend_video},
     .in_house = veo_3p1_in_house,
     .price = {.rates = {48, 48, 48, 72}, .silent = Rates{24, 24, 24, 48}, .usual_seconds = 6}},
    {.model = Veo3p1Fast, .name = "Veo 3.1 Fast",
     .offer = veo_3p1_offer,
     .checks = veo_3p1_checks,
     .fal = {.text = &veo_3p1_fast_text_to_video, .start_frame = &veo_3p1_fast_image_to_video,
             .both_frames = &veo_3p1_fast_first_last_frame_to_video, .one_image = &veo_3p1_fast_reference_to_video,
             .videos = &veo_3p1_fast_extend_video},
     .in_house = veo_3p1_in_house,
     .price = {.rates = {16.5, 16.5, 16.5, 38.5}, .silent = Rates{11, 11, 11, 33}, .usual_seconds = 6}},
    {.model = Veo3p1Lite, .name = "Veo 3.1 Lite",
     .offer = {.ratios = &veo_3p1_ratios, .resolutions = &veo_to_1080p, .seconds = four_six_eight,
               .ratios_from_frame = &veo_3p1_ratios_from_media, .seconds_from_both_frames = only_eight},
     .checks = veo_3p1_lite_checks,
     .fal = {&veo_3p1_lite_text_to_video, &veo_3p1_lite_image_to_video, &veo_3p1_lite_first_last_frame_to_video},
     .in_house = {.resolutions = &in_house_from_720p, .takes_audio_flag = true, .quoted_seconds = four_six_eight},
     .price = {.rates = {5.75, 5.75, 9.2}, .silent = Rates{3.45, 3.45, 5.75}, .usual_seconds = 8}},

    {.model = ViduQ3, .name = "Vidu Q3",
     .offer = vidu_offer,
     .checks = vidu_checks,
     .fal = {.text = &vidu_q3_text_to_video, .start_frame = &vidu_q3_image_to_video,
             .one_image = &vidu_q3_reference_to_video, .images = &vidu_q3_reference_to_video_mix},
     .in_house = with_sound,
     .price = {.rates = {7.35, 16.34}}},
    {.model = ViduQ3Turbo, .name = "Vidu Q3 Turbo",
     .offer = vidu_offer,
     .checks = vidu_turbo_checks,
     .fal = {&vidu_q3_turbo_text_to_video, &vidu_q3_turbo_image_to_video},
     .in_house = with_sound,
     .price = {.rates = {4.01, 8.34}}},
};
// clang-format on

// References for which the model has no mode are ignored.
const FalModel& mode_for(const FalVideoModes& modes, const GenerateVideoRequestBuilder& wanted) {
  // The order of the tests is the priority: videos, then images, then frames, then the prompt
  // alone. The pointers are dereferenced without a test, so the checks must have refused requests
  // for a mode that the row lacks, such as Kling 2.1 without a start frame.
  if (modes.videos && count_of(wanted.reference_videos)) return *modes.videos;
  // The number of images can change the mode: Vidu Q3 uses its reference row for one image and the
  // mix row for two or more.
  if (size_t images = count_of(wanted.reference_images); modes.images && images)
    return images == 1 ? *modes.one_image : *modes.images;
  if (wanted.start_frame) return wanted.end_frame ? *modes.both_frames : *modes.start_frame;
  return *modes.text;
}

void set_urls(FalInput& input, std::string_view field, const std::optional<MediaListRef>& media) {
  // A list of tokens is left out rather than refused, so a model that takes references needs a
  // check such as images_are_urls().
  if (count_of(media) && media->urls()) input.set(field, *media->urls());
}

// Sets all values. Those for which the chosen row in fal_models has no key are ignored.
GenerationRequest order(const VideoPlan& plan) {
  const auto& wanted = plan.wanted;
  FalInput input(mode_for(plan.model.fal, wanted));
  // Ratio, resolution and length come from the plan, where the picks have put the provider's own
  // words; the prompts and the sound flag come from the request.
  input.set("prompt", wanted.prompt)
      .set("negative_prompt", wanted.negative_prompt)
      .set("aspect_ratio", plan.aspect_ratio)
      .set("resolution", plan.resolution)
      .set("duration", plan.seconds)
      .set("generate_audio", wanted.generate_audio);
  // Each model's checks have refused frames without a URL, or the end frame altogether. A new
  // model needs such a check too, because url() is dereferenced here without a test.
  if (wanted.start_frame) input.set("image_url", *wanted.start_frame->url());
  if (wanted.end_frame) input.set("end_image_url", *wanted.end_frame->url());
  // Uses the first video only; veo_references() has made sure that there is just one and that it
  // is a URL.
  if (plan.is_extension()) input.set("video_url", wanted.reference_videos->urls()->front());
  set_urls(input, "image_urls", wanted.reference_images);
  set_urls(input, "video_urls", wanted.reference_videos);
  set_urls(input, "audio_urls", wanted.reference_audio);
  // The flag in the model's row, not the chosen mode, decides the form, so it holds for each mode
  // of that model.
  return fal_request(std::move(input), plan.model.fal.is_older ? FalForm::OlderVideo : FalForm::Typed);
}

}  // namespace

// build2() finds the models through this object and calls order() only after the row's rules and
// checks have passed, which order() depends on.
const VideoProvider fal_videos{RouterProvider::Fal, models, order};

}  // namespace zentile_router
