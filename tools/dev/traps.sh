# Finds mistakes that compile without a warning. ./dev test and ./dev lint check for them first.

refuse_traps() {
  local found
  found=$(files_with_try_in_braces) || true
  [[ -z $found ]] || die "In these files, a TRY follows another value in braces or in a lambda's captures. If the TRY returns, that value leaks:
$found
Write 'auto name = TRY(...);' on the line before, and use the name instead."
  found=$(files_with_texts_as_hashed_keys) || true
  [[ -z $found ]] || die "In these files, the keys of an unordered container are not numbers:
$found
Use std::map or std::set instead."
}

# This doesn't find R(a, TRY(...)) for a plain struct, which leaks as well, because it looks like a function call, which
# is safe.
files_with_try_in_braces() {
  local braces='(?:[\w>(]|= |, |return )\{(?:[^{};]|\{[^{};]*\})*,[^{};]*\bTRY\('
  local captures='\[[^][{};]*,[^][{};]* = TRY\('
  sources | xargs -0 grep -sPzl "$braces|$captures"
}

# std::hash uses no secret, so an attacker can compute many texts with the same hash. A single lookup then takes
# seconds.
files_with_texts_as_hashed_keys() {
  sources | xargs -0 grep -sPzl 'unordered_\w+<\s*(?!(?:const char\*|u?int\d+_t|char32_t|size_t)\s*[,>])'
}
