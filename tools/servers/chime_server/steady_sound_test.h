#pragma once
#include "lib/files/temporary_file.h"
#include "tests/testing/media.h"
#include "tests/testing/test_database.h"

// A file without an ending whose samples all have one value, so that a sum tells which sounds were playing.
inline TemporaryFile make_steady_sound(int value, double seconds, std::string_view format = ".wav") {
  auto source = fmt::format("aevalsrc={0}/32768|{0}/32768:s=48000:d={1}", value, seconds);
  return must(TemporaryFile::create(make_media({"-f", "lavfi", "-i", source}, format)));
}
