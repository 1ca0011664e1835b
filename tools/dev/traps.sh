# Two faults that build without a warning. ./dev test and ./dev lint look for them first.

refuse_traps() {
  local found=0
  report "$(records_of_one_name)" \
    "Two records of the server have the same name. The linker keeps the fields of only one of them, for both.
Give the new one a name of its own:" || found=1
  report "$(files_with_try_in_braces)" \
    "A TRY stands behind another value in braces or in a lambda's captures. When it returns, that value leaks.
Write 'auto name = TRY(...);' on a line before, and use the name, in:" || found=1
  return "$found"
}

# report FINDINGS ADVICE: fails when there are findings.
report() {
  [[ -n $1 ]] || return 0
  printf '%s\n%s\n' "$2" "$1" >&2
  return 1
}

# The server's handlers declare their records in the global namespace, and reflect::type_of<T> is linked by T's name.
records_of_one_name() {
  local server=(service/web/lumora_web service/plugins service/media_storage ':!*_test.cpp') name
  for name in $(git grep --untracked -hoP '^(struct|class|enum class) \K\w+(?= (\{|:))' -- "${server[@]}" | sort | uniq -d); do
    git grep --untracked -nP "^(struct|class|enum class) $name (\{|:)" -- "${server[@]}"
  done
}

# R(a, TRY(...)) on a plain struct leaks as well, but looks like the call of a function, which is safe.
files_with_try_in_braces() {
  local braces='(?:[\w>(]|= |, |return )\{(?:[^{};]|\{[^{};]*\})*,[^{};]*\bTRY\('
  local captures='\[[^][{};]*,[^][{};]* = TRY\('
  sources | xargs -0 grep -sPzl "$braces|$captures"
}
