#pragma once
// An image that libvips opens. Its pixels are decoded as they are asked for; nothing is held whole.
#include <filesystem>
#include <memory>
#include <string_view>

#include "lib/result/result.h"

struct _VipsImage;

struct ReleaseImage {
  void operator()(_VipsImage* image) const;
};
using DecodedImage = std::unique_ptr<_VipsImage, ReleaseImage>;

// Takes the formats that libvips trusts itself with: PNG, JPEG, GIF, WebP, TIFF, AVIF. The bytes must outlive the
// image.
Result<DecodedImage> open_image(std::string_view bytes);
Result<DecodedImage> open_image_file(const std::filesystem::path& file);
// What libvips said last.
Error image_error();
