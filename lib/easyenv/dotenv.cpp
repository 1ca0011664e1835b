/*
 * Parses KEY=value files into the process environment and finds such files by walking up from the
 * working directory. load_dotenv() reads line by line: parse_dotenv_line() splits a line at its
 * first '=', checks the key and hands the value to the quoted or the unquoted parser. Errors pass
 * upwards as text, and load_dotenv() adds the file and line number.
 */
#include "lib/easyenv/dotenv.h"

#include <fstream>

static constexpr std::string_view blanks = " \t\r";

static std::string_view trim_start(std::string_view text) {
  // If the text is all blanks, the search returns npos. Without std::min, substr() would throw
  // instead of returning an empty text.
  return text.substr(std::min(text.find_first_not_of(blanks), text.size()));
}
// For a text of blanks only, npos + 1 wraps around to 0, so the result is empty.
static std::string_view trim_end(std::string_view text) { return text.substr(0, text.find_last_not_of(blanks) + 1); }

static bool is_key(std::string_view text) {
  // The parameter is unsigned because std::isalnum() is undefined for negative values, which bytes
  // above 127 can be as plain char.
  auto is_allowed = [](unsigned char c) { return std::isalnum(c) || c == '_' || c == '.'; };
  return !text.empty() && !std::isdigit(static_cast<unsigned char>(text[0])) && std::ranges::all_of(text, is_allowed);
}

static char unescape(char c) {
  switch (c) {
    case 'n': return '\n';
    case 'r': return '\r';
    case 't': return '\t';
    default: return c;
  }
}

// In double quotes a backslash escapes the next character; in single quotes nothing is special.
static Result<std::string> parse_quoted(std::string_view text) {
  // The caller must pass a text that starts with a quote.
  char quote = text[0];
  std::string value;
  for (size_t i = 1; i < text.size(); ++i) {
    if (text[i] == quote) {
      auto rest = trim_start(text.substr(i + 1));
      if (!rest.empty() && rest[0] != '#') return fail("unexpected text after the closing quote");
      return value;
    }
    // Taking the escaped character here, with ++i, keeps \" from ending the value.
    if (quote == '"' && text[i] == '\\' && i + 1 < text.size()) value += unescape(text[++i]);
    else value += text[i];
  }
  return fail("the closing quote is missing");
}

static std::string_view parse_unquoted(std::string_view text) {
  // A '#' starts a comment only at the start or after a blank, so "x=1#y" is kept whole.
  for (size_t i = 0; i < text.size(); ++i)
    if (text[i] == '#' && (i == 0 || blanks.contains(text[i - 1]))) return trim_end(text.substr(0, i));
  return trim_end(text);
}

Result<std::optional<DotenvEntry>> parse_dotenv_line(std::string_view line) {
  line = trim_start(line);
  if (line.empty() || line[0] == '#') return std::nullopt;
  auto equals = line.find('=');
  if (equals == line.npos) return fail("the '=' is missing");
  auto key = trim_end(line.substr(0, equals));
  // Both prefixes have 7 characters; further blanks after them are trimmed.
  if (key.starts_with("export ") || key.starts_with("export\t")) key = trim_start(key.substr(7));
  if (!is_key(key)) return fail("the variable's name is invalid");
  auto value = trim_start(line.substr(equals + 1));
  bool is_quoted = value.starts_with('"') || value.starts_with('\'');
  std::string text = is_quoted ? TRY(parse_quoted(value)) : std::string(parse_unquoted(value));
  return DotenvEntry{std::string(key), std::move(text)};
}

Result<void> load_dotenv(const std::filesystem::path& file) {
  std::ifstream lines(file);
  if (!lines) return fail(fmt::format("{}: {}", file.string(), strerror(errno)));
  std::string line;
  for (size_t number = 1; std::getline(lines, line); ++number) {
    auto entry = parse_dotenv_line(line);
    if (!entry)  // without the line itself, which may hold a secret
      return fail(fmt::format("{}, line {}: {}", file.string(), number, entry.error().message()));
    // Without overwriting, the process environment wins over the file, and the first of two lines
    // with the same key wins. Blank lines and comments have no entry.
    if (*entry) setenv((*entry)->key.c_str(), (*entry)->value.c_str(), /*overwrite=*/0);
  }
  // The loop ends both at the end of the file and at a read error; bad() tells them apart.
  if (lines.bad()) return fail(fmt::format("{}: {}", file.string(), strerror(errno)));
  return {};
}

std::optional<std::filesystem::path> find_upwards(std::string_view name,
                                                  const std::function<bool(const std::filesystem::path&)>& is_wanted) {
  std::error_code error;
  for (auto folder = std::filesystem::current_path(error); !folder.empty(); folder = folder.parent_path()) {
    if (is_wanted(folder / name)) return folder / name;
    // The root folder is its own parent, so without this check the loop would never end.
    if (folder == folder.parent_path()) break;
  }
  return std::nullopt;
}

std::optional<std::filesystem::path> find_file_upwards(std::string_view name) {
  return find_upwards(name, [](const auto& path) {
    // The overload with an error code doesn't throw, so a path that can't be examined counts as
    // not found.
    std::error_code error;
    return std::filesystem::is_regular_file(path, error);
  });
}

Result<void> load_dotenv_found_upwards(std::string_view file_name) {
  auto file = find_file_upwards(file_name);
  if (!file) return fail(fmt::format("no file {} found in the current directory or above it", file_name));
  return load_dotenv(*file);
}
