#pragma once
#include <string>
#include <string_view>
#include <vector>

// The bytes of a file that ffmpeg makes of inputs and options: the ending chooses the container.
std::string make_media(std::vector<std::string> inputs_and_options, std::string_view ending);
// A test card of 80 by 60.
std::string make_picture(std::string_view ending);
