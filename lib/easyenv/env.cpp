#include "lib/easyenv/env.h"

#include "lib/easyenv/variable.h"
#include "lib/text/utf8.h"

std::optional<std::string> read_variable(const char* name) {
  const char* value = std::getenv(name);
  if (!value || !is_utf8(value)) return std::nullopt;
  return value;
}

std::string EnvError::display() const {
  switch (kind) {
    case Kind::NotUnicode: return "\"EnvError::NotUnicode\"";
    case Kind::ParseError: return "\"EnvError::ParseError\"";
    case Kind::RequiredNotPresent: break;
  }
  return fmt::format(R"(
EnvError::RequiredNotPresent: the following environment variable was not present:

    ---> "{}"

In development, set it in the program's configuration files (*.development.env, *.development-secrets.env).
In production, set it in the settings of the cluster.)",
                     detail);
}
