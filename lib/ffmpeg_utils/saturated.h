#pragma once
#include <limits>

namespace ffmpeg_utils {

// Rounds the number down to a T. Returns 0 for negative numbers and NaN, and the largest T for numbers that are too
// large. Files can claim any length and size, even infinity and NaN, for which a plain cast is undefined behavior.
template <class T>
constexpr T saturated(double number) {
  constexpr T most = std::numeric_limits<T>::max();
  if (!(number > 0)) return 0;
  return number < static_cast<double>(most) ? static_cast<T>(number) : most;
}

}  // namespace ffmpeg_utils
