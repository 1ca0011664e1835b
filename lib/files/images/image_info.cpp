#include "lib/files/images/image_info.h"

#include <vips/vips.h>

#include "lib/files/images/decoded_image.h"
#include "lib/runtime/runtime.h"

using Kind = ImageInfoError::Kind;

std::string ImageInfoError::display() const {
  if (kind == Kind::ImageError) return "ImageInfoError::ImageError: " + message;
  return "ImageInfoError::CouldNotDetermineMimetype";
}

static Result<void> decode_all(VipsImage* image) {
  double average;  // needs every pixel and keeps none
  if (vips_avg(image, &average, nullptr) != 0) return fail(image_error());
  return {};
}

Result<ImageInfo, ImageInfoError> ImageInfo::decode_image_from_bytes(std::string_view bytes) {
  auto decode = [&]() -> Result<ImageInfo> {
    auto image = TRY(open_image(bytes));
    TRY(decode_all(image.get()));
    return ImageInfo{.width = static_cast<uint32_t>(vips_image_get_width(image.get())),
                     .height = static_cast<uint32_t>(vips_image_get_height(image.get()))};
  };
  auto info = runtime::offload(decode);
  if (!info) return fail(ImageInfoError{Kind::ImageError, info.error().display()});
  auto mimetype = MimetypeInfo::get_for_bytes(bytes);
  if (!mimetype) return fail(ImageInfoError{Kind::CouldNotDetermineMimetype});
  info->mimetype_info = *mimetype;
  return *info;
}

Result<std::string, ImagesError> webp_bytes_to_png_bytes(std::string_view bytes) {
  auto convert = [&]() -> Result<std::string> {
    auto image = TRY(open_image(bytes));
    void* png = nullptr;
    size_t size = 0;
    if (vips_pngsave_buffer(image.get(), &png, &size, nullptr) != 0) return fail(image_error());
    std::unique_ptr<void, decltype(&g_free)> owner(png, g_free);
    return std::string(static_cast<char*>(png), size);
  };
  auto png = runtime::offload(convert);
  if (!png) return fail(ImagesError{png.error().display()});
  return *std::move(png);
}
