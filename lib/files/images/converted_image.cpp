/*
 * Recognizes certain image formats by their first bytes and converts them to PNG with ffmpeg.
 * `format_of` finds the row of `formats` that names the demuxer and, for some formats, a check for
 * truncation. `convert_to_png` runs that check before it starts ffmpeg with limits, and returns a
 * temporary file with the result.
 */
#include "lib/files/images/converted_image.h"

#include <boost/endian/conversion.hpp>

#include "lib/ffmpeg_utils/ffmpeg/ffmpeg_picture_to_png.h"
#include "lib/file_types/sniff.h"
#include "lib/files/filesys/filesys.h"
#include "lib/files/images/decoding_budget.h"
#include "lib/files/mapped_file.h"
#include "lib/runtime/client.h"

using namespace std::string_view_literals;

namespace {

// The suffix `sv` keeps the length. As a plain C string, the text would end at its first NUL and
// match everything.
bool is_whole_qoi(std::string_view bytes) { return bytes.ends_with("\0\0\0\0\0\0\0\1"sv); }

// Returns false if the OpenEXR file was truncated. Such a file consists of named attributes, a table with the offsets
// of the blocks of pixels, and the blocks, each of which contains its size.
bool is_whole_exr(std::string_view bytes) {
  constexpr uint64_t tiled = 0x200, multipart = 0x1000;
  auto number_at = [&](uint64_t at) -> uint64_t {
    if (at > bytes.size() - 4) return bytes.size();  // out of range, so that the check at the end fails
    return boost::endian::load_little_u32(reinterpret_cast<const unsigned char*>(&bytes[at]));
  };
  auto after_text = [&](uint64_t at) { return std::min(bytes.find('\0', at), bytes.size()) + 1; };
  uint64_t flags = number_at(4), at = 8, first_block = bytes.size(), last_block = 0;
  if (flags & multipart) return true;  // has a different layout, which is left to ffmpeg
  while (at < bytes.size() && bytes[at] != 0) {
    // Skips the name and the type, then the size and the value. An attribute "a" of type "int"
    // with 4 bytes at position 8 leads to 10, 14 and finally 22.
    at = after_text(after_text(at));
    at += 4 + number_at(at);
  }
  // The table ends where the first block begins. With two blocks and a table at 100, the first
  // offset is 116, which ends the loop after two rounds. The blocks may be in any order, hence the
  // minimum and maximum.
  for (++at; at < first_block; at += 8) {
    first_block = std::min(first_block, number_at(at));
    last_block = std::max(last_block, number_at(at));
  }
  // The coordinates of a block precede its size: four numbers for a tile, one for scan lines.
  uint64_t size_at = last_block + (flags & tiled ? 16 : 4);
  return last_block != 0 && size_at + 4 + number_at(size_at) <= bytes.size();
}

struct Format {
  std::string_view mime_type, demuxer;
  bool (*is_whole)(std::string_view bytes) = nullptr;  // set if ffmpeg would fill in what was cut off
};
constexpr Format formats[] = {
    {"image/bmp", "bmp_pipe"},
    {"image/vnd.microsoft.icon", "ico"},
    {"image/vnd.ms-dds", "dds_pipe"},
    {"image/x-exr", "exr_pipe", is_whole_exr},
    {"image/qoi", "qoi_pipe", is_whole_qoi},
    {"image/x-portable-bitmap", "pbm_pipe"},
    {"image/x-portable-graymap", "pgm_pipe"},
    {"image/x-portable-pixmap", "ppm_pipe"},
    {"image/x-portable-arbitrarymap", "pam_pipe"},
};

const Format* format_of(std::string_view bytes) {
  auto type = MimetypeInfo::get_for_bytes(bytes);
  if (!type) return nullptr;
  auto format = std::ranges::find(formats, type->mime_type, &Format::mime_type);
  return format == std::end(formats) ? nullptr : format;
}

}  // namespace

// An unknown type gives false, not an error.
Result<bool> needs_conversion(const std::filesystem::path& file) {
  return format_of(TRY(filesys::file_read_start(file, bytes_to_sniff))) != nullptr;
}

// Call this only if `format.is_whole` is set.
static Result<bool> is_whole(const Format& format, const std::filesystem::path& file) {
  return runtime::offload_unless_disconnected(
      runtime::Effort::Long, [&]() -> Result<bool> { return format.is_whole(TRY(MappedFile::open(file)).bytes()); });
}

Result<TemporaryFile> convert_to_png(const std::filesystem::path& file, uint64_t most_pixels) {
  constexpr uint64_t packed_bytes_a_millisecond = 1000;
  const Format* format = format_of(TRY(filesys::file_read_start(file, bytes_to_sniff)));
  if (!format) return fail("images of this format can't be converted to PNG");
  if (format->is_whole && !TRY(is_whole(*format, file))) return fail("the image file is truncated");
  auto png = TRY(TemporaryFile::create());
  ffmpeg_utils::Input picture(file, format->demuxer, {"-f", std::string(format->demuxer), "-threads", "1"});
  picture.most_pixels = most_pixels;
  // A file of 5 MB gets 10 + 5 seconds.
  auto time = std::chrono::milliseconds(10'000 + TRY(filesys::file_size(file)) / packed_bytes_a_millisecond);
  constexpr uint64_t most = DecodingBudget().bytes_left;
  TRY(ffmpeg_utils::ffmpeg_picture_to_png(picture, png.path(), {most, time, most}));
  return png;
}
