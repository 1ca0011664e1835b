#include "lib/files/images/decoded_image.h"

#include <sstream>

#include "lib/decoders/decoders.h"
#include "lib/files/filesys/filesys.h"
#include "lib/files/images/converted_image.h"

namespace {

struct Image {
  ImageSize size;
  uint64_t memory = 0;  // that decoding it takes
};

// A flat picture packs into next to nothing, so both count: what is to be decoded, and the detail in it.
Result<std::string> ask(const std::vector<std::string>& question, uint64_t memory, const std::filesystem::path& file) {
  constexpr uint64_t always_allowed = 64 << 20, bytes_a_millisecond = 66'000, packed_bytes_a_millisecond = 250;
  auto packed_size = TRY(filesys::file_size(file));
  uint64_t time = 2000 + memory / bytes_a_millisecond + packed_size / packed_bytes_a_millisecond;
  return decoders::ask(question, {always_allowed + memory + packed_size, std::chrono::milliseconds(time)});
}

Result<Image> look_at(const std::filesystem::path& file) {
  auto told = TRY(ask({"look", file.string()}, 0, file));
  Image image;
  std::istringstream(told) >> image.size.width >> image.size.height >> image.memory;
  return image;
}

Result<void> spend(DecodingBudget& budget, uint64_t cost) {
  if (cost > budget.bytes_left) return fail("the image is too large");
  budget.bytes_left -= cost;
  return {};
}

// Asks the decoder for something that takes all of the image.
Result<ImageSize> decode(std::vector<std::string> question, std::filesystem::path file, DecodingBudget& budget) {
  constexpr uint64_t cost_of_a_conversion = 4 << 20;  // however small the image, a program is started
  constexpr uint64_t cost_of_a_converted_pixel = 12;
  std::optional<TemporaryFile> png;
  if (TRY(needs_conversion(file))) {
    TRY(spend(budget, cost_of_a_conversion));
    png = TRY(convert_to_png(file, budget.bytes_left / cost_of_a_converted_pixel));
    file = png->path();
  }
  auto image = TRY(look_at(file));
  TRY(spend(budget, png ? uint64_t{image.size.width} * image.size.height * cost_of_a_converted_pixel : image.memory));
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
