#pragma once
#include "lib/result/result.h"

Result<void> prepare_for_pictures();
// Reads only the header: the width, the height, and the bytes that decoding will hold.
Result<std::string> read_picture_header(const std::string& file);
// Fails for a picture that is damaged or cut off.
Result<std::string> decode_picture(const std::string& file);
Result<std::string> write_png(const std::string& file, const std::string& png);

// The zip archive and how much it may unpack to. Then for each file two texts: its method, checksum, size, offset and
// packed size; and where to write it.
Result<std::string> unpack_archive(std::span<const std::string> order);
