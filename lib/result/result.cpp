/*
 * Writes an error's message and then its causes, from the nearest to the deepest.
 */
#include "lib/result/result.h"

std::string Error::debug() const {
  std::string text = message_;
  if (cause_) text += "\n\nCaused by:";
  for (const Error* error = cause(); error; error = error->cause()) text += "\n    " + error->message();
  return text;
}
