#pragma once
#include <filesystem>
#include <memory>
#include <vector>

#include "lib/result/result.h"

// All sounds have the same format: 16-bit samples, alternately left and right.
inline constexpr unsigned sample_rate = 48'000, channels = 2;
using Sound = std::shared_ptr<const std::vector<int16_t>>;

// Decodes a file of any common format, which is detected from its content. Cuts it off after five minutes, because it
// is kept in memory.
Result<Sound> decode_sound(const std::filesystem::path& file);
