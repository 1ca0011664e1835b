#include "lib/files/images/image_info.h"

#include <vips/vips.h>

#include "lib/files/filesys/filesys.h"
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

static Result<ImageInfo, ImageInfoError> decode(const std::function<Result<DecodedImage>()>& open,
                                                std::string_view first_bytes) {
  auto info = runtime::offload([&]() -> Result<ImageInfo> {
    auto image = TRY(open());
    TRY(decode_all(image.get()));
    return ImageInfo{.width = static_cast<uint32_t>(vips_image_get_width(image.get())),
                     .height = static_cast<uint32_t>(vips_image_get_height(image.get()))};
  });
  if (!info) return fail(ImageInfoError{Kind::ImageError, info.error().display()});
  auto mimetype = MimetypeInfo::get_for_bytes(first_bytes);
  if (!mimetype) return fail(ImageInfoError{Kind::CouldNotDetermineMimetype});
  info->mimetype_info = *mimetype;
  return *info;
}

Result<ImageInfo, ImageInfoError> ImageInfo::decode_image_from_bytes(std::string_view bytes) {
  return decode([&] { return open_image(bytes); }, bytes);
}

Result<ImageInfo, ImageInfoError> ImageInfo::decode_image_from_file(const std::filesystem::path& file) {
  auto first_bytes = filesys::file_read_start(file, bytes_to_sniff);
  if (!first_bytes) return fail(ImageInfoError{Kind::ImageError, first_bytes.error().display()});
  return decode([&] { return open_image_file(file); }, *first_bytes);
}

Result<std::string, ImagesError> webp_bytes_to_png_bytes(std::string_view bytes) {
  auto png = runtime::offload([&]() -> Result<std::string> {
    auto image = TRY(open_image(bytes));
    void* png = nullptr;
    size_t size = 0;
    if (vips_pngsave_buffer(image.get(), &png, &size, nullptr) != 0) return fail(image_error());
    std::unique_ptr<void, decltype(&g_free)> owner(png, g_free);
    return std::string(static_cast<char*>(png), size);
  });
  if (!png) return fail(ImagesError{png.error().display()});
  return *std::move(png);
}

Result<TemporaryFile, ImagesError> webp_file_to_png_file(const std::filesystem::path& file) {
  auto png = runtime::offload([&]() -> Result<TemporaryFile> {
    auto image = TRY(open_image_file(file));
    auto png = TRY(TemporaryFile::create());
    if (vips_pngsave(image.get(), png.path().c_str(), nullptr) != 0) return fail(image_error());
    return png;
  });
  if (!png) return fail(ImagesError{png.error().display()});
  return *std::move(png);
}
