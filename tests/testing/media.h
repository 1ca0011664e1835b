#pragma once
#include <string>
#include <string_view>
#include <vector>

// Returns the bytes of a file that ffmpeg creates from these inputs and options. `ending` selects the container format.
std::string make_media(std::vector<std::string> inputs_and_options, std::string_view ending);
// Returns a test picture of 80 x 60 pixels.
std::string make_picture(std::string_view ending);
// Returns the beginning of a photo, which says where it was taken.
std::string make_geotagged_photo();
