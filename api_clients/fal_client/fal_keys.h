/*
 * Builds the FalKey values that the model rows list, all as constexpr functions. The first
 * functions make a key of one kind, with the same text as name and field. The others take such a
 * key by value, change it and return the copy, so calls can be nested and a shared constant like
 * prompt can be adapted in one row without touching the rest.
 */
#pragma once
// Functions and constants for writing the rows of fal_models. A key that isn't set is left out of the input, unless it
// is required or has a default.
#include "api_clients/fal_client/fal_input.h"

namespace fal_keys {

using Keys = std::initializer_list<FalKey>;

constexpr FalKey text(std::string_view name) { return {.name = name, .field = name}; }
constexpr FalKey word(std::string_view name, std::string_view words) {
  return {.name = name, .field = name, .words = words};
}
constexpr FalKey number(std::string_view name, std::string_view words = {}) {
  return {.name = name, .field = name, .kind = FalKey::Kind::Number, .words = words};
}
constexpr FalKey flag(std::string_view name) { return {.name = name, .field = name, .kind = FalKey::Kind::Flag}; }
constexpr FalKey list(std::string_view name) { return {.name = name, .field = name, .kind = FalKey::Kind::List}; }
constexpr FalKey record(std::string_view name) { return {.name = name, .field = name, .kind = FalKey::Kind::Record}; }

constexpr FalKey required(FalKey key) { return key.is_required = true, key; }
// The default is JSON text, so a string carries its own quotes, as in R"("png")", while a number
// is plain, as in "1".
constexpr FalKey with_default(std::string_view json, FalKey key) { return key.default_json = json, key; }
// Replaces the name but keeps the field: sent_as("TAPose", flag("ta_pose")) has the name TAPose
// and the field ta_pose.
constexpr FalKey sent_as(std::string_view name, FalKey key) { return key.name = name, key; }
constexpr FalKey unsent(FalKey key) { return key.is_sent = false, key; }
constexpr FalKey at_least(size_t characters, FalKey key) { return key.fewest_characters = characters, key; }
constexpr FalKey at_most(size_t characters, FalKey key) { return key.most_characters = characters, key; }
constexpr FalKey or_other(FalKey key) { return key.takes_other_words = true, key; }
// Changes the kind to Record but keeps the words, so the key can still hold one of them.
constexpr FalKey or_record(FalKey key) { return key.kind = FalKey::Kind::Record, or_other(key); }
constexpr FalKey secret(FalKey key) { return key.is_secret = true, key; }
// A key with a fixed value, which callers can't set.
constexpr FalKey fixed(std::string_view name, std::string_view json) { return {.name = name, .default_json = json}; }

// num_images defaults to 1, which the price functions rely on when they read it unchecked.
inline constexpr FalKey prompt = with_default(R"("")", text("prompt")), negative_prompt = text("negative_prompt"),
                        image_url = required(text("image_url")), end_image_url = text("end_image_url"),
                        image_urls = required(list("image_urls")), mask_url = text("mask_url"),
                        num_images = with_default("1", number("num_images", "1|2|3|4")), seed = number("seed"),
                        generate_audio = flag("generate_audio"),
                        no_safety_checker = fixed("enable_safety_checker", "false"),
                        as_png = fixed("output_format", R"("png")");

}  // namespace fal_keys
