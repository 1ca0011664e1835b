#pragma once
// Decodes untrusted images. A small file can announce a huge picture, or contain one without announcing it.
#include "lib/files/images/decoding_budget.h"
#include "lib/files/temporary_file.h"
#include "lib/result/result.h"

struct ImageSize {
  uint32_t width = 0, height = 0;
};
// Accepts PNG, JPEG, GIF, WebP, TIFF, AVIF, BMP, ICO, DDS, OpenEXR, QOI and PNM. Fails if the image is damaged.
Result<ImageSize> decode_image(const std::filesystem::path& file, DecodingBudget& budget);
Result<TemporaryFile> save_image_as_png(const std::filesystem::path& file, DecodingBudget& budget);
