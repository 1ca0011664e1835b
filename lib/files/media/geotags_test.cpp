#include "lib/files/media/geotags.h"

#include <gmock/gmock.h>
#include <zlib.h>

#include <bit>
#include <random>

#include "lib/files/filesys/filesys.h"
#include "lib/files/temporary_file.h"
#include "lib/text/hex.h"
#include "tests/testing/media.h"
#include "tests/testing/test_database.h"

using namespace std::string_literals;
using std::endian;
using testing::AllOf, testing::HasSubstr, testing::Not, testing::SizeIs;

static const std::string xmp =
    "<rdf:Description dc:title='Title' exif:GPSLatitude=\"52.5163N\" xmp:Rating='3'>"
    "<exif:GPSLongitude>52.5163E</exif:GPSLongitude></rdf:Description>";

static std::string number(uint64_t value, size_t size, endian order = endian::big) {
  std::string bytes;
  for (size_t i = 0; i < size; ++i)
    bytes += static_cast<char>(value >> 8 * (order == endian::little ? i : size - 1 - i));
  return bytes;
}

// Returns an orientation, and a GPS directory with a single value.
static std::string make_exif(endian order, uint32_t gps_tag = 2, uint32_t gps_directory = 38) {
  auto n = [&](uint32_t value, size_t size) { return number(value, size, order); };
  return (order == endian::little ? "II*\0"s : "MM\0*"s) + n(8, 4) + n(2, 2) +  //
         n(0x112, 2) + n(3, 2) + n(1, 4) + n(6, 2) + n(0, 2) +                  //
         n(0x8825, 2) + n(4, 2) + n(1, 4) + n(gps_directory, 4) + n(0, 4) +     //
         n(1, 2) + n(gps_tag, 2) + n(5, 2) + n(3, 4) + n(56, 4) + n(0, 4) + "three fractions: 52.5163";
}

// The same without the GPS directory.
static std::string make_exif_without_place(endian order) {
  auto exif = make_exif(order);
  exif.replace(8, 2, number(1, 2, order));
  return exif.replace(22, exif.npos, exif.size() - 22, '\0');
}

static std::string make_jpeg(const std::string& exif, const std::string& xmp = "") {
  auto segment = [](const std::string& content) { return "\xff\xe1" + number(content.size() + 2, 2) + content; };
  return "\xff\xd8" + segment("Exif\0\0"s + exif) + segment("http://ns.adobe.com/xap/1.0/\0"s + xmp) + "\xff\xd9";
}

static std::string make_webp(const std::string& exif, const std::string& xmp) {
  auto chunk = [](const std::string& type, std::string content) {
    auto size = number(content.size(), 4, endian::little);
    if (content.size() % 2 == 1) content += '\0';
    return type + size + content;
  };
  auto chunks = "WEBP" + chunk("VP8 ", "odd") + chunk("EXIF", exif) + chunk("XMP ", xmp);
  return "RIFF" + number(chunks.size(), 4, endian::little) + chunks;
}

static std::string make_png(const std::vector<std::pair<std::string, std::string>>& chunks) {
  std::string png = "\x89PNG\r\n\x1a\n";
  for (const auto& [type, content] : chunks) {
    auto checked = type + content;
    auto checksum = crc32_z(0, reinterpret_cast<const Bytef*>(checked.data()), checked.size());
    png += number(content.size(), 4) + checked + number(checksum, 4);
  }
  return png;
}

static std::string cleaned(const std::string& file) {
  std::vector<char> bytes(file.begin(), file.end());  // without the terminator of a string, which would hide an overrun
  remove_geotags_from_bytes(bytes);
  return {bytes.begin(), bytes.end()};
}

TEST(Geotags, AreRemovedFromPhotos) {
  auto clean_xmp = xmp;
  for (std::string_view property : {"exif:GPSLatitude=\"52.5163N\"", "<exif:GPSLongitude>52.5163E</exif:GPSLongitude>"})
    clean_xmp.replace(clean_xmp.find(property), property.size(), property.size(), ' ');
  for (auto order : {endian::little, endian::big}) {
    auto exif = make_exif(order), clean_exif = make_exif_without_place(order);
    EXPECT_EQ(cleaned(make_jpeg(exif, xmp)), make_jpeg(clean_exif, clean_xmp));
    EXPECT_EQ(cleaned(make_jpeg(exif) + make_jpeg(exif)), make_jpeg(clean_exif) + make_jpeg(clean_exif));
    EXPECT_EQ(cleaned(make_webp(exif, xmp)), make_webp(clean_exif, clean_xmp));
    EXPECT_EQ(cleaned(make_webp("Exif\0\0"s + exif, xmp)), make_webp("Exif\0\0"s + clean_exif, clean_xmp));
    auto name = "XML:com.adobe.xmp\0\0\0\0\0"s;
    EXPECT_EQ(cleaned(make_png({{"eXIf", exif}, {"iTXt", name + xmp}, {"tEXt", "exif:GPSLatitude\0 52.5163"s}})),
              make_png({{"eXIf", clean_exif}, {"iTXt", name + clean_xmp}, {"tEXt", "exif:GPSLatitude\0        "s}}));
  }
}

// GIMP and ImageMagick compress the metadata of a PNG, and write them as hexadecimal digits.
TEST(Geotags, AreRemovedFromCompressedTexts) {
  auto profile = [](const std::string& bytes) {
    auto text = fmt::format("\nexif\n{:8}\n{}\n", bytes.size(), to_hex(bytes));
    return text.insert(text.size() - 60, "\n");
  };
  auto exif = "Exif\0\0"s + make_exif(endian::big);
  auto text = profile(exif), name = "Raw profile type exif\0\0"s;
  std::string packed(compressBound(text.size()), '\0');
  uLongf size = packed.size();
  auto bytes = [](std::string& text) { return reinterpret_cast<Bytef*>(text.data()); };
  compress(bytes(packed), &size, bytes(text), text.size());
  packed.resize(size);

  auto png = cleaned(make_png({{"zTXt", name + packed}}));
  auto result = png.substr(16 + name.size(), packed.size());
  EXPECT_EQ(png, make_png({{"zTXt", name + result}}));
  size = text.size();
  ASSERT_EQ(uncompress(bytes(text), &size, bytes(result), result.size()), Z_OK);
  EXPECT_EQ(text, profile("Exif\0\0"s + make_exif_without_place(endian::big)));
}

// Two random letters take zlib the longest.
TEST(Geotags, AreRemovedFromAnyPhotoWithinSeconds) {
  std::mt19937 random(7);
  std::string text = "exif:GPSLatitude=''";
  while (text.size() < 4 << 20) text += random() % 2 ? 'a' : 'b';
  std::vector<std::pair<std::string, std::string>> chunks;
  for (size_t size : {size_t{500'000}, text.size()}) {
    std::string packed(compressBound(size), '\0');
    uLongf packed_size = packed.size();
    compress2(reinterpret_cast<Bytef*>(packed.data()), &packed_size, reinterpret_cast<const Bytef*>(text.data()), size,
              Z_BEST_SPEED);
    chunks.insert(chunks.end(), 15, {"zTXt", "a\0\0"s + packed.substr(0, packed_size)});
  }
  auto png = make_png(chunks);
  auto start = std::clock();  // counts only the time of this process, so that a busy machine doesn't matter
  EXPECT_NE(cleaned(png), png);
  EXPECT_LT(std::clock() - start, 10 * CLOCKS_PER_SEC);
}

static std::string make_film(std::vector<std::string> options, std::string_view ending) {
  std::vector<std::string> arguments = {"-f", "lavfi", "-i", "sine=duration=0.1", "-metadata", "title=Title"};
  arguments.insert(arguments.end(), options.begin(), options.end());
  return make_media(std::move(arguments), ending);
}

TEST(Geotags, AreRemovedFromFilms) {
  const std::string location = "location=+52.5163+013.3777/";
  struct Case {
    std::vector<std::string> options;
    std::string_view ending, place;
  };
  const Case cases[] = {
      {{"-metadata", location}, "mov", "\xa9xyz"},
      {{"-metadata", location}, "mp4", "loci"},
      {{"-metadata", location, "-movflags", "faststart"}, "m4a", "loci"},
      {{"-metadata", "com.apple.quicktime.location.ISO6709=+52.5163+013.3777/", "-movflags", "use_metadata_tags"},
       "mov",
       "+52.5163"},
      {{"-metadata", "COM.APPLE.QUICKTIME.LOCATION.ISO6709=+52.5163+013.3777/", "-movflags", "use_metadata_tags"},
       "mp4",
       "+52.5163"},
      {{"-metadata", location, "-movflags", "use_metadata_tags"}, "mp4", "+52.5163"},
      {{"-metadata", "LOCATION-eng=+52.5163+013.3777/", "-movflags", "use_metadata_tags"}, "mov", "+52.5163"},
  };
  for (const auto& [options, ending, place] : cases) {
    auto film = make_film(options, ending), result = cleaned(film);
    EXPECT_THAT(film, HasSubstr(place));
    EXPECT_THAT(result, AllOf(Not(HasSubstr(place)), HasSubstr("Title"), SizeIs(film.size())));
  }
  // The box "meta" begins with a version in ffmpeg's films, but not in those of iPhones. This moves its four zeros to
  // the end of the box, which is also the end of the file.
  auto film = make_film(cases[3].options, "mov");
  film.erase(film.find("meta") + 4, 4).append(4, '\0');
  EXPECT_THAT(cleaned(film), AllOf(Not(HasSubstr("+52.5163")), HasSubstr("Title")));
  // Some cameras write the size of the large box with 64 bits. They overwrite the empty box before it.
  film = make_film(cases[0].options, "mov");
  auto large_box = film.find("wide") - 4, next_box = film.find("moov") - 4;
  film.replace(large_box, 16, number(1, 4) + "mdat" + number(next_box - large_box, 8));
  EXPECT_THAT(cleaned(film), AllOf(Not(HasSubstr(cases[0].place)), HasSubstr("Title")));
}

// Phones append a short film with sound to a photo, and some of them put other data between the two.
TEST(Geotags, AreRemovedWithTheFilmsOfMotionPhotos) {
  auto film = make_film({}, "mp4"), photo = make_picture("jpg");
  for (const auto& start : {photo, photo + "MotionPhoto_Data"})
    EXPECT_EQ(cleaned(start + film), start + std::string(film.size(), '\0'));
  // A file within the photo's header must not be mistaken for that film. Programs skip stray bytes before it.
  for (const auto& stray_bytes : {""s, "\0"s}) {
    auto with_preview = photo;
    with_preview.insert(photo.find("\xff\xdb"), stray_bytes + "\xff\xeb" + number(2 + film.size(), 2) + film);
    EXPECT_EQ(cleaned(with_preview + film), with_preview + std::string(film.size(), '\0'));
  }
}

TEST(Geotags, AreRemovedWithWhatWasCutOffAScreenshot) {
  auto screenshot = make_picture("png");
  for (const auto& rest : {screenshot.substr(50), "!"s})
    EXPECT_EQ(cleaned(screenshot + rest), screenshot + std::string(rest.size(), '\0'));
}

// iPhones name voice recordings after the street.
TEST(Geotags, AreRemovedFromTheTitlesOfVoiceRecordings) {
  auto recording = make_film({"-metadata", "genre=com.apple.VoiceMemos (iPhone Version 18.1)"}, "m4a");
  EXPECT_EQ(cleaned(recording), recording);
  // ffmpeg always names itself as the encoder, so this turns the genre into a second one.
  recording.replace(recording.find("\xa9gen"), 4, "\xa9too");
  EXPECT_THAT(cleaned(recording), AllOf(Not(HasSubstr("Title")), HasSubstr("iPhone"), SizeIs(recording.size())));
}

TEST(Geotags, LeaveOtherFilesUnchanged) {
  constexpr uint32_t time = 7, latitude = 2, no_directory = 0;
  for (const auto& file :
       {make_jpeg(make_exif(endian::big, time)), make_jpeg(make_exif(endian::little, latitude, no_directory)),
        make_png({{"tEXt", "prompt\0the GPS says 52.5163"s}}), make_picture("jpg"), make_picture("png"),
        make_film({"-metadata", "velocity=velocity", "-movflags", "use_metadata_tags"}, "mov"), xmp, ""s})
    EXPECT_EQ(cleaned(file), file);
}

TEST(Geotags, AreRemovedFromFilesOnDisk) {
  auto photo = make_jpeg(make_exif(endian::big));
  for (const auto& bytes : {photo, ""s}) {
    auto file = must(TemporaryFile::create(bytes));
    must(remove_geotags_from_file(file.path()));
    EXPECT_EQ(must(filesys::file_read_bytes(file.path())), cleaned(bytes));
  }
}

TEST(Geotags, SurviveRandomlyBrokenFiles) {
  auto exif = make_exif(endian::little);
  const std::string files[] = {
      make_jpeg(exif, xmp), make_webp(exif, xmp), make_png({{"eXIf", exif}, {"iTXt", xmp}, {"zTXt", exif}}),
      make_film({"-metadata", "com.apple.quicktime.location.ISO6709=+52+013/", "-movflags", "use_metadata_tags"},
                "mov")};
  std::mt19937 random(7);
  for (int round = 0; round < 100'000; ++round) {
    auto file = files[round % std::size(files)];
    for (int i = random() % 4; i >= 0 && !file.empty(); --i) {
      size_t at = random() % file.size();
      switch (random() % 4) {
        case 0: file[at] = static_cast<char>(random()); break;
        case 1: file.erase(at, random() % 8); break;
        case 2: file.replace(at, 4, number(random() % 100, 4)); break;
        case 3: file.resize(at + 1); break;
      }
    }
    EXPECT_EQ(cleaned(file).size(), file.size());
  }
}
