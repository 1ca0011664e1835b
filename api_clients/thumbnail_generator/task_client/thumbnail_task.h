#pragma once
// Asks the thumbnail service for previews of a stored video. The service stores them next to the video.
//   ThumbnailTaskBuilder{.bucket = bucket, .path = path, .output_suffix = "thumb", .event_id = token}.send_all();
#include "lib/reflect/type.h"
#include "lib/result/result.h"

enum class ThumbnailTaskInputMimeType : uint8_t { MP4, MOV };
constexpr auto words_of(ThumbnailTaskInputMimeType) { return words("video/mp4", "video/quicktime"); }

enum class ThumbnailTaskError : uint8_t { InvalidTask, RequestError };
constexpr auto words_of(ThumbnailTaskError) { return words("InvalidTask", "RequestError"); }

struct ThumbnailFormat {
  std::string_view mime_type, extension;
};
// The previews that are rendered for each video.
inline constexpr ThumbnailFormat thumbnail_formats[] = {{"image/jpeg", "jpg"}, {"image/gif", "gif"}};

struct ThumbnailFile {
  std::string bucket, path, type;
};
// A task in the service's own JSON format.
struct ThumbnailTask {
  std::string event_id;
  ThumbnailFile input, output;
  std::vector<std::string> tags;

  std::string request_json() const;
};

struct ThumbnailTaskBuilder {
  ThumbnailTaskInputMimeType source_mimetype = ThumbnailTaskInputMimeType::MP4;
  std::optional<std::string> bucket, path, output_suffix, event_id;

  Result<ThumbnailTask> build(const ThumbnailFormat& format) const;
  // Sends one task per format, unless the service's address is empty. If one fails, the others are still sent, and the
  // first error is returned.
  Result<void, ThumbnailTaskError> send_all() const;
};
