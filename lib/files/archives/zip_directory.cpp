/*
 * Finds the list of entries in a zip archive and locates the packed data of each. The search
 * starts at the back: `find_directory` looks for the end record, or the ZIP64 record that replaces
 * it, and gets the number of entries and the offset of their list. `read_zip_directory` then walks
 * through that list with `next_entry`, which also visits the header in front of each entry's data.
 * Numbers are read through `Fields`, whose errors persist, so a series of reads needs only one
 * check at its end. The archive's bytes must outlive the returned entries.
 */
#include "lib/files/archives/zip_directory.h"

#include <unicode/normalizer2.h>
#include <unicode/unistr.h>

#include "lib/log/log.h"
#include "lib/text/utf8.h"

namespace {

constexpr std::string_view entry_mark = "PK\3\4", listing_mark = "PK\1\2", end_mark = "PK\5\6",
                           zip64_locator_mark = "PK\6\7", zip64_end_mark = "PK\6\6";
constexpr uint16_t zip64_field = 1;
constexpr uint32_t see_zip64 = 0xFFFF'FFFF;  // means that the size or the offset is in the ZIP64 field

// Reads bytes and little-endian numbers from the front. After an error, returns only empty strings and zeros.
class Fields {
 public:
  // An offset beyond the end counts as an error from the start.
  explicit Fields(std::string_view bytes, uint64_t offset = 0) : rest_(bytes) { take(offset); }

  std::string_view take(uint64_t count) {
    if (count > rest_.size()) is_sound_ = false;
    if (!is_sound_) return {};
    // Keeps what follows and returns the front of the old value: with "abcd", `take(1)` returns
    // "a" and leaves "bcd".
    return std::exchange(rest_, rest_.substr(count)).substr(0, count);
  }
  // The bytes 0x34 0x12 give 0x1234. The cast keeps bytes from 0x80 on from becoming negative.
  // `width` may be at most 8.
  uint64_t number(size_t width) {
    auto bytes = take(width);
    uint64_t value = 0;
    for (size_t i = 0; i < bytes.size(); ++i) value |= uint64_t{static_cast<uint8_t>(bytes[i])} << (8 * i);
    return value;
  }
  // Can't clear an earlier error, because `take` then returns an empty string, which differs from
  // the mark.
  void expect(std::string_view mark) { is_sound_ = take(mark.size()) == mark; }
  bool is_sound() const { return is_sound_; }

 private:
  std::string_view rest_;
  bool is_sound_ = true;
};

struct Directory {
  uint64_t entries = 0, offset = 0;
};

// Expects a locator whose mark has already been read. The numbers of a record that is cut off
// would be zeros, hence the check at the end.
std::optional<Directory> read_zip64_end(std::string_view archive, Fields locator) {
  locator.take(4);  // the disk
  Fields end(archive, locator.number(8));
  end.expect(zip64_end_mark);
  end.take(28);  // its own size, versions and disks
  Directory directory{.entries = end.number(8)};
  end.take(8);  // the directory's size
  directory.offset = end.number(8);
  return end.is_sound() ? std::optional(directory) : std::nullopt;
}

std::optional<Directory> find_directory(std::string_view archive) {
  constexpr size_t end_size = 22, longest_comment = 0xFFFF, locator_size = 20;
  if (archive.size() < end_size) return std::nullopt;
  // Only a comment of up to 65,535 bytes may follow the end record, so the last 65,557 bytes are
  // enough. In an archive of 100,000 bytes, the search covers those from 34,443 on.
  size_t tail = archive.size() - std::min(archive.size(), end_size + longest_comment);
  // Takes the last mark that has room for a whole record. That is why the reads from `end` below
  // need no check.
  size_t found = archive.substr(tail).rfind(end_mark, archive.size() - tail - end_size);
  if (found == archive.npos) return std::nullopt;
  // The locator would be right in front of the end record. If fewer than 20 bytes are there, the
  // subtraction wraps around to a huge offset, `Fields` reports an error, and the ordinary record
  // is used.
  Fields locator(archive, tail + found - locator_size);
  locator.expect(zip64_locator_mark);
  if (locator.is_sound()) return read_zip64_end(archive, locator);

  Fields end(archive, tail + found);
  end.take(10);  // the mark and disks
  Directory directory{.entries = end.number(2)};
  end.take(4);  // the directory's size
  directory.offset = end.number(4);
  return directory;
}

// Returns the content of the ZIP64 field, or nothing if there is none. Stray bytes after the last
// field just end the loop and don't invalidate the entry.
std::string_view zip64_values(Fields extras) {
  while (extras.is_sound()) {
    auto kind = extras.number(2);
    auto values = extras.take(extras.number(2));
    if (kind == zip64_field) return values;
  }
  return {};
}

std::optional<std::string_view> data_of_entry(Fields entry, uint64_t packed_size) {
  entry.expect(entry_mark);
  entry.take(22);  // repeats the directory, which is more reliable
  // The extra fields here can differ in size from those in the directory, so their size must be
  // read again to find the data.
  auto name_size = entry.number(2), extras_size = entry.number(2);
  entry.take(name_size + extras_size);
  auto data = entry.take(packed_size);
  return entry.is_sound() ? std::optional(data) : std::nullopt;
}

// Leaves `listing` at the start of the next entry.
std::optional<PackedZipEntry> next_entry(std::string_view archive, Fields& listing) {
  PackedZipEntry entry;
  listing.expect(listing_mark);
  listing.take(4);  // versions
  entry.flags = static_cast<uint16_t>(listing.number(2));
  entry.method = static_cast<uint16_t>(listing.number(2));
  listing.take(4);  // time and date
  entry.checksum = static_cast<uint32_t>(listing.number(4));
  auto packed_size = listing.number(4);
  entry.size = listing.number(4);
  auto name_size = listing.number(2), extras_size = listing.number(2), comment_size = listing.number(2);
  listing.take(8);  // disk and attributes
  auto offset = listing.number(4);
  entry.raw_name = listing.take(name_size);
  Fields wide(zip64_values(Fields(listing.take(extras_size))));
  listing.take(comment_size);
  // The ZIP64 field holds just the values that didn't fit, in this order, so each read must depend
  // on the mark. If only `size` has it, the field's first 8 bytes are the size. If the field is
  // too short, `wide` reports an error.
  for (auto* value : {&entry.size, &packed_size, &offset})
    if (*value == see_zip64) *value = wide.number(8);

  auto data = data_of_entry(Fields(archive, offset), packed_size);
  if (!listing.is_sound() || !wide.is_sound() || !data) return std::nullopt;
  entry.data = *data;
  return entry;
}

std::string from_code_page_437(std::string_view bytes) {
  constexpr std::u16string_view beyond_ascii =
      u"ÇüéâäàåçêëèïîìÄÅÉæÆôöòûùÿÖÜ¢£¥₧ƒáíóúñÑªº¿⌐¬½¼¡«»░▒▓│┤╡╢╖╕╣║╗╝╜╛┐"
      u"└┴┬├─┼╞╟╚╔╩╦╠═╬╧╨╤╥╙╘╒╓╫╪┘┌█▄▌▐▀αßΓπΣσµτΦΘΩδ∞φε∩≡±≥≤⌠⌡÷≈°∙·√ⁿ²■\u00a0";
  static_assert(beyond_ascii.size() == 128);
  icu::UnicodeString text;
  // The byte 0x82 becomes the character at index 2, é. A signed `char` would give a negative
  // index.
  for (unsigned char byte : bytes) text += byte < 128 ? char16_t{byte} : beyond_ascii[byte - 128];
  std::string converted;
  return text.toUTF8String(converted);
}

// Joins letters and the accents after them. The library's normalize() would need quadratic time for a run of accents.
std::string compose(std::string_view name) {
  UErrorCode status = U_ZERO_ERROR;
  const auto* rules = icu::Normalizer2::getNFCInstance(status);
  auto from = icu::UnicodeString::fromUTF8(icu::StringPiece(name.data(), static_cast<int32_t>(name.size())));
  icu::UnicodeString text;
  for (int32_t i = 0; i < from.length(); i = from.moveIndex32(i, 1)) {
    // Joins step by step: e and U+0302 become ê, which becomes ế with U+0301. At the start `text`
    // is empty, and ICU returns U+FFFF for the invalid index, which joins with nothing.
    auto joined = rules->composePair(text[text.length() - 1], from.char32At(i));
    if (joined >= 0) text.truncate(text.length() - 1);
    text += joined >= 0 ? joined : from.char32At(i);
  }
  std::string composed;
  return text.toUTF8String(composed);
}

// The reason goes only to the log. The caller gets the same error for each kind of damage.
std::unexpected<ZipError> invalid(std::string_view why) {
  log_error("Problem reading zip archive: {}", why);
  return fail(ZipError::InvalidArchive);
}

}  // namespace

std::string PackedZipEntry::name() const {
  constexpr uint16_t in_utf8 = 1 << 11;
  if (flags & in_utf8) return to_valid_utf8(raw_name);
  // macOS writes UTF-8 without the flag, and separates accents from their letters. The models inside the archive refer
  // to the composed names.
  return is_utf8(raw_name) ? compose(raw_name) : from_code_page_437(raw_name);
}

bool PackedZipEntry::is_readable() const {
  constexpr uint16_t encrypted = 1, stored = 0, deflate = 8, bzip2 = 12, zstd = 93;
  return !(flags & encrypted) && (method == stored || method == deflate || method == bzip2 || method == zstd);
}

std::string PackedZipEntry::header() const {
  std::string bytes(entry_mark);
  auto add = [&](uint64_t value, size_t width) {
    for (size_t i = 0; i < width; ++i) bytes += static_cast<char>(value >> (8 * i));
  };
  add(45, 2);  // the first version with ZIP64
  add(0, 2);   // flags
  add(method, 2);
  add(0, 4);  // time and date
  add(checksum, 4);
  add(see_zip64, 4);
  add(see_zip64, 4);
  add(1, 2);   // the size of the name
  add(20, 2);  // and of the extra field after it
  bytes += 'a';
  add(zip64_field, 2);
  add(16, 2);
  // The unpacked size comes first, as `next_entry` expects it. With the 4 bytes before them, the
  // two sizes make up the 20 announced above.
  add(size, 8);
  add(data.size(), 8);
  return bytes;
}

Result<std::vector<PackedZipEntry>, ZipError> read_zip_directory(std::string_view archive, size_t most_entries) {
  auto directory = find_directory(archive);
  if (!directory) return invalid("its central directory is missing");
  // Checked before reading entries, so that a huge announced number costs nothing.
  if (directory->entries > most_entries) return fail(ZipError::TooManyFiles);
  std::vector<PackedZipEntry> entries;
  for (Fields listing(archive, directory->offset); entries.size() < directory->entries;) {
    auto entry = next_entry(archive, listing);
    if (!entry) return invalid(fmt::format("entry {} is corrupt", entries.size()));
    entries.push_back(*entry);
  }
  return entries;
}
