/*
 * Matches the first bytes of a file against known marks, in two tiers. get_mimetype_for_bytes()
 * tries a table of prefixes, then functions for formats whose marks lie further in or consist of
 * single bits. get_for_bytes() starts with that answer and, if there is none, goes on to 3D
 * formats, rarer images and portable maps. The first result ends the search. Returned types are
 * views of string literals and don't depend on the lifetime of the input.
 */
#include "lib/file_types/sniff.h"

using namespace std::string_view_literals;

namespace {
struct Signature {
  std::string_view bytes, mime_type;
};
}  // namespace

// The first match counts.
static constexpr Signature signatures[] = {
    {"\x89PNG\r\n\x1a\n"sv, "image/png"},
    {"\xff\xd8\xff"sv, "image/jpeg"},
    {"GIF87a"sv, "image/gif"},
    {"GIF89a"sv, "image/gif"},
    {"II*\0"sv, "image/tiff"},
    {"MM\0*"sv, "image/tiff"},
    {"fLaC"sv, "audio/x-flac"},
    {"ID3"sv, "audio/mpeg"},
    {"PK\3\4"sv, "application/zip"},
    {"PK\5\6"sv, "application/zip"},  // an archive without files
    {"\x1f\x8b"sv, "application/gzip"},
    {"%PDF-"sv, "application/pdf"},
};

// Kept apart because get_mimetype_for_bytes() returns nullopt for these. The line end after "ply"
// excludes longer words with that beginning.
static constexpr Signature signatures_3d[] = {
    {"glTF"sv, "model/gltf-binary"}, {"Kaydara FBX Binary"sv, "model/fbx"},
    {"; FBX "sv, "model/fbx"},       {"ply\n"sv, "model/ply"},
    {"ply\r"sv, "model/ply"},
};

// The suffix sv keeps zero bytes. Without it, the first entry would be an empty view, which every
// input starts with.
static constexpr Signature rarer_images[] = {
    {"\0\0\1\0"sv, "image/vnd.microsoft.icon"},
    {"DDS |\0\0\0"sv, "image/vnd.ms-dds"},
    {"v/1\1"sv, "image/x-exr"},
    {"qoif"sv, "image/qoi"},
};

// substr() throws if the offset lies beyond the end, so short input has to fail the size test
// first.
static bool has(std::string_view bytes, size_t offset, std::string_view expected) {
  return bytes.size() >= offset && bytes.substr(offset).starts_with(expected);
}

static std::optional<std::string_view> find(std::span<const Signature> signatures, std::string_view bytes) {
  for (const auto& signature : signatures)
    if (bytes.starts_with(signature.bytes)) return signature.mime_type;
  return std::nullopt;
}

static std::optional<std::string_view> riff(std::string_view bytes) {
  if (!bytes.starts_with("RIFF")) return std::nullopt;
  if (has(bytes, 8, "WAVE")) return "audio/x-wav";
  if (has(bytes, 8, "WEBP")) return "image/webp";
  return std::nullopt;
}

// MP4, QuickTime and related formats begin with a box: its size in four bytes, then its name.
static std::optional<std::string_view> boxes(std::string_view bytes) {
  // Twelve bytes cover the size, name and brand read below. A zero first byte means a size field
  // below 16 MiB.
  if (bytes.size() < 12 || bytes[0] != 0) return std::nullopt;
  auto name = bytes.substr(4, 4), brand = bytes.substr(8, 4);
  for (auto first : {"moov", "mdat", "wide", "free", "skip", "pnot"})  // old videos have no "ftyp"
    if (name == first) return "video/quicktime";
  if (name != "ftyp") return std::nullopt;
  if (brand == "qt  ") return "video/quicktime";
  if (brand == "M4A " || brand == "M4B " || brand == "M4P ") return "audio/m4a";
  if (brand == "avif" || brand == "avis") return "image/avif";
  for (auto still : {"heic", "heix", "heim", "heis", "mif1", "msf1"})
    if (brand == still) return "image/heif";
  return "video/mp4";
}

static std::optional<std::string_view> matroska(std::string_view bytes) {
  if (!bytes.starts_with("\x1a\x45\xdf\xa3")) return std::nullopt;
  auto header = bytes.substr(0, 128);
  size_t type = header.find("\x42\x82");  // the element that names the document type
  // Skips two bytes of the element's ID and one of its length, as in 42 82 84 "webm". If the name
  // is missing or cut off, the file counts as Matroska.
  return type != header.npos && has(header, type + 3, "webm") ? "video/webm"sv : "video/x-matroska"sv;
}

static std::optional<std::string_view> ogg(std::string_view bytes) {
  if (!bytes.starts_with("OggS")) return std::nullopt;
  // An Ogg page header has 27 bytes plus a table of segment lengths. With one entry in that table,
  // the first packet begins at 28.
  if (has(bytes, 28, "OpusHead")) return "audio/opus";
  if (has(bytes, 28, "\x80theora")) return "video/ogg";
  return "audio/ogg";
}

// Recognizes AAC and MPEG audio without a container. A frame begins with eleven or twelve set bits, followed by the
// version and the layer.
static std::optional<std::string_view> audio_frame(std::string_view bytes) {
  if (bytes.size() < 4 || bytes[0] != '\xff') return std::nullopt;
  unsigned second = static_cast<unsigned char>(bytes[1]), third = static_cast<unsigned char>(bytes[2]);
  // The mask ignores the version bit and the checksum bit, so f0, f1, f8 and f9 match.
  if ((second & 0xf6) == 0xf0) return "audio/aac";
  // Layer I, with both bits set, is left out, so the UTF-16 mark ff fe isn't taken for sound.
  bool has_layer = (second & 0x06) == 0x02 || (second & 0x06) == 0x04;  // III or II
  bool has_version = (second & 0x18) != 0x08, has_rate = third >> 4 != 0 && third >> 4 != 15 && (third & 0x0c) != 0x0c;
  if ((second & 0xe0) == 0xe0 && has_layer && has_version && has_rate) return "audio/mpeg";
  return std::nullopt;
}

static std::optional<std::string_view> bitmap(std::string_view bytes) {
  // Two letters can begin ordinary text, so the four reserved bytes must be zero, too.
  if (bytes.starts_with("BM") && has(bytes, 6, "\0\0\0\0"sv)) return "image/bmp";
  return std::nullopt;
}

// "P1" to "P3" are text formats, and "P4" to "P6" are their binary forms.
static std::optional<std::string_view> portable_map(std::string_view bytes) {
  constexpr std::string_view types[] = {"image/x-portable-bitmap", "image/x-portable-graymap",
                                        "image/x-portable-pixmap"};
  if (bytes.size() < 3 || bytes[0] != 'P' || !" \t\r\n"sv.contains(bytes[2])) return std::nullopt;
  // For "P5", 4 % 3 is 1, a graymap like "P2".
  if (bytes[1] >= '1' && bytes[1] <= '6') return types[(bytes[1] - '1') % 3];
  if (bytes[1] == '7') return "image/x-portable-arbitrarymap";
  return std::nullopt;
}

std::optional<std::string_view> get_mimetype_for_bytes(std::string_view bytes) {
  if (auto type = find(signatures, bytes)) return type;
  for (auto look : {riff, boxes, matroska, ogg, audio_frame, bitmap})
    if (auto type = look(bytes)) return type;
  return std::nullopt;
}

std::optional<MimetypeInfo> MimetypeInfo::get_for_bytes(std::string_view bytes) {
  auto type = get_mimetype_for_bytes(bytes);
  if (!type) type = find(signatures_3d, bytes);
  if (!type) type = find(rarer_images, bytes);
  if (!type) type = portable_map(bytes);
  if (!type) return std::nullopt;
  // The extension is absent for types that from_mimetype() doesn't map, such as image/tiff.
  return MimetypeInfo{*type, from_mimetype(*type)};
}
