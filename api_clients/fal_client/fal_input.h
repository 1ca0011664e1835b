#pragma once
// What one of fal's models is asked. A model is a row of data in fal_models.h: its address and the keys of its input in
// their order. An input takes values by name and writes them as the row wants them:
//
//   FalInput input(fal_models::nano_banana_pro_edit_image);
//   input.set("prompt", prompt).set("image_urls", urls).set("aspect_ratio", maybe_ratio).set("num_images", 2);
//
// Media have the same names for every model, whatever it calls them itself: image_url (the picture or first frame),
// end_image_url, image_urls, video_url, mask_url.
#include <initializer_list>

#include "lib/json/json.h"

class FalInput;

struct FalKey {
  enum class Kind : uint8_t { Text, Number, Flag, List, Record };

  std::string_view name;   // in the input
  std::string_view field;  // under which it is set; empty for a key that is always the same
  Kind kind = Kind::Text;
  std::string_view words = {};         // all that it may be, such as "auto|16:9|9:16"; empty: anything of its kind
  std::string_view default_json = {};  // the JSON to send when it isn't set
  bool is_required = false;
  bool is_sent = true;  // else it only counts for the price or for other keys
  bool takes_other_words = false;
  bool is_secret = false;
};

struct FalModel {
  std::string_view endpoint_id;
  std::initializer_list<FalKey> keys;
  uint64_t (*cost_in_cents)(const FalInput&) = nullptr;  // where fal's own price decides what we charge
  void (*complete)(FalInput&) = nullptr;                 // what one key means for another, done before it is sent
};

class FalInput {
 public:
  explicit FalInput(const FalModel& model) : model_(&model), values_(model.keys.size()) {}

  // An absent value leaves the key as it is. What the model has no key for is left out, so that callers can offer all
  // they have to each mode of a model. An option is given as the word that fal knows; seconds also as a number, which
  // becomes "8" or "8s" where the model wants that. A word that the model doesn't offer makes body() fail.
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
  // What will be sent, defaults included; absent when the key will be left out. A word or text comes without quotes.
  std::optional<std::string> get(std::string_view field) const;
  std::optional<uint64_t> get_number(std::string_view field) const;  // also that of "8s"

  // In cents, which are credits; 0 where the model's row has no price.
  uint64_t cost_in_cents() const { return model_->cost_in_cents ? model_->cost_in_cents(*this) : 0; }

  // The JSON for fal. It may hold a key of ours: logs get debug(), and what fal answers without_secrets().
  Result<std::string> body() const;
  std::string debug() const;
  std::string without_secrets(std::string text) const;

 private:
  void set_json(std::string_view field, std::string json);
  std::string write() const;

  const FalModel* model_;
  std::vector<std::string> values_;  // the JSON of each key; empty: not set
  std::string fault_;
};
