/*
 * Runs the audio, MP4 and image decoders on media that make_media and make_picture generate during
 * the test, and compares the reported duration, codec, size or MIME type with what was asked for.
 * The generated bytes go to a decoder directly, through a temporary file or, in one case, through
 * a named pipe. Several tests first damage them: they cut off the end, or overwrite single header
 * fields so that the header contradicts the content. Such input has to produce an error, and where
 * the cause matters the test also looks at the error's text.
 */
#include <arpa/inet.h>
#include <gmock/gmock.h>
#include <sys/stat.h>
#include <zlib.h>

#include <fstream>

#include "lib/files/filesys/filesys.h"
#include "lib/files/images/image_info.h"
#include "lib/files/media/decode_basic_audio_info.h"
#include "lib/files/scoped_temp_dir.h"
#include "lib/files/videos/get_mp4_info.h"
#include "tests/testing/media.h"

using namespace std::string_literals;

// Generates a sine tone of 3.3 seconds. The options follow the input, so ffmpeg applies them to
// the output. Without a codec among them, the ending decides which one is used.
static std::string make_audio(std::vector<std::string> options, std::string_view ending) {
  std::vector<std::string> arguments = {"-f", "lavfi", "-i", "sine=duration=3.3"};
  arguments.insert(arguments.end(), options.begin(), options.end());
  return make_media(std::move(arguments), ending);
}

TEST(AudioInfo, FindsDurationAndCodecWhateverTheHeaderSays) {
  struct Case {
    const char* ending;
    std::vector<std::string> options;
    const char* codec;
    // Inclusive bounds in milliseconds. WAV and FLAC have to give exactly 3300, whereas codecs
    // that work in frames may add padding or round to a whole frame.
    uint64_t from, to;
    // The expected duration_not_in_header. For example, "-write_xing 0" leaves out the MP3 header
    // that would tell the length, and "-live 1" does the same for Matroska.
    bool counted;
  };
  // The last case shifts all timestamps by 9 seconds, so the sound ends near 12,300 ms. Its bounds
  // are still 3300 to 3350, because the duration must not include the time before the first
  // packet.
  for (const Case& c :
       std::vector<Case>{{"wav", {}, "pcm_s16le", 3300, 3300, false},
                         {"flac", {}, "flac", 3300, 3300, false},
                         {"mp3", {"-q:a", "4"}, "mp3", 3300, 3350, false},
                         {"mp3", {"-q:a", "4", "-write_xing", "0"}, "mp3", 3300, 3350, true},
                         {"aac", {}, "aac", 3300, 3350, true},
                         {"webm", {"-c:a", "libopus"}, "opus", 3280, 3300, true},
                         {"mkv", {"-c:a", "aac", "-live", "1"}, "aac", 3300, 3350, true},
                         {"mkv", {"-c:a", "aac", "-live", "1", "-output_ts_offset", "9"}, "aac", 3300, 3350, true}}) {
    auto info = decode_basic_audio_bytes_info(make_audio(c.options, c.ending));
    ASSERT_TRUE(info) << c.ending << info.error().display();
    EXPECT_EQ(info->codec_name, c.codec);
    EXPECT_GE(info->duration_millis, c.from) << c.ending;
    EXPECT_LE(info->duration_millis, c.to) << c.ending;
    EXPECT_EQ(info->duration_not_in_header, c.counted) << c.ending;
  }
  EXPECT_FALSE(decode_basic_audio_bytes_info("no audio"));
}

TEST(AudioInfo, OpensNoFileThatTheUploadNames) {
  auto folder = ScopedTempDirCreator::auto_setup().new_tempdir("sounds").value();
  auto secret = folder.path() / "secret.mp3", upload = folder.path() / "upload";
  // This is a valid sound next to the upload. A decoder that followed a reference to it would
  // succeed, and the expectation of a failure below would notice that. The temporary stream closes
  // the file at the end of the statement, so the content is complete before anything reads it.
  std::ofstream(secret) << make_audio({}, "mp3");
  // An empty ID3 tag: ten bytes of header, whose last byte announces ten more, and then these ten
  // zero bytes. The explicit length is needed because the string would otherwise end at the first
  // zero byte. With the tag in front, each upload begins like an MP3 file.
  const std::string tag = std::string("ID3\3\0\0\0\0\0\x0a", 10) + std::string(10, '\0');
  for (const std::string& content :
       {std::string("ffconcat version 1.0\nfile secret.mp3\n"), make_picture("png"),
        "#EXTM3U\n#EXT-X-TARGETDURATION:4\n#EXTINF:4,\n" + secret.string() + "\n#EXT-X-ENDLIST\n"}) {
    // Opening the stream truncates the file, so nothing of the previous round's content remains.
    std::ofstream(upload) << tag << content;
    EXPECT_FALSE(decode_basic_audio_info(upload)) << content.substr(0, 8);
  }
  // The same tag before real audio does no harm, which shows that the failures above come from the
  // content after it.
  EXPECT_EQ(decode_basic_audio_bytes_info(tag + make_audio({}, "flac"))->duration_millis, 3300);
}

TEST(AudioInfo, LimitsTheMemoryForMillionsOfPacketsInASmallFile) {
  // With "faststart" the tables come before the sound, so they are still there after the file is
  // cut to 4096 bytes.
  auto sound = make_audio({"-c:a", "libopus", "-movflags", "faststart", "-use_editlist", "0"}, "mp4");
  // Overwrites the start of a table in place. The 8 skips the box's type and its version and
  // flags, four bytes each. The replacement is as long as what it replaces, so that all box sizes
  // stay right.
  auto write = [&](std::string_view box, std::vector<uint32_t> numbers) {
    for (uint32_t& number : numbers) number = htonl(number);
    sound.replace(sound.find(box) + 8, numbers.size() * 4, reinterpret_cast<char*>(numbers.data()), numbers.size() * 4);
  };
  constexpr uint32_t packets = 11'000'000;  // their index takes 264 MB, just below ffprobe's own allocation limit
  // One common size of one byte for all packets, so the file needs no list of sizes. Likewise, a
  // single entry in each of the next two tables covers all packets: each lasts 960 units, and all
  // lie in the first chunk. The index takes 24 bytes per packet, hence 264 MB for 11 million.
  write("stsz", {1, packets});
  write("stts", {1, packets, 960});
  write("stsc", {1, 1, packets, 1});
  write("stco", {1, 1 << 30});  // the position of the first packet
  sound.resize(4096);           // so that it fits into a pipe's buffer

  // No packet ever arrives through the pipe. So ffprobe keeps the index in memory until it is killed, however late that
  // is.
  auto folder = ScopedTempDirCreator::auto_setup().new_tempdir("sounds").value();
  auto pipe = folder.path() / "pipe";
  mkfifo(pipe.c_str(), 0600);
  // Opened for both reading and writing, a pipe on Linux doesn't wait for another process. As the
  // writer stays open until the end of the test, the reader never sees the end of the file.
  std::fstream writer(pipe, std::ios::in | std::ios::out);
  // Nobody reads from the pipe yet, so a longer text would block here for ever.
  writer << sound << std::flush;
  auto info = decode_basic_audio_info(pipe);
  ASSERT_FALSE(info);
  // An ordinary complaint about the odd file isn't enough: the process must have been killed.
  EXPECT_TRUE(info.error().display().contains("SIGKILL")) << info.error().display();
}

TEST(Mp4Info, TakesTheLongestVideoTrack) {
  // The tracks last 1, 3 and 4 seconds. Each needs its own "-map", because ffmpeg would otherwise
  // choose only one of the video tracks.
  auto video = make_media({"-f", "lavfi", "-i", "testsrc=size=64x48:rate=10:duration=1", "-f", "lavfi", "-i",
                           "testsrc=size=80x60:rate=30000/1001:duration=3", "-f", "lavfi", "-i", "sine=duration=4",
                           "-map", "0", "-map", "1", "-map", "2"},
                          "mp4");
  auto info = get_mp4_info_for_bytes(video);
  ASSERT_TRUE(info) << info.error().display();
  // The movie lasts as long as its longest track, here the sound, while the values below come from
  // the longer video. That has about 90 frames in 3003 ms, and 90 * 1000 / 3003 is 29 in whole
  // numbers.
  EXPECT_EQ(info->duration_millis, 4000);
  EXPECT_EQ(info->frame_rate, 29);
  EXPECT_EQ(info->width, 80);
  EXPECT_EQ(info->height, 60);

  auto audio = get_mp4_info_for_bytes(make_audio({}, "m4a"));
  ASSERT_TRUE(audio);
  EXPECT_EQ(audio->duration_millis, 3300);
  EXPECT_EQ(audio->width, 0);

  // No header, whatever it claims, may cause a read outside of the bytes.
  for (size_t at = video.find("moov"); at < video.size(); at += 3) {
    // A fresh copy in each round, so that just one byte is wrong. The results are ignored because
    // some of these files can still be read.
    std::string broken = video;
    broken[at] = '\xff';
    (void)get_mp4_info_for_bytes(broken);
    (void)get_mp4_info_for_bytes(std::string_view(video).substr(0, at));
  }
  // The cut leaves the movie box shorter than its own size field says.
  EXPECT_FALSE(get_mp4_info_for_bytes(std::string_view(video).substr(0, video.find("moov") + 100)));
  EXPECT_FALSE(get_mp4_info_for_bytes(""));
  auto file = TemporaryFile::create(video).value();
  EXPECT_EQ(get_mp4_info_for_file(file.path())->width, 80);
  EXPECT_FALSE(get_mp4_info_for_file("/nowhere"));
}

TEST(ImageInfo, DecodesWholeImagesOfTrustedFormats) {
  for (auto [ending, mime_type] : {std::pair("png", "image/png"), std::pair("jpg", "image/jpeg"),
                                   std::pair("gif", "image/gif"), std::pair("webp", "image/webp")}) {
    auto bytes = make_picture(ending);
    auto info = ImageInfo::decode_image_from_bytes(bytes);
    ASSERT_TRUE(info) << ending << info.error().display();
    EXPECT_EQ(info->width, 80);
    EXPECT_EQ(info->height, 60);
    EXPECT_EQ(info->mimetype_info.mime_type, mime_type);
    // The first two thirds still contain the header with the size. The failure thus shows that the
    // pixels are decoded too.
    auto cut = ImageInfo::decode_image_from_bytes(std::string_view(bytes).substr(0, bytes.size() * 2 / 3));
    ASSERT_FALSE(cut) << ending;
    EXPECT_EQ(cut.error().kind, ImageInfoError::Kind::ImageError);

    auto file = TemporaryFile::create(bytes).value(),
         half = TemporaryFile::create(bytes.substr(0, bytes.size() / 2)).value();
    auto file_info = ImageInfo::decode_image_from_file(file.path());
    ASSERT_TRUE(file_info) << ending << file_info.error().display();
    EXPECT_EQ(file_info->height, 60);
    EXPECT_EQ(file_info->mimetype_info.mime_type, mime_type);
    EXPECT_FALSE(ImageInfo::decode_image_from_file(half.path())) << ending;
    // Despite its name, the function has to accept all four formats, PNG included.
    auto png_file = webp_file_to_png_file(file.path());
    ASSERT_TRUE(png_file) << png_file.error().display();
    EXPECT_EQ(ImageInfo::decode_image_from_file(png_file->path())->mimetype_info.mime_type, "image/png");

    auto png = webp_bytes_to_png_bytes(bytes);
    ASSERT_TRUE(png) << png.error().display();
    EXPECT_EQ(ImageInfo::decode_image_from_bytes(*png)->mimetype_info.mime_type, "image/png");
  }
  // An SVG could name files of this machine.
  auto drawing = R"(<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"><rect width="5" height="5"/></svg>)";
  EXPECT_TRUE(
      ImageInfo::decode_image_from_bytes(drawing).error().display().starts_with("ImageInfoError::ImageError: "));
  EXPECT_FALSE(webp_bytes_to_png_bytes("no image"));
}

TEST(ImageInfo, DecodesRarerFormats) {
  // A header with the size and the format, which is one byte of gray per pixel.
  std::array<uint32_t, 31> header = {124, 0x1007, 60, 80};
  header[18] = 32, header[19] = 0x20000, header[21] = 8, header[22] = 0xff;
  // The header's 31 numbers take 124 bytes, which is also its first number. The height, 60,
  // precedes the width, 80. The pixels then need 80 * 60 = 4800 bytes.
  auto dds = "DDS " + std::string(reinterpret_cast<char*>(header.data()), sizeof header) + std::string(4800, 'x');
  const std::pair<std::string, std::string_view> images[] = {{make_picture("bmp"), "image/bmp"},
                                                             {make_picture("tiff"), "image/tiff"},
                                                             {make_picture("avif"), "image/avif"},
                                                             {make_picture("exr"), "image/x-exr"},
                                                             {make_picture("ico"), "image/vnd.microsoft.icon"},
                                                             {dds, "image/vnd.ms-dds"},
                                                             {make_picture("qoi"), "image/qoi"},
                                                             {make_picture("pbm"), "image/x-portable-bitmap"},
                                                             {make_picture("pgm"), "image/x-portable-graymap"},
                                                             {make_picture("ppm"), "image/x-portable-pixmap"},
                                                             {make_picture("pam"), "image/x-portable-arbitrarymap"}};
  for (const auto& [bytes, mime_type] : images) {
    auto info = ImageInfo::decode_image_from_bytes(bytes);
    ASSERT_TRUE(info) << mime_type << info.error().display();
    EXPECT_EQ(info->width, 80);
    EXPECT_EQ(info->height, 60);
    EXPECT_EQ(info->mimetype_info.mime_type, mime_type);
    // Nine bytes hold at most a tiny header, such as that of a PBM file, and no pixels. Two thirds
    // of the file end among the later data.
    for (size_t length : {size_t{9}, bytes.size() * 2 / 3})
      EXPECT_FALSE(ImageInfo::decode_image_from_bytes(bytes.substr(0, length))) << mime_type << length;
  }
  EXPECT_TRUE(webp_bytes_to_png_bytes(images[0].first).value().starts_with("\x89PNG"));
}

TEST(ImageInfo, CountsTheMemoryOfALoaderAgainstTheBudget) {
  // At three bytes per pixel, a large picture takes 30,000,000 bytes. That is slightly more than
  // the minimum of 28 MiB, or 29,360,128 bytes, so its own size counts.
  constexpr uint64_t least = 28 << 20, size = uint64_t{4000} * 2500 * 3;
  // The input has to come before the caller's options, so that these apply to the output.
  auto large = [](std::string_view ending, std::vector<std::string> options = {}) {
    options.insert(options.begin(), {"-f", "lavfi", "-i", "color=size=4000x2500", "-frames:v", "1"});
    return make_media(options, ending);
  };
  struct Case {
    std::string bytes;
    // The memory is what the budget must still have for decoding to start, and the cost is what
    // decoding uses up.
    uint64_t memory, cost;
  };
  // "+ildct" makes the PNG interlaced, which triples the memory it needs but not its cost.
  const Case cases[] = {{make_picture("png"), least, least},
                        {make_picture("bmp"), least, least},
                        {large("png"), size, size},
                        {large("jpg"), size, size},
                        {large("png", {"-flags", "+ildct"}), 3 * size, size},
                        {large("webp"), 3 * size, size},
                        {large("gif"), 3 * size, size},
                        {large("bmp"), 4 * size, 4 * size}};
  for (const auto& [bytes, memory, cost] : cases) {
    auto file = TemporaryFile::create(bytes).value();
    // One byte too little, and one byte too little for two pictures. For the large WebP, the first
    // budget is 89,999,999 and fails. The second is 119,999,999: decoding uses up 30,000,000, and
    // the 89,999,999 left are too few for the next attempt. So the order of the two calls below
    // matters.
    DecodingBudget scarce{memory - 1}, enough{memory + cost - 1};
    EXPECT_FALSE(ImageInfo::decode_image_from_file(file.path(), scarce)) << bytes.substr(0, 4);
    EXPECT_TRUE(ImageInfo::decode_image_from_file(file.path(), enough)) << bytes.substr(0, 4);
    EXPECT_FALSE(ImageInfo::decode_image_from_file(file.path(), enough)) << bytes.substr(0, 4);
  }
}

TEST(ImageInfo, RejectsHugePicturesBeforeDecodingThem) {
  auto png = make_media({"-f", "lavfi", "-i", "color=size=80x60:rate=1:duration=1", "-frames:v", "1"}, "png");
  constexpr size_t header = 12, header_size = 17;  // "IHDR" and its content; the checksum follows
  // Claims 65,535 by 65,535 pixels, over four billion, while the pixel data remains that of a
  // small picture.
  png.replace(header + 4, 8, std::string("\0\0\xff\xff\0\0\xff\xff", 8));
  // The checksum has to match the new size. Otherwise the file could be rejected as damaged, and
  // the limit would not be tested.
  uint32_t check = htonl(crc32(0, reinterpret_cast<const Bytef*>(&png[header]), header_size));
  png.replace(header + header_size, 4, reinterpret_cast<const char*>(&check), 4);
  auto info = ImageInfo::decode_image_from_bytes(png);
  ASSERT_FALSE(info);
  EXPECT_EQ(info.error().display(), "ImageInfoError::ImageError: the image is too large");
}

// Tests small files that would take gigabytes or minutes if they were trusted.
TEST(ImageInfo, LimitsTheCostOfMisleadingImages) {
  auto number = [](uint32_t value) {  // big-endian
    value = htonl(value);
    return std::string(reinterpret_cast<const char*>(&value), sizeof value);
  };

  auto png = make_picture("png");
  // Eight MiB of one letter compress to less than 10 KB, because deflate shrinks such text about a
  // thousandfold. So 20,000 bytes are enough room.
  std::string text(8 << 20, 'a'), packed(20'000, '\0');
  uLongf size = packed.size();
  compress(reinterpret_cast<Bytef*>(packed.data()), &size, reinterpret_cast<const Bytef*>(text.data()), text.size());
  std::string texts;
  // Together the chunks add roughly 400 KB to the file but unpack to 400 MiB.
  for (int i = 0; i < 50; ++i) {
    // The two zero bytes end the keyword and select the compression method.
    auto chunk = fmt::format("zTXt{}", i) + std::string(2, '\0') + packed.substr(0, size);
    // A chunk's length leaves out the four bytes of its type, but its checksum includes them.
    texts += number(chunk.size() - 4) + chunk +
             number(crc32_z(0, reinterpret_cast<const Bytef*>(chunk.data()), chunk.size()));
  }
  // The signature takes 8 bytes and the header chunk 25: length 4, type 4, content 13 and checksum
  // 4.
  constexpr size_t after_header = 33;
  png.insert(after_header, texts);

  auto avif = make_media({"-f", "lavfi", "-i", "color=size=4096x4096:rate=1:duration=1", "-frames:v", "1",
                          "-still-picture", "1", "-cpu-used", "8"},
                         "avif");
  // The container now claims 64 by 64 pixels, while the compressed picture inside still has 4096
  // by 4096.
  avif.replace(avif.find("ispe") + 8, 8, number(64) + number(64));

  // A gray picture of 4096 by 4096 pixels. In a scan, 15 zero bits stand for 16,384 blocks without detail.
  auto jpeg = "\xff\xd8\xff\xdb\0\x43\0"s + std::string(64, 1) + "\xff\xc2\0\x0b\x08\x10\0\x10\0\1\1\x11\0"s;
  // Each of the two Huffman tables has a single code, one zero bit. In the first table it means an
  // unchanged brightness. In the second, 0xe0 begins a run of 2^14 = 16,384 empty blocks, and 14
  // more bits could extend it.
  for (auto codes : {"\0\1"s, "\x10\1"s})
    jpeg += "\xff\xc4\0\x14"s + codes + std::string(15, '\0') + (codes[0] ? '\xe0' : '\0');
  // The picture has 512 * 512 = 262,144 blocks, and this scan spends one bit on each, hence 32,768
  // bytes.
  jpeg += "\xff\xda\0\x08\1\1\0\0\0\0"s + std::string(32768, '\0');
  // Sixteen runs of 15 bits cover all blocks, which makes 240 bits or 30 bytes. With its header a
  // scan takes 40 bytes, so 10,000 of them add only 400 KB, yet each passes over the whole
  // picture.
  const auto scan = "\xff\xda\0\x08\1\1\0\1\x3f\0"s.append(30, '\0');
  for (int i = 0; i < 10'000; ++i) jpeg += scan;

  for (const auto& image : {png, avif, jpeg}) {
    auto info = ImageInfo::decode_image_from_bytes(image);
    ASSERT_FALSE(info);
    EXPECT_THAT(info.error().message, testing::HasSubstr("limit"));  // newer libraries have limits of their own
  }
  // The limits must still let an ordinary AVIF through.
  EXPECT_TRUE(ImageInfo::decode_image_from_bytes(make_picture("avif")));
}
