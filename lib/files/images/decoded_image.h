#pragma once
// Images that anybody may have sent: a small file can announce a huge picture.
#include <functional>
#include <string_view>

#include "lib/files/images/decoding_budget.h"
#include "lib/result/result.h"

struct _VipsImage;

// Opens the image and gives it to `use`, off the event loop. Its pixels are decoded as they are asked for, once and
// from the top. Takes PNG, JPEG, GIF, WebP, TIFF, AVIF, BMP, ICO, DDS, OpenEXR, QOI and PNM.
Result<void> with_decoded_image(std::string_view bytes, DecodingBudget& budget,
                                const std::function<Result<void>(_VipsImage*)>& use);
// What libvips said last.
Error image_error();
