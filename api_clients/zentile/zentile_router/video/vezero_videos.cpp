// The video models that run at the partner site Vezero. Vezero's own prices are in vezero_web_client.
#include "api_clients/vezero_web_client/video_tasks.h"
#include "api_clients/vezero_web_client/wan_tasks.h"
#include "api_clients/zentile/zentile_router/orders/vezero_order.h"
#include "api_clients/zentile/zentile_router/video/video_model.h"

namespace zentile_router {
namespace {

using enum CommonAspectRatio;
using enum CommonResolution;
using enum CommonVideoModel;
using Video = GenerateVideoRequestBuilder;

bool has_frame(const Video& video) { return video.start_frame || video.end_frame; }
// Returns true even if the list is empty.
bool has_references(const Video& video) {
  return video.reference_images || video.reference_videos || video.reference_audio;
}

// ---- Seedance and HappyHorse ----

RouterResult<void> no_frames(VideoPlan& plan) {
  if (!has_frame(plan.wanted)) return {};
  return plan.refuse(plan.wanted.start_frame ? "start_frame" : "end_frame",
                     "has no keyframe mode; use reference_images");
}

// Refuses a lone end frame, unlike normalize_wan_frames(), which can turn it into a start frame.
RouterResult<void> frames_or_references(VideoPlan& plan) {
  if (has_frame(plan.wanted) && has_references(plan.wanted))
    return plan.refuse("reference_images", "cannot combine keyframes with reference media; send one or the other");
  if (plan.wanted.end_frame && !plan.wanted.start_frame)
    return plan.refuse("end_frame", "requires a start frame when an end frame is set");
  return {};
}

RouterResult<void> no_characters(VideoPlan& plan) {
  if (plan.wanted.reference_character_tokens)
    return plan.refuse("reference_character_tokens", "does not support character references");
  return {};
}

// workflow_order() compares the bitrate with High, so once it is reset the task doesn't ask for a
// high one.
RouterResult<void> drop_bitrate(VideoPlan& plan) {
  plan.wanted.bitrate.reset();
  return {};
}

// Works silently, without an error or a log entry. With the other media gone, inputs_of() later
// passes on at most the start frame, so a request with only reference images becomes one without
// media.
RouterResult<void> drop_all_but_start_frame(VideoPlan& plan) {
  auto& wanted = plan.wanted;
  wanted.end_frame.reset();
  wanted.reference_images.reset();
  wanted.reference_videos.reset();
  wanted.reference_audio.reset();
  wanted.reference_character_tokens.reset();
  return {};
}

// between() sets one bit per length: for 4 to 15 that is (2 << 15) - (1 << 4) = 65520, which has
// just bits 4 to 15 set. With the first range, made_for() turns 20 into 15; with the second, it
// keeps 20.
constexpr auto seedance_2_seconds = Seconds::between(4, 15), seedance_2p5_seconds = Seconds::between(4, 30);
constexpr VideoOffer seedance_2p0{&nearest_of_six, &up_to_4k, seedance_2_seconds, 8},
    seedance_2p0_to_720p{&nearest_of_six, &up_to_720p, seedance_2_seconds, 8},
    seedance_2p5{&nearest_of_six, &up_to_1080p, seedance_2p5_seconds, 8};
constexpr VideoChecks seedance_2p5_rules = {frames_or_references, no_characters},
                      seedance_preview_rules = {no_frames, no_characters};
constexpr VideoChecks all_options = {pick::aspect_ratio, pick::resolution, pick::videos, pick::seconds},
                      seedance_preview_checks = {pick::aspect_ratio, pick::resolution, pick::videos, pick::seconds,
                                                 drop_bitrate},
                      happy_horse_checks = {pick::aspect_ratio,      pick::resolution, pick::videos,
                                            pick::seconds_leniently, drop_bitrate,     drop_all_but_start_frame};

// ---- Wan 3.0 ----

constexpr auto wan_ratios = nearest_of_five.offer("16:9", any_auto).if_absent("16:9");
constexpr auto wan_resolutions = from_720p.offer("480p", {FourEightyP})
                                     .replace_by("1080p", {TwoK, ThreeK, FourK})
                                     .replace_by("720p", "480p", {HalfK})
                                     .if_absent("720p");
// The default of five seconds has a second use: thanks to it, normalize_wan_options() always
// leaves a length in the request, which check_wan_reference_seconds() then dereferences.
constexpr VideoOffer wan{&wan_ratios, &wan_resolutions, Seconds::between(2, 30).if_absent(5)};

// A lone end frame is an error for a strict request. Otherwise it becomes the start frame, and
// because start_frame is empty at that point, the swap also clears end_frame.
RouterResult<void> normalize_wan_frames(Video& video) {
  if (has_frame(video) && has_references(video))
    return unsupported("reference_images", "Wan cannot combine keyframes with reference media");
  if (video.start_frame || !video.end_frame) return {};
  if (is_strict(video)) return unsupported("end_frame", "Wan requires a starting frame");
  std::swap(video.start_frame, video.end_frame);
  return {};
}

// Too many references are refused under each strategy, not cut down to the limit. Exactly 10
// images, 5 videos and 5 audio clips still pass.
RouterResult<void> check_wan_references(const Video& video) {
  if (video.reference_character_tokens)
    return unsupported("reference_character_tokens", "Wan character references are not supported");
  auto too_many = [](std::string_view field, int most) {
    return unsupported(field, fmt::format("Wan supports at most {} references", most));
  };
  if (count_of(video.reference_images) > 10) return too_many("reference_images", 10);
  if (count_of(video.reference_videos) > 5) return too_many("reference_videos", 5);
  if (count_of(video.reference_audio) > 5) return too_many("reference_audio", 5);
  return {};
}

// A strict request is refused if its length or its number of videos doesn't fit, while any other
// gets a replacement. A missing length is no mismatch, even for a strict request: it becomes five
// seconds.
RouterResult<void> normalize_wan_options(Video& video) {
  auto strategy = video.request_mismatch_mitigation_strategy;
  // With the range of 2 to 30, a request for 1 second gets 2 and one for 45 gets 30, whatever the
  // strategy, because made_for() clamps first.
  auto seconds = wan.seconds.made_for(video.duration_seconds, strategy);
  if (is_strict(video) && video.duration_seconds && video.duration_seconds != seconds)
    return unsupported("duration_seconds", "Wan supports 2 through 30 seconds");
  if (is_strict(video) && video.video_batch_count > 1)
    return unsupported("video_batch_count", "Wan supports one video per request");
  video.duration_seconds = seconds;
  video.video_batch_count = TRY(pick_count(video.video_batch_count, wan.most_videos, strategy, "video_batch_count"));
  video.aspect_ratio = aspect_ratio_named(TRY(wan.ratios->pick(video.aspect_ratio, strategy, "aspect_ratio")));
  video.resolution = resolution_named(TRY(wan.resolutions->pick(video.resolution, strategy, "resolution")));
  return {};
}

// If the length of the reference videos is unknown, assumes one second each, which is the minimum.
RouterResult<void> check_wan_reference_seconds(const Video& video) {
  size_t videos = count_of(video.reference_videos);
  size_t seconds = video.total_reference_video_input_seconds.value_or(videos);
  // Each video has to count for at least a second, so three videos with a stated total of 2 are
  // refused. A total of 12 allows an output of 18, which makes exactly 30, but not 19. Without a
  // stated total, three videos count as 3 and allow up to 27. The length is dereferenced without a
  // test, so normalize_wan_options() has to run first.
  if (videos == 0 || (seconds >= videos && seconds <= 15 && seconds + *video.duration_seconds <= 30)) return {};
  return unsupported(
      "duration_seconds",
      "Wan reference videos must total at most 15s, and reference plus output duration must not exceed 30s");
}

RouterResult<void> normalize_wan(VideoPlan& plan) {
  // The steps work on a copy. If one fails, TRY returns before the assignment, so plan.wanted is
  // never left half normalized.
  plan.wanted = TRY(normalize_wan_3p0_builder(plan.wanted));
  return {};
}

constexpr VideoChecks wan_rules = {normalize_wan, drop_bitrate};

// ---- the models ----

constexpr InHouseOffer to_720p{&nearest_of_six, &up_to_720p}, to_1080p{&nearest_of_six, &up_to_1080p},
    to_4k{&nearest_of_six, &up_to_4k},
    seedance_2p5_in_house{.ratios = &nearest_of_six, .takes_audio_flag = true, .takes_output_format = true},
    wan_in_house{.takes_audio_flag = true, .most_videos = 1};

// Each of these prices is shared by two models, one of them an Ultra one, so a change here affects
// both.
constexpr VideoPrice byte_plus_price{.rates = {10, 25, 50, 95}, .with_reference_videos = Rates{10.2, 25.7, 57.8, 119}},
    byte_plus_fast_price{.rates = {9, 20}, .with_reference_videos = Rates{9.65, 20.5}},
    byte_plus_mini_price{.rates = {3.55, 9.1}, .with_reference_videos = Rates{4.5, 10.95}};

// clang-format off
constexpr VideoModel models[] = {
    {.model = Seedance2p0, .offer = seedance_2p0, .checks = all_options,
     .vezero = VezeroModelType::Seedance2Pro, .in_house = to_4k,
     .price = {.rates = {7.772, 18.5, 46.632, 92.5}, .with_reference_videos = Rates{8.81, 22.05, 51.1, 113.8},
               .rounds_to_nearest = true}},
    {.model = Seedance2p0BytePlus, .made_as = Seedance2p0, .offer = seedance_2p0, .in_house = to_4k,
     .price = byte_plus_price},
    {.model = Seedance2p0BytePlusUltra, .made_as = Seedance2p0, .offer = seedance_2p0, .in_house = to_4k,
     .price = byte_plus_price},
    {.model = PreviewModel, .made_as = Seedance2p0, .offer = {&nearest_of_six, &up_to_1080p, seedance_2_seconds, 8},
     .in_house = to_1080p,
     .price = {.rates = {10, 25, 50}}},

    {.model = Seedance2p0Fast, .offer = seedance_2p0_to_720p, .checks = all_options,
     .vezero = VezeroModelType::Seedance2Fast, .in_house = to_720p,
     .price = {.rates = {7.13, 12.727}, .with_reference_videos = Rates{8.41, 15.6}, .rounds_to_nearest = true}},
    {.model = Seedance2p0BytePlusFast, .made_as = Seedance2p0Fast, .offer = seedance_2p0_to_720p, .in_house = to_720p,
     .price = byte_plus_fast_price},
    {.model = Seedance2p0BytePlusUltraFast, .made_as = Seedance2p0Fast, .offer = seedance_2p0_to_720p,
     .in_house = to_720p,
     .price = byte_plus_fast_price},
    {.model = PreviewModelFast, .made_as = Seedance2p0Fast, .offer = seedance_2p0_to_720p, .in_house = to_720p,
     .price = {.rates = {9, 20}}},

    {.model = Seedance2p0Mini, .offer = seedance_2p0_to_720p, .checks = all_options,
     .vezero = VezeroModelType::Seedance2Mini, .in_house = to_720p,
     .price = {.rates = {3.45, 8.9}, .with_reference_videos = Rates{4.35, 10.7}}},
    {.model = Seedance2p0BytePlusMini, .offer = seedance_2p0_to_720p, .checks = all_options,
     .vezero = VezeroModelType::Seedance2Mini, .in_house = to_720p,
     .price = byte_plus_mini_price},
    {.model = Seedance2p0BytePlusUltraMini, .offer = seedance_2p0_to_720p, .checks = all_options,
     .vezero = VezeroModelType::Seedance2Mini, .in_house = to_720p,
     .price = byte_plus_mini_price},

    {.model = Seedance2p5Preview, .name = "Seedance 2.5 Preview",
     .offer = {&nearest_of_six, &up_to_720p, seedance_2p5_seconds, 8},
     .rules = seedance_preview_rules, .checks = seedance_preview_checks,
     .vezero = VezeroModelType::Seedance2p5Preview,
     .in_house = {.ratios = &nearest_of_six, .resolutions = &up_to_720p, .most_videos = 1},
     .price = {.rates = {21.38234568, 42.76469136}}},
    {.model = Seedance2p5, .name = "Seedance 2.5", .offer = seedance_2p5,
     .rules = seedance_2p5_rules, .checks = all_options,
     .vezero = VezeroModelType::Seedance2p5, .in_house = seedance_2p5_in_house,
     .price = {.rates = {11.76954733, 26.70781893, 61.62732357},
               .with_reference_videos = Rates{7.24279835, 15.8436214, 38.49728574}, .bills_reference_seconds = true}},
    {.model = Seedance2p5Ultra, .name = "Seedance 2.5 Ultra", .made_as = Seedance2p5, .offer = seedance_2p5,
     .rules = seedance_2p5_rules, .in_house = seedance_2p5_in_house,
     .price = {.rates = {13.90946502, 31.56378601, 67.22980753},
               .with_reference_videos = Rates{8.55967078, 18.72427984, 41.8448758}, .bills_reference_seconds = true}},

    {.model = HappyHorse1p0, .offer = {&nearest_of_five, &from_720p, seedance_2_seconds, 4},
     .checks = happy_horse_checks,
     .vezero = VezeroModelType::HappyHorse1p0, .in_house = {.resolutions = &in_house_from_720p},
     .price = {.rates = {3300.0 / 193, 3300.0 / 193, 6600.0 / 193}, .rounds_to_nearest = true}},

    {.model = Wan3p0, .offer = wan, .rules = wan_rules, .checks = all_options, .in_house = wan_in_house,
     .price = {.rates = {4.82858056, 9.65716111, 19.30948396}}},
    {.model = Wan3p0Prime, .offer = wan, .rules = wan_rules, .checks = all_options, .in_house = wan_in_house,
     .price = {.rates = {9.12495283, 18.78695219, 37.57390438}}},
};
// clang-format on

// ---- the orders ----

// Returns a task with the options that both kinds of task have. The defaults are 16:9, 720p and five seconds.
template <class Task>
Task task_with_options(const VideoPlan& plan) {
  Task task{.prompt = plan.wanted.prompt.value_or(""), .maybe_generate_audio = plan.wanted.generate_audio};
  // The results of find_str() are dereferenced without a test, so the ratio and resolution names
  // that the models above offer have to be known to these two enums. A new name in an offer needs
  // a matching entry there first.
  if (plan.aspect_ratio) task.aspect_ratio = *find_str<VezeroAspectRatio>(*plan.aspect_ratio);
  if (plan.resolution) task.output_resolution = *find_str<VezeroOutputResolution>(*plan.resolution);
  if (plan.seconds) task.duration_seconds = *plan.seconds;
  return task;
}

// Replaces the lists instead of adding to them. The parameter is auto because the two kinds of
// task are different types that share these field names.
void add_references(auto& task, const VezeroMedia& media) {
  task.reference_image_urls = media.images;
  task.reference_video_urls = media.videos;
  task.reference_audio_urls = media.audio;
}

// The values go by position and have to follow the order of the fields in VezeroInputs. The two
// frames have the same type, so swapping them would still compile.
VezeroInputs inputs_of(const Video& video) {
  return {video.start_frame,      video.end_frame,       video.reference_images,
          video.reference_videos, video.reference_audio, video.reference_character_tokens};
}

// workflow_order() builds the task without media and hands this function to vezero_task(). The
// URLs are filled in here, right before the task runs, and only in the local copy of the task.
VezeroTaskResult submit_workflow(WorkflowRunTaskRequest task, const VezeroWebClient& client, const VezeroMedia& media) {
  task.start_frame_url = media.start_frame;
  task.end_frame_url = media.end_frame;
  add_references(task, media);
  task.character_ids = media.character_ids;
  return workflow_run_task(client, task);
}

GenerationRequest workflow_order(const VideoPlan& plan) {
  const Video& wanted = plan.wanted;
  auto task = task_with_options<WorkflowRunTaskRequest>(plan);
  task.model_type = *plan.model.vezero;
  task.batch_count = plan.videos;
  task.high_bitrate = wanted.bitrate == CommonBitrate::High;
  if (auto format = wanted.maybe_output_format) task.maybe_output_format = same_word<VezeroOutputFormat>(*format);
  // Longer totals are cut to 255, the most that fits in a byte, so 300 becomes 255.
  if (auto seconds = wanted.total_reference_video_input_seconds)
    task.total_input_seconds = std::min<uint16_t>(*seconds, UINT8_MAX);

  // The URLs of the reference videos aren't in the task yet. The price is therefore calculated
  // from a copy that holds one empty string per video, so that calculate_costs() sees how many
  // there are. The task itself goes on without them, and submit_workflow() adds the real URLs.
  auto priced = task;
  priced.reference_video_urls.resize(count_of(wanted.reference_videos));
  return vezero_task(task, calculate_costs(priced).total, inputs_of(wanted), submit_workflow);
}

// Leaves out media.character_ids, because check_wan_references() refuses requests with character
// references.
VezeroTaskResult submit_wan(GenerateWan3p0Request task, const VezeroWebClient& client, const VezeroMedia& media) {
  task.maybe_start_frame_url = media.start_frame;
  task.maybe_end_frame_url = media.end_frame;
  add_references(task, media);
  return generate_wan_3p0(client, task);
}

// Reports errors that the client would find in a task, before its media have been copied. They concern the prompt,
// because normalize_wan() has checked everything else.
RouterResult<void> check_wan(GenerateWan3p0Request task, const VezeroInputs& inputs) {
  // The word "copy" stands for a URL that doesn't exist yet. Three images become three such
  // strings, so build_api_params() sees the right counts. They are put in a local copy of the task
  // and don't reach the one that is submitted.
  auto copies = [](const auto& media) { return VezeroUrls(count_of(media), "copy"); };
  if (inputs.start_frame) task.maybe_start_frame_url = "copy";
  if (inputs.end_frame) task.maybe_end_frame_url = "copy";
  add_references(task,
                 {.images = copies(inputs.images), .videos = copies(inputs.videos), .audio = copies(inputs.audio)});
  if (auto built = build_api_params(task); !built) return invalid_input("prompt: " + built.error().message);
  return {};
}

GenerationRequest wan_order(const VideoPlan& plan) {
  using enum Wan3p0TaskKind;
  const Video& wanted = plan.wanted;
  auto task = task_with_options<GenerateWan3p0Request>(plan);
  // An empty list would count as a reference and give RefToVideo, so normalize_wan_3p0_builder()
  // has to have removed such lists by now.
  task.kind = has_references(wanted) ? RefToVideo : has_frame(wanted) ? ImageToVideo : TextToVideo;
  task.is_prime = wanted.model == Wan3p0Prime;
  // A stated total is ignored if there are no references. Otherwise it is converted to
  // milliseconds: 12 seconds become 12000.
  if (auto seconds = wanted.total_reference_video_input_seconds; seconds && task.kind == RefToVideo)
    task.maybe_total_reference_video_duration_millis = *seconds * 1000;
  auto inputs = inputs_of(wanted);
  // bind_front() keeps its own copies of task and inputs, so the check can still run after this
  // function has returned.
  return vezero_task(task, calculate_costs(task), inputs, submit_wan, {}, std::bind_front(check_wan, task, inputs));
}

// The rows of the table that set neither vezero nor made_as are the two Wan models.
// workflow_order() dereferences vezero, so this test has to come before it. A plan whose model has
// no vezero is sent as a Wan task.
GenerationRequest order(const VideoPlan& plan) { return plan.model.vezero ? workflow_order(plan) : wan_order(plan); }

}  // namespace

const VideoProvider vezero_videos{RouterProvider::VezeroWeb, models, order};

}  // namespace zentile_router

// The order of the steps counts. Empty lists go first, because has_references() would take them
// for references and a frame next to one would be refused. The options come before the check of
// the reference seconds, which needs the length that they fill in. The first step that fails ends
// the function with its error.
RouterResult<GenerateVideoRequestBuilder> normalize_wan_3p0_builder(GenerateVideoRequestBuilder builder) {
  using namespace zentile_router;
  drop_empty_lists(builder.reference_images, builder.reference_videos, builder.reference_audio,
                   builder.reference_character_tokens);
  TRY(normalize_wan_frames(builder));
  TRY(check_wan_references(builder));
  TRY(normalize_wan_options(builder));
  TRY(check_wan_reference_seconds(builder));
  return builder;
}
