#include "lib/files/images/decoded_image.h"

#include <vips/vips.h>

static constexpr uint64_t largest_decoded = 512 << 20;

void ReleaseImage::operator()(VipsImage* image) const { g_object_unref(image); }

static bool prepare_vips() {
  if (VIPS_INIT("lumora") != 0) return false;
  vips_block_untrusted_set(TRUE);
  vips_cache_set_max(0);
  vips_concurrency_set(1);  // with more threads to an image, the failure of one now and then goes unnoticed
  return true;
}

Error image_error() {
  std::unique_ptr<char, decltype(&g_free)> text(vips_error_buffer_copy(), g_free);
  std::string message = text.get();
  while (message.ends_with('\n')) message.pop_back();
  return Error(message.empty() ? "the image can't be decoded" : message);
}

Result<DecodedImage> open_image(std::string_view bytes) {
  static const bool is_ready = prepare_vips();
  if (!is_ready) return fail(image_error());
  DecodedImage image(vips_image_new_from_buffer(bytes.data(), bytes.size(), "", "access", VIPS_ACCESS_SEQUENTIAL,
                                                "fail_on", VIPS_FAIL_ON_ERROR, nullptr));
  if (!image) return fail(image_error());
  // Only the header has been read so far: a small file may announce a huge picture.
  if (VIPS_IMAGE_SIZEOF_IMAGE(image.get()) > largest_decoded) return fail("the image is too large");
  return image;
}
