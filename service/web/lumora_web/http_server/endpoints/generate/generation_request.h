#pragma once
// The requests of the generation endpoints. Each endpoint has its own record type, which contains some of the fields
// below. Their JSON keys, their order and the words for the options differ between endpoints. A list of RequestField
// describes the type, and the JSON reader treats it like a declared struct, even in error messages.
#include "lib/reflect/type.h"
#include "schema/public/enums/generation_options.h"
#include "schema/public/tokens/tokens.h"

namespace json {
class Writer;
}

// One value of an option: the client's word and what it stands for.
struct Choice {
  std::string_view word;
  std::string_view sent;  // sent to the provider; if empty, `number` is sent
  uint8_t number = 0;     // of images or seconds
  std::optional<CommonAspectRatio> aspect_ratio = {};
  std::optional<CommonResolution> resolution = {};

  constexpr Choice(std::string_view word, uint8_t number = 0) : word(word), number(number) {}
  constexpr Choice(std::string_view word, std::string_view sent) : word(word), sent(sent) {}
  constexpr Choice(std::string_view word, std::string_view sent, CommonAspectRatio aspect_ratio,
                   std::optional<CommonResolution> resolution = {})
      : word(word), sent(sent), aspect_ratio(aspect_ratio), resolution(resolution) {}
  constexpr Choice(std::string_view word, std::string_view sent, CommonResolution resolution)
      : word(word), sent(sent), resolution(resolution) {}
};

// The client's choice for an option, or none.
struct Chosen {
  const Choice* choices = nullptr;
  uint8_t index = 0;

  explicit operator bool() const { return choices; }
  const Choice* operator->() const { return choices + index; }
  void write_json(json::Writer& writer) const;
};

// All fields that an endpoint may have. The options are named as FalInput::set() expects them.
struct PerModelRequest {
  std::string uuid_idempotency_token;
  std::optional<std::string> prompt, negative_prompt;
  std::optional<std::vector<MediaFileToken>> images;
  // A video's first and last frames are `image` and `end_image`.
  std::optional<MediaFileToken> image, end_image, mask, back_image, left_image, right_image;
  std::optional<MediaFileToken> video;
  std::optional<std::vector<MediaFileToken>> reference_videos, reference_audio;
  std::optional<std::vector<CharacterToken>> characters;
  Chosen num_images, image_size, aspect_ratio, resolution, duration, quality, background, input_fidelity, acceleration,
      generate_type, polygon_type;
  std::optional<bool> generate_audio, enable_pbr;
  std::optional<double> horizontal_angle, vertical_angle, zoom;
  std::optional<uint32_t> face_count;
  std::optional<uint8_t> seconds;  // the duration, for models that accept any number
  // Accepted from clients, but ignored.
  Chosen unused_choice;
  std::optional<bool> unused_switch;
  std::optional<int64_t> unused_number;
};

struct RequestField {
  std::string_view name;        // the member of PerModelRequest
  std::string_view key = name;  // in the client's JSON
  std::span<const Choice> choices = {};
  std::string_view when_absent = {};  // the word that counts if the client chooses none
  reflect::TypeOf type = nullptr;     // if it differs from the member's type
};

namespace detail {
const reflect::Type& type_of_required_media();

// A different type in each source file. Several files have a list of choices with the same name, and g++ 14 would merge
// functions that differ only in such a list.
namespace {
struct ThisSource {};
}  // namespace

template <const auto& choices, class = ThisSource>
const reflect::Type& type_of_option() {
  static constexpr auto words = [] {
    std::array<std::string_view, std::size(choices)> words;
    for (size_t i = 0; i < words.size(); ++i) words[i] = choices[i].word;
    return words;
  }();
  static const reflect::Type word{
      .kind = reflect::Kind::Word, .name = {}, .size = 1, .words = words, .json_words = words, .names = words};
  static const reflect::Type option{
      .kind = reflect::Kind::Optional,
      .name = {},
      .may_be_missing = true,
      .element = []() -> const reflect::Type& { return word; },
      .get = [](const void* chosen) -> const void* {
        return *static_cast<const Chosen*>(chosen) ? &static_cast<const Chosen*>(chosen)->index : nullptr;
      },
      .emplace = [](void* chosen) -> void* {
        *static_cast<Chosen*>(chosen) = {choices};
        return &static_cast<Chosen*>(chosen)->index;
      },
      .clear = [](void* chosen) { *static_cast<Chosen*>(chosen) = {}; },
  };
  return option;
}
}  // namespace detail

// Describes an option with a closed list of words. `when_absent` is the word that counts if the client sends none:
//
//   option<durations>("duration", "six_seconds")
template <const auto& choices>
constexpr RequestField option(std::string_view name, std::string_view when_absent = {}, std::string_view key = {}) {
  return {.name = name,
          .key = key.empty() ? name : key,
          .choices = choices,
          .when_absent = when_absent,
          .type = &detail::type_of_option<choices>};
}
// Describes a medium that the JSON reader requires. Endpoints check for all other media themselves, with their own
// messages.
constexpr RequestField required_media(std::string_view name, std::string_view key) {
  return {.name = name, .key = key, .type = &detail::type_of_required_media};
}

// Options that several models offer.
inline constexpr Choice image_sizes[] = {
    {"square", "square", CommonAspectRatio::Square},
    {"square_hd", "square_hd", CommonAspectRatio::SquareHd},
    {"portrait_four_three", "portrait_4_3", CommonAspectRatio::TallThreeByFour},
    {"portrait_sixteen_nine", "portrait_16_9", CommonAspectRatio::TallNineBySixteen},
    {"landscape_four_three", "landscape_4_3", CommonAspectRatio::WideFourByThree},
    {"landscape_sixteen_nine", "landscape_16_9", CommonAspectRatio::WideSixteenByNine},
};
inline constexpr Choice image_counts[] = {{"one", 1}, {"two", 2}, {"three", 3}, {"four", 4}};
static constexpr RequestField num_images = option<image_counts>("num_images", "one");

const Chosen& choice_made(const PerModelRequest& request, const RequestField& option);

// The type of an endpoint's record, which begins with uuid_idempotency_token. It can't be copied, because it points
// into itself.
class RequestType {
 public:
  RequestType(std::string_view name, std::span<const RequestField> fields);
  RequestType(const RequestType&) = delete;
  operator const reflect::Type&() const { return type_; }

 private:
  std::vector<reflect::Field> fields_;
  reflect::Type type_;
};
