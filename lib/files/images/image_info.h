#pragma once
#include "lib/file_types/sniff.h"
#include "lib/files/images/decoding_budget.h"
#include "lib/files/temporary_file.h"
#include "lib/result/result.h"

struct ImageInfoError {
  enum class Kind : uint8_t { ImageError, CouldNotDetermineMimetype } kind;
  std::string message = {};  // from the decoder
  std::string display() const;
};

struct ImageInfo {
  MimetypeInfo mimetype_info;
  uint32_t width = 0, height = 0;

  // These decode the whole image, and fail if it is truncated or damaged.
  static Result<ImageInfo, ImageInfoError> decode_image_from_bytes(std::string_view bytes);
  static Result<ImageInfo, ImageInfoError> decode_image_from_file(const std::filesystem::path& file);
  static Result<ImageInfo, ImageInfoError> decode_image_from_file(const std::filesystem::path& file,
                                                                  DecodingBudget& budget);
};

struct ImagesError {
  std::string message;
  std::string display() const { return "Image Error: " + message; }
};
// These accept any image, not only WebP.
Result<std::string, ImagesError> webp_bytes_to_png_bytes(std::string_view bytes);
Result<TemporaryFile, ImagesError> webp_file_to_png_file(const std::filesystem::path& file);
