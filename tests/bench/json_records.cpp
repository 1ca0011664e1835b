// Compares lib/json with Boost.JSON at reading and writing a typical request record.
#include <boost/json.hpp>
#include <ctime>

#include "lib/json/json.h"
#include "schema/public/tokens/tokens.h"
#include "tests/bench/measure.h"

enum class Resolution : uint8_t { Hd, FullHd, FourK };
// Must list the words in the order of the enumerators; FullHd is 1080p.
constexpr auto words_of(Resolution) { return words("720p", "1080p", "4k"); }

// The members stand in the order of the keys in the sample text, because main expects writing the
// record to reproduce that text exactly.
struct GenerateVideoRequest {
  std::string uuid_idempotency_token;
  std::optional<std::string> prompt, negative_prompt;
  std::optional<MediaFileToken> start_frame_media_token, end_frame_media_token;
  std::optional<std::vector<MediaFileToken>> reference_media_tokens;
  std::optional<Resolution> resolution;
  std::optional<uint32_t> duration_seconds, seed;
  std::optional<double> guidance_scale;
  std::optional<bool> generate_audio;
};

// Has no blanks between the tokens and spells out null values, as the writer does. Escaped quotes,
// a line break, numbers and an array make the parsers do more than copy plain text.
static constexpr std::string_view text =
    R"({"uuid_idempotency_token":"0b3fd2c4-2c1f-4d1a-9f3e-6f1f0a8d2b11",)"
    R"("prompt":"A lighthouse on a cliff at dusk, \"long exposure\", waves breaking far below, gulls in the last light,)"
    R"( shot on 35 mm film with a slow dolly towards the lamp room while the beam begins to turn.\nNo people.",)"
    R"("negative_prompt":null,"start_frame_media_token":"m_5kx0e3b7q1vw9z8r2t4y6n3c5d7f9g",)"
    R"("end_frame_media_token":null,"reference_media_tokens":["m_1a2b3c4d5e6f7g8h9j0k1m2n3p4q5r",)"
    R"("m_6s7t8v9w0x1y2z3a4b5c6d7e8f9g0h"],"resolution":"1080p","duration_seconds":8,"seed":419274113,)"
    R"("guidance_scale":7.5,"generate_audio":true})";

// Measures processor time, because the elapsed time also depends on what else the machine is doing.
static double megabytes_per_second(auto&& step) {
  // Enough repetitions for the coarse processor clock. If a step handled 600 bytes, 300,000 of
  // them would be 180 MB, and 0.5 seconds of processor time would give 360 MB/s.
  constexpr int times = 300'000;
  auto start = std::clock();
  size_t bytes = 0;
  // Adding up the sizes also makes use of each result.
  for (int i = 0; i < times; ++i) bytes += step();
  return bytes / 1e6 * CLOCKS_PER_SEC / (std::clock() - start);
}

int main() {
  auto record = json::read<GenerateVideoRequest>(text);
  // Comes before the measurements, since the second comparison dereferences the record and speed
  // means nothing if the content is wrong.
  check(record && json::write(*record) == text, "the record comes back as it was");
  // Parsed once in advance, so that the second comparison times only the serializer.
  auto free_form = boost::json::parse(text);

  // The 1 asks for at least the speed of Boost.JSON. A failed read counts as 0 bytes and would
  // lower the result.
  compare(
      "MB/s of JSON read into a record; Boost.JSON's parser", 1,
      [] { return megabytes_per_second([] { return json::read<GenerateVideoRequest>(text) ? text.size() : 0; }); },
      [] { return megabytes_per_second([] { return boost::json::parse(text).is_object() ? text.size() : 0; }); });
  // Each side is credited with the bytes it produced itself.
  compare(
      "MB/s of JSON written from a record; Boost.JSON's serializer", 1,
      [&] { return megabytes_per_second([&] { return json::write(*record).size(); }); },
      [&] { return megabytes_per_second([&] { return boost::json::serialize(free_form).size(); }); });
}
