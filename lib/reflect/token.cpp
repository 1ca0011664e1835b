/*
 * Draws the random part of a token and rejects draws that contain a listed word. draw_token()
 * picks the alphabet, draws, and repeats while entropy_is_safe() objects. The prefix is added last
 * and isn't checked.
 */
#include "lib/reflect/token.h"

#include "lib/random/random.h"
#include "lib/text/text.h"

// Spelled as they can appear in a token, with 0, 1, 3, 4 and 5 for o, i, e, a and s.
static constexpr std::string_view offensive[] = {
    "ass", "a5s", "as5", "a55",  "4ss",  "4s5",  "45s",  "455",  "fag",  "f4g",  "sex",  "s3x", "5ex",
    "53x", "kkk", "jap", "j4p",  "gay",  "g4y",  "cnt",  "fck",  "fvk",  "cvm",  "gyp",  "pee", "p33",
    "kys", "ky5", "wtf", "jew",  "j3w",  "sht",  "5ht",  "dck",  "d1k",  "bch",  "ngr",  "n1g", "vag",
    "v4g", "666", "c0k", "c0c",  "t1t",  "h0e",  "h03",  "p00",  "w0p",  "w0g",  "s0b",  "50b", "k1k",
    "n4z", "p1s", "h0m", "rape", "r4pe", "twat", "fvck", "sh1t", "naz1", "c00n", "d1ck", "1488"};
static_assert(std::size(offensive) == 64);

bool entropy_is_safe(std::string_view candidate) {
  auto lower = to_ascii_lower(candidate);
  // Matches anywhere and in either case: "xA5Sx" is rejected for "a5s". Entries in the list must
  // therefore be lowercase.
  return std::ranges::none_of(offensive, [&](std::string_view word) { return lower.find(word) != lower.npos; });
}

static std::string_view characters_of(TokenAlphabet alphabet) {
  switch (alphabet) {
    case TokenAlphabet::Upper: return "0123456789ABCDEFGHJKMNPQRSTVWXYZ";
    case TokenAlphabet::Mixed: return "0123456789ABCDEFGHJKMNPQRSTVWXYZabcdefghjkmnpqrstvwxyz";
    case TokenAlphabet::Lower: break;
  }
  return crockford_lower;
}

std::string draw_token(std::string_view prefix, size_t random, TokenAlphabet alphabet) {
  auto characters = characters_of(alphabet);
  auto drawn = random_characters(characters, random);
  // The limit guarantees an end: after the first draw and 10 more, the last one is used whatever
  // it contains.
  for (int again = 0; again < 10 && !entropy_is_safe(drawn); ++again) drawn = random_characters(characters, random);
  return std::string(prefix) + drawn;
}
