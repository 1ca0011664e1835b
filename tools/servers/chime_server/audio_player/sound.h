#pragma once
#include <filesystem>
#include <memory>
#include <vector>

#include "lib/result/result.h"

// All sound here has one format: 16-bit samples, left and right in turn.
inline constexpr unsigned sample_rate = 48'000, channels = 2;
using Sound = std::shared_ptr<const std::vector<int16_t>>;

// Any of the usual formats, known by its content. It is held in memory, so it ends after five minutes.
Result<Sound> decode_sound(const std::filesystem::path& file);
