#include "lib/files/images/decoded_image.h"

#include <sstream>

#include "lib/decoders/decoders.h"
#include "lib/files/filesys/filesys.h"
#include "lib/files/images/converted_image.h"

namespace {

struct Image {
  ImageSize size;
  uint64_t memory = 0;  // needed to decode it
};

// Sends a question to the decoder. Its limits depend both on the memory for the decoded picture and on the size of the
// file, because a plain picture has a tiny file, while details take longer to decode.
Result<std::string> ask(const std::vector<std::string>& question, uint64_t memory, const std::filesystem::path& file) {
  constexpr uint64_t always_allowed = 64 << 20, bytes_a_millisecond = 66'000, packed_bytes_a_millisecond = 250;
  auto packed_size = TRY(filesys::file_size(file));
  uint64_t time = 2000 + memory / bytes_a_millisecond + packed_size / packed_bytes_a_millisecond;
  uint64_t size = always_allowed + memory + packed_size;  // limits its memory, and the file that it writes
  return decoders::ask(question, {size, std::chrono::milliseconds(time), size});
}

Result<Image> look_at(const std::filesystem::path& file) {
  auto told = TRY(ask({"look", file.string()}, 0, file));
  Image image;
  std::istringstream(told) >> image.size.width >> image.size.height >> image.memory;
  return image;
}

std::unexpected<Error> too_large() { return fail("the image is too large"); }

// Sends a question for which the decoder has to decode the whole image. Fails if that needs more memory than is left in
// the budget. Afterwards the memory is free again, but the budget still shrinks, because the time for many images adds
// up. An image that must be converted costs all of its memory. Others cost at most `cost_of_a_pixel` per pixel. Each
// costs at least `least_cost`.
Result<ImageSize> decode(std::vector<std::string> question, std::filesystem::path file, DecodingBudget& budget) {
  constexpr uint64_t least_cost = 28 << 20;  // even for a tiny image, programs are started and a file may be stored
  constexpr uint64_t cost_of_a_pixel = 3, cost_of_a_converted_pixel = 12;
  if (budget.bytes_left < least_cost) return too_large();
  std::optional<TemporaryFile> png;
  if (TRY(needs_conversion(file))) {
    png = TRY(convert_to_png(file, budget.bytes_left / cost_of_a_converted_pixel));
    file = png->path();
  }
  auto image = TRY(look_at(file));
  uint64_t pixels = uint64_t{image.size.width} * image.size.height;
  uint64_t memory = png ? pixels * cost_of_a_converted_pixel : image.memory;
  if (memory > budget.bytes_left) return too_large();
  uint64_t cost = png ? memory : std::min(memory, pixels * cost_of_a_pixel);
  budget.bytes_left -= std::max(cost, least_cost);
  question.insert(question.begin() + 1, file.string());
  TRY(ask(question, image.memory, file));
  return image.size;
}

}  // namespace

Result<ImageSize> decode_image(const std::filesystem::path& file, DecodingBudget& budget) {
  return decode({"decode"}, file, budget);
}

Result<TemporaryFile> save_image_as_png(const std::filesystem::path& file, DecodingBudget& budget) {
  auto png = TRY(TemporaryFile::create());
  TRY(decode({"write_png", png.path().string()}, file, budget));
  return png;
}
