#pragma once
// The types of files that users may add to their library, by upload or by URL.
#include <string_view>

inline constexpr std::string_view IMAGE_MIME_TYPES[] = {"image/jpeg", "image/png", "image/gif", "image/webp"};
inline constexpr std::string_view VIDEO_MIME_TYPES[] = {"video/mp4", "video/quicktime"};
// Videos are allowed, too, for their sound.
inline constexpr std::string_view AUDIO_MIME_TYPES[] = {"audio/aac",  "audio/m4a",    "audio/mpeg",  "audio/ogg",
                                                        "audio/opus", "audio/x-flac", "audio/x-wav", "audio/mp4",
                                                        "video/mp4",  "video/webm"};
