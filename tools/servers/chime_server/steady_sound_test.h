#pragma once
#include "lib/files/temporary_file.h"
#include "tests/testing/media.h"
#include "tests/testing/test_database.h"

// Creates a sound file in which all samples have the same value, so that a sum shows which sounds were mixed. Its name
// has no extension.
inline TemporaryFile make_steady_sound(int value, double seconds, std::string_view format = ".wav") {
  auto source = fmt::format("aevalsrc={0}/32768|{0}/32768:s=48000:d={1}", value, seconds);
  return must(TemporaryFile::create(make_media({"-f", "lavfi", "-i", source}, format)));
}
