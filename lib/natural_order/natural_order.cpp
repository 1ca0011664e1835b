#include "lib/natural_order/natural_order.h"

#include <unicode/translit.h>
#include <unicode/uchar.h>
#include <unicode/utf8.h>

namespace {

constexpr UChar32 end_of_text = -1;

bool is_ascii_digit(UChar32 c) { return c >= '0' && c <= '9'; }

bool is_alphanumeric(UChar32 c) {
  return u_hasBinaryProperty(c, UCHAR_ALPHABETIC) || (U_GET_GC_MASK(c) & U_GC_N_MASK) != 0;
}

// Returns "e" for é, "ss" for ß, and "zhong" for 中. Returns the character itself if ASCII has nothing similar.
icu::UnicodeString transliterate(UChar32 c) {
  static std::mutex mutex;
  static std::map<UChar32, icu::UnicodeString> known;
  static const std::unique_ptr<icu::Transliterator> to_ascii = [] {
    auto status = U_ZERO_ERROR;
    return std::unique_ptr<icu::Transliterator>(icu::Transliterator::createInstance(
        "Any-Latin; Latin-ASCII; Lower; [^\\u0000-\\u007F] Remove", UTRANS_FORWARD, status));
  }();
  std::lock_guard lock(mutex);
  auto [place, is_new] = known.try_emplace(c, c);
  if (is_new) to_ascii->transliterate(place->second);
  if (place->second.isEmpty()) place->second = c;
  return place->second;
}

// Iterates over the characters of a text, in the form in which they are compared.
class ComparedText {
 public:
  explicit ComparedText(std::string_view text) : text_(text) { advance(); }

  UChar32 current() const { return current_; }

  void advance() {
    if (position_ < pending_.length()) {
      current_ = pending_.char32At(position_);
      position_ += U16_LENGTH(current_);
      return;
    }
    do {
      if (next_ == static_cast<int32_t>(text_.size())) {
        current_ = end_of_text;
        return;
      }
      U8_NEXT_OR_FFFD(text_.data(), next_, static_cast<int32_t>(text_.size()), current_);
    } while (current_ >= 0x300 && current_ <= 0x36F);  // combining marks
    if (current_ >= 'A' && current_ <= 'Z') current_ += 'a' - 'A';
    if (current_ < 0x80 || !is_alphanumeric(current_)) return;
    pending_ = transliterate(current_);
    position_ = 0;
    advance();
  }

 private:
  std::string_view text_;
  int32_t next_ = 0;
  icu::UnicodeString pending_;  // the transliteration of one character
  int32_t position_ = 0;
  UChar32 current_ = end_of_text;
};

// Compares and skips a run of digits in both texts. The longer run is greater. If their lengths are the same, the first
// different digit decides.
std::strong_ordering compare_numbers(ComparedText& a, ComparedText& b) {
  auto order = std::strong_ordering::equal;
  while (is_ascii_digit(a.current()) && is_ascii_digit(b.current())) {
    if (order == 0) order = a.current() <=> b.current();
    a.advance();
    b.advance();
  }
  if (is_ascii_digit(a.current())) return std::strong_ordering::greater;
  if (is_ascii_digit(b.current())) return std::strong_ordering::less;
  return order;
}

std::strong_ordering compare_characters(UChar32 a, UChar32 b) {
  if (a == b || a == end_of_text || b == end_of_text) return a <=> b;
  if (auto order = is_alphanumeric(a) <=> is_alphanumeric(b); order != 0) return order;
  return a <=> b;
}

}  // namespace

std::strong_ordering natural_order(std::string_view a, std::string_view b) {
  ComparedText left(a), right(b);
  while (left.current() != end_of_text || right.current() != end_of_text) {
    if (is_ascii_digit(left.current()) && is_ascii_digit(right.current())) {
      if (auto order = compare_numbers(left, right); order != 0) return order;
      continue;
    }
    if (auto order = compare_characters(left.current(), right.current()); order != 0) return order;
    left.advance();
    right.advance();
  }
  return a <=> b;
}
