/*
 * Creates the small files that jobs return as results. Pictures, films and sounds are drawn from
 * ffmpeg's synthetic sources through render, so ffmpeg must be installed; the mesh and the splat
 * are put together byte by byte with packed.
 */
#include "tools/servers/provider_stand_in/sample_results.h"

#include <bit>

#include "lib/files/filesys/filesys.h"
#include "lib/process/process.h"
#include "lib/random/random.h"

// The options stand between input and output, so ffmpeg applies them to the output. It chooses the
// format by the file's ending, which callers must therefore set.
static Result<void> render(std::string source, std::initializer_list<std::string> options,
                           const std::filesystem::path& file) {
  process::Command command{.arguments = {"ffmpeg", "-v", "error", "-f", "lavfi", "-i", std::move(source)}};
  command.arguments.insert(command.arguments.end(), options);
  command.arguments.push_back(file.string());
  auto ended = TRY(process::run(command));
  if (!ended.is_success()) return fail("ffmpeg: " + ended.error_output);
  return {};
}

// The random seed makes results look different from one another.
static std::string gradients(std::string_view size) {
  return fmt::format("gradients=size={}:rate=24:duration=2:seed={}", size, random_below(1u << 31));
}

// Takes one frame of the 48 that the source offers.
Result<void> write_picture(const std::filesystem::path& file) {
  return render(gradients("768x768"), {"-pix_fmt", "rgb24", "-frames:v", "1"}, file);
}

// The faststart flag moves the index to the front, so that playback can begin before the download
// ends.
Result<void> write_film(const std::filesystem::path& file) {
  return render(gradients("640x360"), {"-pix_fmt", "yuv420p", "-movflags", "+faststart"}, file);
}

Result<void> write_sound(const std::filesystem::path& file) { return render("sine=duration=2", {}, file); }

// Returns the numbers as little-endian bytes, as both formats need them.
template <class Number>
static std::string packed(std::initializer_list<Number> numbers) {
  // The numbers are copied as they lie in memory, which gives the right order only on such
  // machines.
  static_assert(std::endian::native == std::endian::little);
  return {reinterpret_cast<const char*>(numbers.begin()), numbers.size() * sizeof(Number)};
}

// Writes a single triangle as binary glTF. Its 3 corners of 3 floats take 36 bytes, the byteLength
// in the scene; count, min and max must also agree with the corners.
Result<void> write_mesh(const std::filesystem::path& file) {
  std::string scene =
      R"({"asset":{"version":"2.0"},"scene":0,"scenes":[{"nodes":[0]}],"nodes":[{"mesh":0}],)"
      R"("meshes":[{"primitives":[{"attributes":{"POSITION":0}}]}],)"
      R"("accessors":[{"bufferView":0,"componentType":5126,"count":3,"type":"VEC3","min":[0,0,0],"max":[1,1,0]}],)"
      R"("bufferViews":[{"buffer":0,"byteLength":36}],"buffers":[{"byteLength":36}]})";
  while (scene.size() % 4) scene += ' ';
  // A chunk is its length, a type of four bytes and the data. Resizing fills "BIN" up with a zero
  // byte. The data must be a multiple of 4 bytes long, hence the spaces after the scene.
  auto chunk = [](std::string type, const std::string& bytes) {
    type.resize(4);
    return packed({uint32_t(bytes.size())}) + type + bytes;
  };
  auto chunks = chunk("JSON", scene) + chunk("BIN", packed<float>({0, 0, 0, 1, 0, 0, 0, 1, 0}));
  constexpr uint32_t version = 2, header_size = 12;
  // The total length includes the header itself: 4 bytes each for the magic, the version and this
  // length.
  return filesys::file_write_bytes(file, "glTF" + packed({version, uint32_t(header_size + chunks.size())}) + chunks);
}

// Writes one point. The 14 floats must match the 14 property names in number and order: the 4 is
// the opacity, and 1, 0, 0, 0 is the rotation that turns nothing.
Result<void> write_splat(const std::filesystem::path& file) {
  std::string header = "ply\nformat binary_little_endian 1.0\nelement vertex 1\n";
  for (auto name : {"x", "y", "z", "f_dc_0", "f_dc_1", "f_dc_2", "opacity", "scale_0", "scale_1", "scale_2", "rot_0",
                    "rot_1", "rot_2", "rot_3"})
    header += fmt::format("property float {}\n", name);
  return filesys::file_write_bytes(
      file, header + "end_header\n" + packed<float>({0, 0, 0, 0, 0, 0, 4, -1, -1, -1, 1, 0, 0, 0}));
}
