#include "lib/files/images/decoded_image.h"

#include <vips/vips.h>

#include "lib/files/images/converted_image.h"
#include "lib/runtime/places.h"

using Image = std::unique_ptr<VipsImage, decltype(&g_object_unref)>;
using Use = std::function<Result<void>(VipsImage*)>;

static constexpr uint64_t copies_of_a_whole_image = 3;
static constexpr uint64_t large_image = 32 << 20;
static constexpr uint64_t cost_of_a_conversion = 4 << 20;  // however small the image, a program is started

// Few at once, so that they leave memory, and threads for passwords and uploads.
static runtime::Places costly_images(2);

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

// Reads only the header.
static Result<Image> open(const std::function<VipsSource*()>& new_source) {
  return runtime::offload([&]() -> Result<Image> {
    if (!is_vips_ready()) return fail(image_error());
    std::unique_ptr<VipsSource, decltype(&g_object_unref)> source(new_source(), g_object_unref);
    if (!source) return fail(image_error());
    Image image(vips_image_new_from_source(source.get(), "", "access", VIPS_ACCESS_SEQUENTIAL, "fail_on",
                                           VIPS_FAIL_ON_ERROR, nullptr),
                g_object_unref);
    if (!image) return fail(image_error());
    return image;
  });
}

// These loaders go line by line. The others hold the whole picture, more than twice.
static bool is_streamed(VipsImage* image) {
  const char* loader = "";
  if (vips_image_get_string(image, VIPS_META_LOADER, &loader) != 0) return false;
  if (vips_image_get_typeof(image, "interlaced") != 0) return false;
  return std::ranges::any_of(std::array{"pngload", "jpegload", "tiffload"},
                             [&](const char* name) { return std::string_view(loader).starts_with(name); });
}

static Result<void> spend(DecodingBudget& budget, uint64_t cost) {
  if (cost > budget.bytes_left) return fail("the image is too large");
  budget.bytes_left -= cost;
  return {};
}

static Result<void> decode(Image image, const Use& use) {
  return runtime::offload([&] { return use(Image(std::move(image)).get()); });
}

static Result<void> convert_and_decode(std::string_view bytes, DecodingBudget& budget, const Use& use) {
  constexpr uint64_t cost_of_a_pixel = 4 * copies_of_a_whole_image;
  TRY(spend(budget, cost_of_a_conversion));
  auto turn = costly_images.take();
  auto png = TRY(convert_to_png(bytes, budget.bytes_left / cost_of_a_pixel));
  auto image = TRY(open([&] { return vips_source_new_from_file(png.path().c_str()); }));
  TRY(spend(budget, VIPS_IMAGE_N_PELS(image.get()) * cost_of_a_pixel));
  return decode(std::move(image), use);
}

Result<void> with_decoded_image(std::string_view bytes, DecodingBudget& budget, const Use& use) {
  if (needs_conversion(bytes)) return convert_and_decode(bytes, budget, use);
  auto image = TRY(open([&] { return vips_source_new_from_memory(bytes.data(), bytes.size()); }));
  uint64_t size = std::min<uint64_t>(VIPS_IMAGE_SIZEOF_IMAGE(image.get()), UINT32_MAX);
  uint64_t cost = is_streamed(image.get()) ? size : size * copies_of_a_whole_image;
  TRY(spend(budget, cost));
  if (cost < large_image) return decode(std::move(image), use);
  auto turn = costly_images.take();
  return decode(std::move(image), use);
}
