#include "lib/random/random.h"

#include <sys/random.h>

#include "lib/log/log.h"

// Each thread fetches random bytes in advance, because the system call takes most of the time. Bytes that were returned
// are erased. A forked child process would repeat the bytes of its parent, but our child processes start another
// program at once.
void fill_random(std::span<unsigned char> bytes) {
  static constexpr size_t most = 256;  // the system returns up to this many at once, without interruption
  static thread_local std::array<unsigned char, most> stock;
  static thread_local size_t left = 0;
  for (unsigned char& byte : bytes) {
    if (left == 0) {
      if (getrandom(stock.data(), most, 0) != most) {
        log_error("The operating system returned no random bytes.");
        std::abort();  // secrets would not be safe without them
      }
      left = most;
    }
    byte = std::exchange(stock[--left], 0);
  }
}

uint64_t random_below(uint64_t bound) {
  uint64_t largest = UINT64_MAX - UINT64_MAX % bound;  // numbers from here on would make some remainders more likely
  uint64_t number;
  do fill_random({reinterpret_cast<unsigned char*>(&number), sizeof number});
  while (number >= largest);
  return number % bound;
}

std::string random_characters(std::string_view alphabet, size_t count) {
  const size_t largest = 256 - 256 % alphabet.size();
  std::array<unsigned char, 64> bytes;
  std::string text;
  text.reserve(count);
  while (text.size() < count) {
    std::span drawn(bytes.data(), std::min(bytes.size(), count - text.size()));
    fill_random(drawn);
    for (unsigned char byte : drawn)
      if (byte < largest) text += alphabet[byte % alphabet.size()];
  }
  return text;
}

std::string crockford_entropy_lower(size_t count) { return random_characters(crockford_lower, count); }

std::string generate_random_uuid() {
  std::array<unsigned char, 16> bytes;
  fill_random(bytes);
  bytes[6] = (bytes[6] & 0x0f) | 0x40;
  bytes[8] = (bytes[8] & 0x3f) | 0x80;
  std::string text;
  for (size_t i = 0; i < bytes.size(); ++i) {
    if (i == 4 || i == 6 || i == 8 || i == 10) text += '-';
    text += fmt::format("{:02x}", bytes[i]);
  }
  return text;
}
