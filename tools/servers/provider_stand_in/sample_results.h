#pragma once
// Small files that stand for what a model makes.
#include <filesystem>

#include "lib/result/result.h"

// Colours that run into each other, different every time. The film lasts two seconds.
Result<void> write_picture(const std::filesystem::path& file);
Result<void> write_film(const std::filesystem::path& file);
// A tone of two seconds.
Result<void> write_sound(const std::filesystem::path& file);
// One triangle, as binary glTF.
Result<void> write_mesh(const std::filesystem::path& file);
// One grey Gaussian, as PLY.
Result<void> write_splat(const std::filesystem::path& file);
