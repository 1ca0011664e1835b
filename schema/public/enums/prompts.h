#pragma once
// Prompts, the media that go with them, and characters.
#include "lib/reflect/words.h"

// The words of each enumeration are in the same order, and on the same lines, as its values.
// clang-format off
enum class PromptType : uint8_t { ZentileApp, StableDiffusion, ComfyUi };
constexpr auto words_of(PromptType) { return words("zentile_app", "stable_diffusion", "comfy_ui"); }

// The role of a media file in a prompt.
enum class PromptContextSemanticType : uint8_t {
  VideoStartFrame, VideoEndFrame, VideoReference, ImageSource, ImageMask, ImageReference, ImageReferenceCharacter,
  ImageReferenceStyle, ImageReferenceBackground, AudioReference,
};
constexpr auto words_of(PromptContextSemanticType) {
  return words(
      "vid_start_frame", "vid_end_frame", "vidref", "imgsrc", "imgmask", "imgref", "imgref_character",
      "imgref_style", "imgref_bg", "audioref");
}
constexpr auto json_words_of(PromptContextSemanticType type) {
  auto words = words_of(type);
  words[static_cast<size_t>(PromptContextSemanticType::VideoReference)] = "vid_ref";  // "vidref" in the database
  return words;
}

enum class CharacterType : uint8_t { VezeroSeedance };
constexpr auto words_of(CharacterType) { return words("vezero_seedance"); }
