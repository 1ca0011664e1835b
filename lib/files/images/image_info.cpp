#include "lib/files/images/image_info.h"

#include <vips/vips.h>

#include "lib/files/images/decoded_image.h"
#include "lib/files/mapped_file.h"

using Kind = ImageInfoError::Kind;

std::string ImageInfoError::display() const {
  if (kind == Kind::ImageError) return "ImageInfoError::ImageError: " + message;
  return "ImageInfoError::CouldNotDetermineMimetype";
}

Result<ImageInfo, ImageInfoError> ImageInfo::decode_image_from_bytes(std::string_view bytes, DecodingBudget& budget) {
  ImageInfo info;
  auto decoded = with_decoded_image(bytes, budget, [&](VipsImage* image) -> Result<void> {
    double average;  // needs every pixel and keeps none
    if (vips_avg(image, &average, nullptr) != 0) return fail(image_error());
    info.width = vips_image_get_width(image);
    info.height = vips_image_get_height(image);
    return {};
  });
  if (!decoded) return fail(ImageInfoError{Kind::ImageError, decoded.error().display()});
  auto mimetype = MimetypeInfo::get_for_bytes(bytes);
  if (!mimetype) return fail(ImageInfoError{Kind::CouldNotDetermineMimetype});
  info.mimetype_info = *mimetype;
  return info;
}

Result<ImageInfo, ImageInfoError> ImageInfo::decode_image_from_bytes(std::string_view bytes) {
  DecodingBudget budget;
  return decode_image_from_bytes(bytes, budget);
}

Result<ImageInfo, ImageInfoError> ImageInfo::decode_image_from_file(const std::filesystem::path& file) {
  auto mapped = MappedFile::open(file);
  if (!mapped) return fail(ImageInfoError{Kind::ImageError, mapped.error().display()});
  return decode_image_from_bytes(mapped->bytes());
}

Result<std::string, ImagesError> webp_bytes_to_png_bytes(std::string_view bytes) {
  DecodingBudget budget;
  std::string png;
  auto saved = with_decoded_image(bytes, budget, [&](VipsImage* image) -> Result<void> {
    void* buffer = nullptr;
    size_t size = 0;
    if (vips_pngsave_buffer(image, &buffer, &size, nullptr) != 0) return fail(image_error());
    std::unique_ptr<void, decltype(&g_free)> owner(buffer, g_free);
    png.assign(static_cast<char*>(buffer), size);
    return {};
  });
  if (!saved) return fail(ImagesError{saved.error().display()});
  return png;
}

static Result<TemporaryFile> save_as_png(const std::filesystem::path& file) {
  DecodingBudget budget;
  auto mapped = TRY(MappedFile::open(file));
  auto png = TRY(TemporaryFile::create());
  auto save = [&](VipsImage* image) -> Result<void> {
    if (vips_pngsave(image, png.path().c_str(), nullptr) != 0) return fail(image_error());
    return {};
  };
  TRY(with_decoded_image(mapped.bytes(), budget, save));
  return png;
}

Result<TemporaryFile, ImagesError> webp_file_to_png_file(const std::filesystem::path& file) {
  auto png = save_as_png(file);
  if (!png) return fail(ImagesError{png.error().display()});
  return *std::move(png);
}
