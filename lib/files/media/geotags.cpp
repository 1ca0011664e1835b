#include "lib/files/media/geotags.h"

#include <re2/re2.h>
#include <zlib.h>

#include <bit>
#include <boost/interprocess/file_mapping.hpp>
#include <boost/interprocess/mapped_region.hpp>

#include "lib/file_types/sniff.h"
#include "lib/files/filesys/filesys.h"
#include "lib/runtime/runtime.h"
#include "lib/text/hex.h"
#include "lib/text/text.h"

using namespace std::string_view_literals;
using std::endian;

namespace {

using Bytes = std::span<char>;

std::string_view text_of(Bytes bytes) { return {bytes.data(), bytes.size()}; }

// Returns as many of these bytes as exist, because positions and sizes in a file can't be trusted.
Bytes part(Bytes bytes, uint64_t at, uint64_t size = UINT64_MAX) {
  at = std::min<uint64_t>(at, bytes.size());
  return bytes.subspan(at, std::min<uint64_t>(size, bytes.size() - at));
}

uint64_t read_number(Bytes bytes, endian order = endian::big) {
  uint64_t value = 0;
  for (size_t i = 0; i < bytes.size(); ++i)
    value = value << 8 | static_cast<uint8_t>(bytes[order == endian::big ? i : bytes.size() - 1 - i]);
  return value;
}

void write_number(Bytes bytes, uint64_t value, endian order = endian::big) {
  for (size_t i = 0; i < bytes.size(); ++i, value >>= 8)
    bytes[order == endian::big ? bytes.size() - 1 - i : i] = static_cast<char>(value);
}

void clear(Bytes bytes, char with = '\0') { std::ranges::fill(bytes, with); }

// ---- The metadata of photos ----

// Exif consists of directories. Each entry has a tag, a type, a count, and the value or, if that is long, its position.
// The entry for the place leads to a directory of its own.
void clean_exif(Bytes exif) {
  constexpr size_t entry_size = 12, most_gps_entries = 32;  // there are no more GPS tags
  constexpr uint64_t gps_directory = 0x8825, latitude = 2;
  constexpr uint8_t type_sizes[] = {0, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8};
  auto order = exif[0] == 'I' ? endian::little : endian::big;
  auto number = [&](Bytes bytes, uint64_t at, size_t size) { return read_number(part(bytes, at, size), order); };

  auto directory = part(exif, number(exif, 4, 4));
  auto count = number(directory, 0, 2);
  auto entry = part(directory, 2, count * entry_size + 4);  // to the end, where the next directory's position is
  while (entry.size() > entry_size && number(entry, 0, 2) != gps_directory) entry = part(entry, entry_size);
  auto gps_at = number(entry, 8, 4);
  if (entry.size() <= entry_size || gps_at == 0) return;
  auto gps = part(exif, gps_at, 2 + std::min(number(exif, gps_at, 2), most_gps_entries) * entry_size);
  bool has_place = false;  // rather than only a time or a direction
  for (size_t at = 2; at < gps.size(); at += entry_size) has_place |= number(gps, at, 2) == latitude;
  if (!has_place) return;

  for (size_t at = 2; at < gps.size(); at += entry_size) {
    auto type = number(gps, at + 2, 2);
    auto size = type < std::size(type_sizes) ? type_sizes[type] * number(gps, at + 4, 4) : 0;
    if (size > 4) clear(part(exif, number(gps, at + 8, 4), size));
  }
  clear(gps);
  std::ranges::copy(part(entry, entry_size), entry.begin());
  clear(entry.last(entry_size));
  write_number(part(directory, 0, 2), count - 1, order);
}

void clean_xmp(Bytes xmp) {
  static const RE2 property(
      R"re([\w-]+:(?i:GPS)\w+\s*=\s*("[^"]*"|'[^']*')|<[\w-]+:(?i:GPS)[^<>]*>[^<]*</[\w-]+:(?i:GPS)\w+\s*>)re",
      RE2::Latin1);
  re2::StringPiece text(xmp.data(), xmp.size()), found;
  for (size_t at = 0; property.Match(text, at, text.size(), RE2::UNANCHORED, &found, 1); at += found.size()) {
    at = found.data() - text.data();
    clear(part(xmp, at, found.size()), ' ');
  }
}

void clean_metadata(Bytes metadata) {
  if (text_of(metadata).starts_with("Exif\0\0"sv)) metadata = part(metadata, 6);
  bool is_exif = text_of(metadata).starts_with("II*\0"sv) || text_of(metadata).starts_with("MM\0*"sv);
  is_exif ? clean_exif(metadata) : clean_xmp(metadata);
}

// ---- Films ----

// Clears a box of a film, so that players skip it.
void clear_box(Bytes box) {
  if (box.size() < 8) return;
  std::ranges::copy("free"sv, part(box, 4, 4).begin());
  clear(part(box, 8));
}

// A film consists of boxes. Each has a size, a type and a content, which may be more boxes. The place is in a box of
// its own. iPhones store it in a numbered box, whose name is in a list of keys. They also name voice recordings after
// the street.
void clean_film(Bytes film) {
  // The boxes to look into, and where the first box in them begins.
  constexpr std::pair<std::string_view, size_t> containers[] = {{"moov", 8}, {"trak", 8},  {"udta", 8},
                                                                {"ilst", 8}, {"meta", 12}, {"keys", 16}};
  std::vector<bool> is_place;  // by the key's number
  Bytes title;
  bool is_voice_recording = false;
  for (uint64_t step; film.size() > 8; film = part(film, step)) {
    auto name = text_of(part(film, 4, 4));
    auto number = read_number(part(film, 4, 4));
    step = read_number(part(film, 0, 4));
    bool is_long = step == 1;
    if (is_long) step = read_number(part(film, 8, 8));
    if (name == "keys") is_place.assign(1, false);
    if (auto* container = std::ranges::find(containers, name, [](auto& pair) { return pair.first; });
        container != std::end(containers)) {
      bool has_no_version = name == "meta" && text_of(part(film, 12, 4)) == "hdlr";  // in QuickTime
      step = container->second + (is_long ? 8 : 0) - (has_no_version ? 4 : 0);
      continue;
    }
    if (step == 0 && name == "mdat") break;  // extends to the end
    step = std::max<uint64_t>(step, 4);      // a list may end with four zeros
    auto box = part(film, 0, step), content = part(box, 8);
    if (name == "mdta") {
      auto key = to_ascii_lower(text_of(part(content, 0, 100)));  // ffmpeg writes some keys in capitals
      is_place.push_back(key.starts_with("location") || key.contains(".location."));
    }
    if (name == "uuid" || name == "XMP_") clean_xmp(content);
    if (name == "\xa9nam") title = box;
    if (name == "\xa9too") is_voice_recording |= text_of(part(content, 0, 100)).contains("com.apple.VoiceMemos");
    if (name == "\xa9xyz" || name == "loci" || (number < is_place.size() && is_place[number])) clear_box(box);
  }
  if (is_voice_recording) clear_box(title);
}

// ---- Photos ----

// Returns where the header of a JPEG ends, which may contain files of its own. Skips bytes that don't belong to it.
size_t find_pixels(Bytes jpeg) {
  constexpr uint64_t filler = 0xffff, start_of_pixels = 0xffda;
  size_t at = 2;
  for (uint64_t marker; at < jpeg.size() && (marker = read_number(part(jpeg, at, 2))) != start_of_pixels;)
    at += marker <= 0xff00 || marker == filler ? 1 : 2 + read_number(part(jpeg, at + 2, 2));
  return at;
}

void clean_jpeg(Bytes jpeg) {
  // Further images may follow the first one. The marker doesn't occur in their pixels.
  for (size_t at = 0; (at = text_of(jpeg).find("\xff\xe1", at)) != std::string_view::npos;) {
    at += 4;
    auto segment = part(jpeg, at, std::max<uint64_t>(read_number(part(jpeg, at - 2, 2)), 2) - 2);
    if (!text_of(segment).starts_with("Exif\0"sv) && !text_of(segment).starts_with("http://ns.adobe.com/")) continue;
    clean_metadata(segment);
    at += segment.size();
  }
  // Phones append a short film with sound to "motion photos". Its first box is small.
  constexpr std::string_view first_box = "ftyp";
  for (size_t at = find_pixels(jpeg) + 4; (at = text_of(jpeg).find(first_box, at)) != std::string_view::npos; ++at)
    if (read_number(part(jpeg, at - 4, 3)) == 0) return clear(part(jpeg, at - 4));
}

void clean_webp(Bytes webp) {
  for (auto chunk = part(webp, 12); chunk.size() > 8;) {
    auto type = text_of(part(chunk, 0, 4));
    auto size = read_number(part(chunk, 4, 4), endian::little);
    if (type == "EXIF" || type.starts_with("XMP")) clean_metadata(part(chunk, 8, size));
    chunk = part(chunk, 8 + size + size % 2);
  }
}

// Older programs write metadata into a PNG as hexadecimal digits, below their type and size.
void clean_png_text(Bytes text) {
  constexpr size_t longest_in_digits = 4 << 20;
  static const RE2 form(R"(\s*\w+\s+\d+\n([\n\da-f]+))", RE2::Latin1);
  re2::StringPiece digits;
  if (text.size() > longest_in_digits || !RE2::FullMatch({text.data(), text.size()}, form, &digits))
    return clean_xmp(text);
  std::string packed(digits);
  std::erase(packed, '\n');
  auto metadata = from_hex(packed);
  if (!metadata) return;
  clean_metadata(*metadata);
  packed = to_hex(*metadata);
  auto next = packed.begin();
  for (char& digit : text.last(digits.size()))
    if (digit != '\n') digit = *next++;
}

// Saves as much as the best level, to a few bytes, but takes a quarter of its time.
constexpr int compression_level = 8;

// Without the place, the compressed text is shorter. If another program has compressed it so well that it isn't, the
// text is lost.
void clean_compressed_text(Bytes compressed, size_t& unpacked_left) {
  auto* bytes = reinterpret_cast<Bytef*>(compressed.data());
  std::string text;
  text.resize_and_overwrite(unpacked_left, [&](char* into, size_t size) {
    return uncompress(reinterpret_cast<Bytef*>(into), &size, bytes, compressed.size()) == Z_OK ? size : 0;
  });
  unpacked_left -= text.size();
  auto cleaned = text;
  clean_png_text(cleaned);
  if (cleaned == text) return;
  clear(compressed);
  uLongf size = compressed.size();
  compress2(bytes, &size, reinterpret_cast<const Bytef*>(cleaned.data()), cleaned.size(), compression_level);
}

void clean_png(Bytes png) {
  // These limits keep a small file from occupying the server. Compressing 512 KB can take half a second.
  int compressed_texts_left = 30;
  size_t unpacked_left = 512 << 10;
  for (auto chunk = part(png, 8); chunk.size() > 12;) {
    auto size = read_number(part(chunk, 0, 4));
    auto checked = part(chunk, 4, 4 + size), content = part(checked, 4);
    auto checksum = [&] { return crc32_z(0, reinterpret_cast<const Bytef*>(checked.data()), checked.size()); };
    auto type = text_of(part(checked, 0, 4)), text = text_of(content);
    // Some phones, and Windows, wrote a cropped screenshot over the original without removing the rest of it.
    if (type == "IEND") return clear(part(chunk, 12 + size));
    bool is_text = type == "tEXt" || type == "zTXt" || type == "iTXt";
    if (is_text || type == "eXIf") {
      auto before = checksum();
      auto name = text.substr(0, text.find('\0'));
      auto value = part(content, text.find_first_not_of("\0\1"sv, name.size()));
      bool is_compressed = type == "zTXt" || (type == "iTXt" && read_number(part(content, name.size() + 1, 1)) == 1);
      if (!is_text) clean_metadata(content);
      else if (name.contains(":GPS")) clear(value, ' ');  // ImageMagick writes a text named "exif:GPSLatitude"
      else if (!is_compressed) clean_png_text(value);
      else if (compressed_texts_left-- > 0) clean_compressed_text(value, unpacked_left);
      if (checksum() != before) write_number(part(chunk, 8 + size, 4), checksum());
    }
    chunk = part(chunk, 12 + size);
  }
}

struct Format {
  std::string_view mime_type;
  void (*clean)(Bytes file);
};
constexpr Format formats[] = {
    {"image/jpeg", clean_jpeg}, {"image/png", clean_png},        {"image/webp", clean_webp},
    {"video/mp4", clean_film},  {"video/quicktime", clean_film}, {"audio/m4a", clean_film},
};

}  // namespace

void remove_geotags_from_bytes(std::span<char> file) {
  auto type = get_mimetype_for_bytes(text_of(part(file, 0, bytes_to_sniff)));
  auto format = std::ranges::find(formats, type, &Format::mime_type);
  if (format != std::end(formats)) format->clean(file);
}

Result<void> remove_geotags_from_file(const std::filesystem::path& file) {
  using namespace boost::interprocess;
  if (TRY(filesys::file_size(file)) == 0) return {};  // can't be mapped
  return runtime::offload(runtime::Effort::Long, [&]() -> Result<void> {
    try {
      mapped_region content(file_mapping(file.c_str(), read_write), read_write);
      remove_geotags_from_bytes({static_cast<char*>(content.get_address()), content.get_size()});
      return {};
    } catch (const interprocess_exception& error) {
      return fail(fmt::format("Can't change {}: {}", file.string(), error.what()));
    }
  });
}
