/*
 * Searches an error's message, then that of each cause in turn, and returns the first match,
 * optionally two names joined by "::".
 */
#include "lib/pager/notification_details.h"

#include <re2/re2.h>

std::optional<std::string> try_error_name(const Error& error) {
  static const RE2 name("([A-Z][0-9a-z]+(?:[A-Z][0-9a-z]+)*(?:::[A-Z][0-9a-z]+(?:[A-Z][0-9a-z]+)*)?)");
  std::string found;
  for (const Error* cause = &error; cause; cause = cause->cause())
    if (RE2::PartialMatch(cause->message(), name, &found)) return found;
  return std::nullopt;
}
