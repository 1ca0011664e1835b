#pragma once
// Creates small sample files in place of a model's results.
#include <filesystem>

#include "lib/result/result.h"

// Creates a random colour gradient. The video lasts two seconds.
Result<void> write_picture(const std::filesystem::path& file);
Result<void> write_film(const std::filesystem::path& file);
// Creates a tone of two seconds.
Result<void> write_sound(const std::filesystem::path& file);
// Creates one triangle, as binary glTF.
Result<void> write_mesh(const std::filesystem::path& file);
// Creates one grey Gaussian, as PLY.
Result<void> write_splat(const std::filesystem::path& file);
