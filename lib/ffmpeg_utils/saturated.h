#pragma once
#include <limits>

namespace ffmpeg_utils {

// The whole number below, or the nearest that the type has. Files claim any length and size, also infinite ones and
// what is no number, and for those a plain cast does anything.
template <class T>
constexpr T saturated(double number) {
  constexpr T most = std::numeric_limits<T>::max();
  if (!(number > 0)) return 0;
  return number < static_cast<double>(most) ? static_cast<T>(number) : most;
}

}  // namespace ffmpeg_utils
