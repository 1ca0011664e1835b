#pragma once
#include "lib/result/result.h"

Result<void> prepare_for_pictures();
// Reads only the header. Returns the width, the height, and the number of bytes that decoding will need.
Result<std::string> read_picture_header(const std::string& file);
// Fails if the picture is damaged or incomplete.
Result<std::string> decode_picture(const std::string& file);
Result<std::string> write_png(const std::string& file, const std::string& png);

// Unpacks files of a zip archive. `order` consists of the archive's path, the number of bytes that all files together
// may unpack to, and two texts per file: first its method, checksum, size, offset and packed size, then the path to
// write it to.
Result<std::string> unpack_archive(std::span<const std::string> order);
