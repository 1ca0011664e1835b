#pragma once
// Bytes received and not yet used. Taking some from the front is cheap.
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
  void release() { *this = {}; }  // its memory too

  // Room for more at the end; added() tells how much of it was used.
  char* make_room(size_t room) {
    bytes_.erase(0, std::exchange(taken_, 0));
    size_ = bytes_.size();
    bytes_.resize_and_overwrite(size_ + room, [](char*, size_t size) { return size; });
    return bytes_.data() + size_;
  }
  void added(size_t count) { bytes_.resize(size_ + count); }

 private:
  std::string bytes_;
  size_t taken_ = 0, size_ = 0;  // size_: before the room
};

}  // namespace http
