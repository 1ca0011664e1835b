#pragma once
// A buffer of bytes that were received but not used yet. Taking some from the front is cheap.
#include <string>
#include <string_view>

namespace http {

class Buffer {
 public:
  Buffer() = default;
  explicit Buffer(std::string bytes) : bytes_(std::move(bytes)) {}

  std::string_view view() const { return std::string_view(bytes_).substr(taken_); }
  bool empty() const { return taken_ == bytes_.size(); }
  void take(size_t count) { taken_ += count; }
  void clear() { taken_ = bytes_.size(); }
  void release() { *this = {}; }  // frees the memory, too

  // Returns space for more bytes at the end. Afterwards, call added() with the number of bytes written there.
  char* make_room(size_t room) {
    bytes_.erase(0, std::exchange(taken_, 0));
    size_ = bytes_.size();
    bytes_.resize_and_overwrite(size_ + room, [](char*, size_t size) { return size; });
    return bytes_.data() + size_;
  }
  void added(size_t count) { bytes_.resize(size_ + count); }

 private:
  std::string bytes_;
  size_t taken_ = 0, size_ = 0;  // size_ doesn't include the space from make_room()
};

}  // namespace http
