/*
 * Determines the type and dimensions of images and converts images to PNG, on top of the decoder
 * functions. Variants for bytes store them in a temporary file and continue with the variant for
 * files. Errors are translated into the types of this interface.
 */
#include "lib/files/images/image_info.h"

#include "lib/files/filesys/filesys.h"
#include "lib/files/images/decoded_image.h"

using Kind = ImageInfoError::Kind;

std::string ImageInfoError::display() const {
  if (kind == Kind::ImageError) return "ImageInfoError::ImageError: " + message;
  return "ImageInfoError::CouldNotDetermineMimetype";
}

static std::unexpected<ImageInfoError> image_error(const Error& error) {
  return fail(ImageInfoError{Kind::ImageError, error.display()});
}

Result<ImageInfo, ImageInfoError> ImageInfo::decode_image_from_file(const std::filesystem::path& file,
                                                                    DecodingBudget& budget) {
  // Decoding comes first, so a damaged image is an `ImageError` even if its type is recognizable.
  // The type is read from the original file, so a BMP stays a BMP although it was converted for
  // decoding.
  auto size = decode_image(file, budget);
  if (!size) return image_error(size.error());
  auto start = filesys::file_read_start(file, bytes_to_sniff);
  if (!start) return image_error(start.error());
  auto mimetype = MimetypeInfo::get_for_bytes(*start);
  if (!mimetype) return fail(ImageInfoError{Kind::CouldNotDetermineMimetype});
  return ImageInfo{*mimetype, size->width, size->height};
}

Result<ImageInfo, ImageInfoError> ImageInfo::decode_image_from_file(const std::filesystem::path& file) {
  // A full budget for this one image. Images that arrive together should share one through the
  // other overload.
  DecodingBudget budget;
  return decode_image_from_file(file, budget);
}

Result<ImageInfo, ImageInfoError> ImageInfo::decode_image_from_bytes(std::string_view bytes) {
  auto file = TemporaryFile::create(bytes);
  if (!file) return image_error(file.error());
  return decode_image_from_file(file->path());
}

Result<TemporaryFile, ImagesError> webp_file_to_png_file(const std::filesystem::path& file) {
  DecodingBudget budget;
  auto png = save_image_as_png(file, budget);
  if (!png) return fail(ImagesError{png.error().display()});
  // Hands the temporary file over to the caller.
  return *std::move(png);
}

Result<std::string, ImagesError> webp_bytes_to_png_bytes(std::string_view bytes) {
  auto file = TemporaryFile::create(bytes);
  if (!file) return fail(ImagesError{file.error().display()});
  auto png = TRY(webp_file_to_png_file(file->path()));
  auto png_bytes = filesys::file_read_bytes(png.path());
  if (!png_bytes) return fail(ImagesError{png_bytes.error().display()});
  return *std::move(png_bytes);
}
