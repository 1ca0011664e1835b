#include "lib/files/images/decoded_image.h"

#include <vips/vips.h>

static constexpr uint64_t largest_decoded = 512 << 20;

void ReleaseImage::operator()(VipsImage* image) const { g_object_unref(image); }

static bool is_vips_ready() {
  static const bool is_ready = [] {
    if (VIPS_INIT("lumora") != 0) return false;
    vips_block_untrusted_set(TRUE);
    vips_cache_set_max(0);
    vips_concurrency_set(1);  // with more threads to an image, the failure of one now and then goes unnoticed
    return true;
  }();
  return is_ready;
}

Error image_error() {
  std::unique_ptr<char, decltype(&g_free)> text(vips_error_buffer_copy(), g_free);
  std::string message = text.get();
  while (message.ends_with('\n')) message.pop_back();
  return Error(message.empty() ? "the image can't be decoded" : message);
}

static Result<DecodedImage> open(VipsSource* new_source) {
  std::unique_ptr<VipsSource, decltype(&g_object_unref)> source(new_source, g_object_unref);
  if (!source) return fail(image_error());
  DecodedImage image(vips_image_new_from_source(source.get(), "", "access", VIPS_ACCESS_SEQUENTIAL, "fail_on",
                                                VIPS_FAIL_ON_ERROR, nullptr));
  if (!image) return fail(image_error());
  // Only the header has been read so far: a small file may announce a huge picture.
  if (VIPS_IMAGE_SIZEOF_IMAGE(image.get()) > largest_decoded) return fail("the image is too large");
  return image;
}

Result<DecodedImage> open_image(std::string_view bytes) {
  if (!is_vips_ready()) return fail(image_error());
  return open(vips_source_new_from_memory(bytes.data(), bytes.size()));
}

Result<DecodedImage> open_image_file(const std::filesystem::path& file) {
  if (!is_vips_ready()) return fail(image_error());
  return open(vips_source_new_from_file(file.c_str()));
}
