/*
 * Estimates the price of videos made from a prompt alone. A model's row holds the lengths it
 * makes, its rates per second and its special terms. The wishes are first turned into what the
 * model would really make, so an unsupported length or resolution changes the price instead of
 * causing an error. Then the seconds are priced in units of 1/100,000,000 cent and rounded to
 * whole cents, and a fixed price or a percentage may follow.
 */
#include "api_clients/zentile_router/generation_costs.h"
#include "api_clients/zentile_router/refusals.h"

namespace {

// The lengths that a model makes: every `step` seconds from the least to the most. For any other it makes the next
// shorter one, or its shortest whatever is asked for.
struct Seconds {
  uint16_t least, most, step = 1;
  bool else_least = false;

  // Clamps first, then drops to the step below, counted from the least. With 4 to 8 in steps of 2,
  // 7 becomes 6 and 12 becomes 8. With else_least, any change at all leads to the shortest: with 5
  // or 10, a wish for 12 is clamped to 10 but ends as 5.
  uint16_t made_for(uint16_t asked) const {
    uint16_t held = std::clamp(asked, least, most);
    uint16_t made = held - (held - least) % step;
    return made != asked && else_least ? least : made;
  }
};

// What a model makes for each CommonResolution: 1K, 2K, 3K, 4K, half K, 480p, 720p and 1080p.
enum Size : uint8_t { P480, P720, P1080, P4k };
using Sizes = std::array<Size, 8>;
// Entries are found by the numeric value of CommonResolution, so a change to that enum's order
// must be repeated in every table here. With minimax_sizes, for instance, 2K is made as 1080p but
// 4K as 720p.
constexpr Sizes all_sizes{P1080, P1080, P1080, P4k, P480, P480, P720, P1080},
    from_720p{P720, P720, P720, P4k, P720, P720, P720, P1080},
    else_480p{P480, P480, P480, P480, P480, P480, P720, P1080},
    grok_sizes{P480, P1080, P1080, P1080, P480, P480, P720, P1080},
    wan_sizes{P720, P1080, P1080, P1080, P480, P480, P720, P1080},
    minimax_sizes{P720, P1080, P720, P720, P720, P720, P720, P1080};

// Cents a second, to eight decimals, by size. A size that isn't made costs as much as the one made for it.
constexpr uint64_t unit = 100'000'000;
struct Rate {
  uint64_t units;
  // Adding 0.5 before the cast rounds to the nearest unit instead of cutting off.
  constexpr Rate(double cents) : units(static_cast<uint64_t>(cents * unit + 0.5)) {}
};
// With fewer than four prices, the last one given also covers the larger sizes. Rows name all four
// where 4K must not cost as much as 1080p, as for Flux3, whose 4K price equals its 720p price.
struct Rates {
  std::array<Rate, 4> by_size;
  constexpr Rates(double any) : Rates(any, any) {}
  constexpr Rates(double p480, double p720) : Rates(p480, p720, p720) {}
  constexpr Rates(double p480, double p720, double p1080) : Rates(p480, p720, p1080, p1080) {}
  constexpr Rates(double p480, double p720, double p1080, double p4k) : by_size{p480, p720, p1080, p4k} {}
};

struct Terms {
  std::optional<Rates> silent = {};  // where that costs less
  const Sizes& sizes = all_sizes;
  // Used when no resolution is given; it is not looked up in sizes.
  Size usual_size = P720;
  // Larger batches are priced as this many videos.
  uint16_t most_videos = 1;  // made, and paid, at once
  bool rounds_to_nearest = false;
  uint64_t percent = 100;                       // of what the seconds cost, in whole cents
  // Replaces the cost of the whole batch, not of one video, so the rows that set it leave
  // most_videos at 1.
  std::array<uint64_t, 2> five_seconds_720p{};  // a price of their own in place of that; then the silent one
};

struct VideoPrice {
  CommonVideoModel model;
  Seconds seconds;
  // Used as it is, without made_for, so it must be a length that the model makes.
  uint16_t usual_seconds;
  Rates rates;
  Terms terms = {};
};

// The flag at the end makes the difference between the two Veo ranges: a wish for 7 seconds
// becomes 4 with veo_3_seconds, but 6 with veo_3p1_seconds.
constexpr Seconds five_or_ten{5, 10, 5, true}, sora_seconds{4, 12, 4, true}, veo_3_seconds{4, 8, 2, true},
    veo_3p1_seconds{4, 8, 2}, seedance_2_seconds{4, 15}, seedance_2p5_seconds{4, 30};

using enum CommonVideoModel;
// clang-format off
const VideoPrice prices[] = {
    {GrokImagineVideo, {1, 15}, 8, {6.5, 9.1}, {.sizes = grok_sizes}},
    {GrokImagineVideo1p5, {1, 15}, 8, {8, 14, 25}, {.sizes = grok_sizes, .percent = 105}},
    {Flux3, {5, 20}, 5, {19.55, 19.55, 33.35, 19.55}, {.sizes = from_720p}},
    {Flux3Draft, {5, 20}, 5, 6.9},
    {Kling16Pro, five_or_ten, 5, 11.3},
    {Kling21Pro, five_or_ten, 5, 10.4},
    {Kling21Master, five_or_ten, 5, 32.2},
    {Kling2p5TurboPro, five_or_ten, 5, 8.1},
    {Kling2p6Pro, five_or_ten, 5, 16.1, {.silent = 8.1}},
    {Kling3p0Standard, {3, 15}, 5, 25.2, {.silent = 16.8, .percent = 115}},
    {Kling3p0Pro, {3, 15}, 5, 33.6, {.silent = 22.4, .percent = 115}},
    {HappyHorse1p0, {4, 15}, 5, {17.0984456, 17.0984456, 34.19689119, 17.0984456},
     {.sizes = from_720p, .most_videos = 4, .rounds_to_nearest = true}},
    {Wan3p0, {2, 30}, 5, {4.82858056, 9.65716111, 19.30948396}, {.sizes = wan_sizes}},
    {Wan3p0Prime, {2, 30}, 5, {9.12495283, 18.78695219, 37.57390438}, {.sizes = wan_sizes}},
    {MinimaxH3, {5, 15}, 5, {18.4, 18.4, 29.9}, {.sizes = minimax_sizes, .usual_size = P1080}},
    {Seedance10Lite, five_or_ten, 5, {1.62, 4.86, 10.935},
     {.sizes = else_480p, .percent = 105, .five_seconds_720p = {18, 18}}},
    {Seedance1p5Pro, {4, 12, 1, true}, 5, {2.16, 6.48, 14.58},
     {.silent = Rates(1.08, 3.24, 7.29), .sizes = else_480p, .percent = 115, .five_seconds_720p = {26, 13}}},
    {Seedance2p0, seedance_2_seconds, 5, {7.772, 18.5, 46.632, 92.5}, {.most_videos = 4, .rounds_to_nearest = true}},
    {Seedance2p0Fast, seedance_2_seconds, 5, {7.13, 12.727}, {.most_videos = 4, .rounds_to_nearest = true}},
    {Seedance2p0BytePlus, seedance_2_seconds, 5, {10, 25, 50, 95}, {.most_videos = 4}},
    {Seedance2p0BytePlusFast, seedance_2_seconds, 5, {9, 20}, {.most_videos = 4}},
    {Seedance2p0BytePlusUltra, seedance_2_seconds, 5, {10, 25, 50, 95}, {.most_videos = 4}},
    {Seedance2p0BytePlusUltraFast, seedance_2_seconds, 5, {9, 20}, {.most_videos = 4}},
    {Seedance2p0Mini, seedance_2_seconds, 5, {3.45, 8.9}, {.most_videos = 4}},
    {Seedance2p0BytePlusMini, seedance_2_seconds, 5, {3.55, 9.1}, {.most_videos = 4}},
    {Seedance2p0BytePlusUltraMini, seedance_2_seconds, 5, {3.55, 9.1}, {.most_videos = 4}},
    {Seedance2p5Preview, seedance_2p5_seconds, 5, {21.38234568, 42.76469136}},
    {Seedance2p5, seedance_2p5_seconds, 5, {11.76954733, 26.70781893, 61.62732357}, {.most_videos = 4}},
    {Seedance2p5Ultra, seedance_2p5_seconds, 5, {13.90946502, 31.56378601, 67.22980753}, {.most_videos = 4}},
    {Sora2, sora_seconds, 4, 11.5},
    {Sora2Pro, sora_seconds, 4, {34.5, 34.5, 57.5, 34.5}, {.sizes = from_720p, .usual_size = P1080}},
    {Veo2, {5, 8, 1, true}, 5, 55},
    {Veo3, veo_3_seconds, 8, 48, {.silent = 24}},
    {Veo3Fast, veo_3_seconds, 8, 17.25, {.silent = 11.5}},
    {Veo3p1, veo_3p1_seconds, 6, {48, 48, 48, 72}, {.silent = Rates(24, 24, 24, 48), .sizes = from_720p}},
    {Veo3p1Fast, veo_3p1_seconds, 6, {16.5, 16.5, 16.5, 38.5}, {.silent = Rates(11, 11, 11, 33), .sizes = from_720p}},
    {Veo3p1Lite, veo_3p1_seconds, 8, {5.75, 5.75, 9.2}, {.silent = Rates(3.45, 3.45, 5.75), .sizes = from_720p}},
    {ViduQ3, {1, 16}, 5, {7.35, 16.34}, {.sizes = else_480p}},
    {ViduQ3Turbo, {1, 16}, 5, {4.01, 8.34}, {.sizes = else_480p}},
    {PreviewModel, seedance_2_seconds, 5, {10, 25, 50}, {.most_videos = 4}},
    {PreviewModelFast, seedance_2_seconds, 5, {9, 20}, {.most_videos = 4}},
};
// clang-format on

uint64_t cents_for(const VideoPrice& price, const VideoOptions& options, uint64_t videos) {
  uint64_t seconds = options.duration_seconds ? price.seconds.made_for(*options.duration_seconds) : price.usual_seconds;
  const Terms& terms = price.terms;
  Size size = options.resolution ? terms.sizes[static_cast<size_t>(*options.resolution)] : terms.usual_size;
  // Only an explicit false counts as silent, and only for models with a silent rate; a missing
  // value is priced with sound.
  bool is_silent = terms.silent && options.generate_audio == false;
  const Rates& rates = is_silent ? *terms.silent : price.rates;

  uint64_t exact = videos * seconds * rates.by_size[size].units;
  // Five seconds of HappyHorse1p0 at 720p come to about 85.49 cents, which is 85 when rounded to
  // the nearest and would be 86 when rounded up.
  uint64_t cents = (exact + (terms.rounds_to_nearest ? unit / 2 : unit - 1)) / unit;
  // Compares the length and size that will be made, not those asked for, so a wish that is changed
  // to five seconds at 720p gets the fixed price too.
  if (terms.five_seconds_720p[is_silent] && seconds == 5 && size == P720) cents = terms.five_seconds_720p[is_silent];
  // The percentage also applies to fixed prices, and rounds up again: Seedance1p5Pro takes 26
  // cents for five seconds at 720p, which become 30 at 115 percent.
  return (cents * terms.percent + 99) / 100;
}

}  // namespace

Result<GenerationCostEstimate> estimate_video_cost(CommonVideoModel model, const VideoOptions& options) {
  auto price = std::ranges::find(prices, model, &VideoPrice::model);
  // Models without a row are refused before the number of videos is looked at.
  if (price == std::end(prices)) return refuse_model("Video", model);
  auto videos = std::min(TRY(wanted_count(options.video_batch_count)), price->terms.most_videos);
  return GenerationCostEstimate::of_cents(cents_for(*price, options, videos));
}
