// Decodes images and archives for the other programs, which ask it through lib/decoders/decoders.h. The files are
// untrusted, and the program is killed if it needs too much memory or time. So it must not hold anything that could be
// lost.
#include <poll.h>
#include <unistd.h>

#include <iostream>
#include <thread>

#include "lib/decoders/decoder/operations.h"

using Question = std::vector<std::string>;

static constexpr struct {
  std::string_view name;
  Result<std::string> (*answer)(const Question& question);
} questions[] = {
    {"look", [](const Question& question) { return read_picture_header(question.at(1)); }},
    {"decode", [](const Question& question) { return decode_picture(question.at(1)); }},
    {"write_png", [](const Question& question) { return write_png(question.at(1), question.at(2)); }},
    {"unpack", [](const Question& question) { return unpack_archive(std::span(question).subspan(1)); }},
};

static Question read_question() {
  Question question;
  for (std::string part; std::getline(std::cin, part, '\0') && !part.empty();) question.push_back(part);
  return question;
}

static void say(std::string_view text) { std::cout << text << '\0' << std::flush; }

// Exits as soon as the parent process has closed the connection, even while a question is being answered.
static void exit_when_parent_disconnects() {
  pollfd answers{STDOUT_FILENO, 0, 0};
  while (poll(&answers, 1, -1) <= 0);
  _exit(0);
}

int main() {
  std::thread(exit_when_parent_disconnects).detach();
  if (auto ready = prepare_for_pictures(); !ready) return 1;
  say("");
  for (Question question; !(question = read_question()).empty();) {
    auto known = std::ranges::find(questions, question[0], &std::remove_cvref_t<decltype(questions[0])>::name);
    auto answer = known->answer(question);
    say(answer ? *answer : "!" + answer.error().display());
  }
}
