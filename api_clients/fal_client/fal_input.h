#pragma once
// The input for one of fal's models. A model is a row of data in fal_models.h: its address, and the keys of its input
// in order. Callers set values by name, and FalInput writes them in the form that the row describes:
//
//   FalInput input(fal_models::nano_banana_pro_edit_image);
//   input.set("prompt", prompt).set("image_urls", urls).set("aspect_ratio", maybe_ratio).set("num_images", 2);
//
// Media have the same names for every model, even if the model's own keys differ: image_url (the image or first frame),
// end_image_url, image_urls, video_url, mask_url.
#include <initializer_list>

#include "lib/json/json.h"

class FalInput;

struct FalKey {
  enum class Kind : uint8_t { Text, Number, Flag, List, Record };

  std::string_view name;   // the key in the JSON that fal gets
  std::string_view field;  // the name for FalInput::set(); empty for a key with a fixed value
  Kind kind = Kind::Text;
  // The accepted values, such as "auto|16:9|9:16". If empty, any value of this kind is accepted.
  std::string_view words = {};
  std::string_view default_json = {};                        // the JSON to send if the key isn't set
  size_t fewest_characters = 0, most_characters = SIZE_MAX;  // for texts that users write
  bool is_required = false;
  bool is_sent = true;  // if false, the key only affects the price or other keys
  bool takes_other_words = false;
  bool is_secret = false;
};

struct FalModel {
  std::string_view endpoint_id;
  std::initializer_list<FalKey> keys;
  // Calculates the price in cents. Null if the price doesn't come from this row.
  uint64_t (*cost_in_cents)(const FalInput&) = nullptr;
  // Derives keys from others, before the input is sent.
  void (*complete)(FalInput&) = nullptr;
};

class FalInput {
 public:
  explicit FalInput(const FalModel& model) : model_(&model), values_(model.keys.size()) {}

  // Sets a value. A nullopt changes nothing. Names that the model has no key for are ignored, so that callers can set
  // everything they have, whichever mode of a model they use.
  // Pass an option as the word that fal uses. A duration may also be a number of seconds, which becomes "8" or "8s" if
  // the model expects that. If the model doesn't accept a value, body() fails.
  template <class T>
  FalInput& set(std::string_view field, const T& value) {
    if constexpr (reflect::detail::IsOptional<T>::value) {
      if (value) set(field, *value);
    } else if constexpr (std::is_convertible_v<const T&, std::string_view>) {
      set_json(field, json::write(std::string(std::string_view(value))));
    } else {
      set_json(field, json::write(value));
    }
    return *this;
  }
  void clear(std::string_view field);

  const FalModel& model() const { return *model_; }
  // Returns the value that was set, or the key's default, or nullopt if there is neither. Texts come without quotes.
  std::optional<std::string> get(std::string_view field) const;
  std::optional<uint64_t> get_number(std::string_view field) const;  // returns 8 for "8s"

  // Returns the price in cents, which equals the price in credits. Returns 0 if the model's row has no price.
  uint64_t cost_in_cents() const { return model_->cost_in_cents ? model_->cost_in_cents(*this) : 0; }

  // Checks the lengths of the texts. Call this before you charge the user: fal accepts an order with a text that is too
  // short or too long for the model, but fails when it runs. The error tells the user what to change.
  Result<void> check_lengths() const;
  // Returns the JSON for fal. It may contain one of our API keys, so log debug() instead, and pass responses from fal
  // through without_secrets() first.
  Result<std::string> body() const;
  std::string debug() const;
  std::string without_secrets(std::string text) const;

 private:
  void set_json(std::string_view field, std::string json);
  std::string write() const;

  const FalModel* model_;
  std::vector<std::string> values_;  // the JSON for each of the model's keys; empty if not set
  std::string fault_;
};
