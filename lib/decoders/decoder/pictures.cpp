#include <vips/vips.h>

#include "lib/decoders/decoder/operations.h"

using Image = std::unique_ptr<VipsImage, decltype(&g_object_unref)>;

static Error image_error() {
  std::unique_ptr<char, decltype(&g_free)> text(vips_error_buffer_copy(), g_free);
  std::string message = text.get();
  while (message.ends_with('\n')) message.pop_back();
  return Error(message.empty() ? "the image can't be decoded" : message);
}

Result<void> prepare_for_pictures() {
  if (VIPS_INIT("decoder") != 0) return fail(image_error());
  vips_block_untrusted_set(TRUE);
  vips_cache_set_max(0);
  vips_concurrency_set(1);  // with several threads per image, the failure of one sometimes goes unnoticed
  return {};
}

// Opens a picture, and reads only its header. The pixels are decoded when they are needed, once and from top to bottom.
// If a loader has to keep the whole picture, it keeps it in memory. Otherwise, a large one would go to a temporary
// file, which would remain if this program is killed.
static Result<Image> open(const std::string& file) {
  std::unique_ptr<VipsSource, decltype(&g_object_unref)> source(vips_source_new_from_file(file.c_str()),
                                                                g_object_unref);
  if (!source) return fail(image_error());
  Image image(vips_image_new_from_source(source.get(), "", "access", VIPS_ACCESS_SEQUENTIAL, "fail_on",
                                         VIPS_FAIL_ON_ERROR, "memory", TRUE, nullptr),
              g_object_unref);
  if (!image) return fail(image_error());
  return image;
}

// Returns whether the picture is decoded line by line. Other loaders keep the whole picture in memory, more than twice.
static bool is_streamed(VipsImage* image) {
  const char* loader = "";
  if (vips_image_get_string(image, VIPS_META_LOADER, &loader) != 0) return false;
  if (vips_image_get_typeof(image, "interlaced") != 0) return false;
  return std::ranges::any_of(std::array{"pngload", "jpegload", "tiffload"},
                             [&](const char* name) { return std::string_view(loader).starts_with(name); });
}

Result<std::string> read_picture_header(const std::string& file) {
  constexpr uint64_t copies_of_a_whole_image = 3;
  auto image = TRY(open(file));
  uint64_t size = std::min<uint64_t>(VIPS_IMAGE_SIZEOF_IMAGE(image.get()), UINT32_MAX);
  if (!is_streamed(image.get())) size *= copies_of_a_whole_image;
  return fmt::format("{} {} {}", vips_image_get_width(image.get()), vips_image_get_height(image.get()), size);
}

Result<std::string> decode_picture(const std::string& file) {
  auto image = TRY(open(file));
  double average;  // calculating it decodes every pixel, but keeps none
  if (vips_avg(image.get(), &average, nullptr) != 0) return fail(image_error());
  return "";
}

Result<std::string> write_png(const std::string& file, const std::string& png) {
  auto image = TRY(open(file));
  if (vips_pngsave(image.get(), png.c_str(), nullptr) != 0) return fail(image_error());
  return "";
}
