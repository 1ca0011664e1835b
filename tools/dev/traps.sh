# A fault that builds without a warning. ./dev test and ./dev lint look for it first.

refuse_traps() {
  local found
  found=$(files_with_try_in_braces) || true
  [[ -z $found ]] || die "A TRY stands behind another value in braces or in a lambda's captures. When it returns, that value leaks.
Write 'auto name = TRY(...);' on a line before, and use the name, in:
$found"
}

# R(a, TRY(...)) on a plain struct leaks as well, but looks like the call of a function, which is safe.
files_with_try_in_braces() {
  local braces='(?:[\w>(]|= |, |return )\{(?:[^{};]|\{[^{};]*\})*,[^{};]*\bTRY\('
  local captures='\[[^][{};]*,[^][{};]* = TRY\('
  sources | xargs -0 grep -sPzl "$braces|$captures"
}
