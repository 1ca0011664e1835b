/*
 * Runs a table of inputs through resolve_file_metadata() and compares the type, extension and
 * source as one line of text, or "none" if nothing was resolved. The rows cover the order of the
 * sources and inputs that they refuse, such as a declared type in capitals.
 */
#include "service/web/lumora_web/http_server/endpoints/webhooks/provider_results/resolve_file_metadata.h"

#include <gtest/gtest.h>

TEST(ResolveFileMetadata, TrustsBytesThenTheDeclaredTypeThenTheName) {
  using Text = std::optional<std::string>;
  // The length 16 is given because the zero bytes after RIFF would otherwise end the string after
  // four characters.
  const std::string png = "\x89PNG\r\n\x1a\n", unknown = "what is this", wav("RIFF\0\0\0\0WAVEfmt ", 16);
  struct {
    std::string bytes;
    Text content_type, file_name;
    std::string expected;
  } cases[] = {
      {png, "image/jpeg", "a.glb", "image/png .png MagicBytes"},
      {unknown, "video/mp4", {}, "video/mp4 .mp4 FalContentType"},
      {unknown, "image/png", "a.glb", "image/png .png FalContentType"},
      {wav, "audio/wav", {}, "audio/wav .wav FalContentType"},  // the sniffed type has no known extension
      {wav, {}, {}, "none"},
      {unknown, "Video/MP4", {}, "none"},
      {unknown, "image/jpg", {}, "none"},
      {unknown, {}, "a.tar.GLB", "model/gltf-binary .glb FileNameExtension"},
      {unknown, {}, "ply", "model/ply .ply FileNameExtension"},
      {unknown, {}, "a.png", "none"},
      {unknown, {}, "a.", "none"},
      {"", {}, {}, "none"},
  };
  for (const auto& c : cases) {
    auto found = resolve_file_metadata(c.bytes, c.content_type, c.file_name);
    auto text = found
                    ? fmt::format("{} {} {}", found->mime_type, extension_with_period(found->extension), found->source)
                    : "none";
    EXPECT_EQ(text, c.expected) << c.content_type.value_or("") << c.file_name.value_or("");
  }
}
