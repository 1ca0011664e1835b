#include "lib/markdown/parsing_steps.h"

#include <algorithm>

namespace {

// The factors in this file are nanoseconds, rounded up. They were measured by timing the parser with texts that are
// made to be slow, such as those in markdown_test.cpp.

// The parser keeps several records per bracket, entity and list level, so this limits its memory, too.
constexpr uint64_t steps_of_a_mark = 200;

// Estimates the parser's work within a paragraph. For each link, the parser searches all lines of the paragraph. If the
// text has references, it reads everything between two brackets as a label. From each closing tilde, it may go back to
// the first one.
struct Paragraph {
  uint64_t steps_of_a_label_byte = 0;
  uint64_t lines = 0;
  uint64_t since_first_bracket = 0;
  uint64_t since_open_bracket = 0;  // 0 unless the next "]" is sure to close it
  uint64_t marks_since_first_tilde = 0;

  uint64_t tilde_steps(char before, char c) {
    if (c == '~' || (marks_since_first_tilde && std::string_view("*_`[]\\&;").contains(c))) ++marks_since_first_tilde;
    bool may_close = c == '~' && before != '~' && before != ' ';
    return may_close ? 2 * marks_since_first_tilde : 0;
  }

  uint64_t bracket_steps(char before, char c) {
    if (since_first_bracket || c == '[') ++since_first_bracket;
    if (since_open_bracket) ++since_open_bracket;
    uint64_t label = since_open_bracket ? since_open_bracket : since_first_bracket;
    if (c == '[' || c == ']' || c == '`') since_open_bracket = c == '[' && before != '\\';
    return c == ']' ? 2 * lines + label * steps_of_a_label_byte : 0;
  }
};

std::string_view take_line(std::string_view& text) {
  auto line = text.substr(0, text.find_first_of("\r\n"));
  text.remove_prefix(line.size());
  if (!text.empty()) text.remove_prefix(text.starts_with("\r\n") ? 2 : 1);
  return line;
}

bool is_blank(std::string_view text) { return text.find_first_not_of(" \t") == text.npos; }

bool surely_ends_paragraph(std::string_view line) {
  bool has_bullet = line.starts_with("- ") || line.starts_with("* ") || line.starts_with("+ ");
  return has_bullet ? !is_blank(line.substr(2)) : is_blank(line);
}

}  // namespace

uint64_t parsing_steps(std::string_view markdown) {
  uint64_t steps = 0, deepest_list = 0;  // every line is compared with each open list
  const Paragraph fresh{.steps_of_a_label_byte = markdown.contains("]:") ? 10u : 0u};
  auto paragraph = fresh;
  while (!markdown.empty()) {
    auto line = take_line(markdown);
    if (surely_ends_paragraph(line)) paragraph = fresh;
    ++paragraph.lines;
    deepest_list =
        std::max<uint64_t>(deepest_list, std::min(line.find_first_not_of(" \t-*+.)0123456789"), line.size()));
    steps += deepest_list;
    char before = '\n';
    for (char c : line) {
      steps += paragraph.bracket_steps(before, c) + paragraph.tilde_steps(before, c);
      if (c == '[' || c == ']' || c == '&') steps += steps_of_a_mark;
      before = c;
    }
  }
  return steps + deepest_list * steps_of_a_mark;
}
