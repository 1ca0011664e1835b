#pragma once
// log_info("Loaded {} keys.", count) writes one line to standard error:
//
//   [2024-05-01T12:00:00Z INFO mysql_queries::queries::wallets::refund trace_...] Loaded 3 keys.
//
// Its target, mysql_queries::..., is derived from the path of the source file.
#include <fmt/format.h>

#include <source_location>
#include <string>
#include <string_view>

enum class LogLevel : uint8_t { Error, Warn, Info, Debug, Trace };

namespace logging {

// Sets what is logged, such as "info,mysql=warn,lumora_web::threads=off": a general level, and other levels for targets
// that start with a name.
void set_filter(std::string_view filter);
// Sets whether to use colours: "always", "never", or otherwise only on a terminal.
void set_style(std::string_view style);
bool is_enabled(LogLevel level, std::string_view target);
void write(LogLevel level, std::string_view target, std::string_view message);
// Returns the target of a source file: "lumora_web::http_server::serve" for
// service/web/lumora_web/http_server/serve.cpp.
std::string_view target_of(const char* file);

template <class... A>
struct Format {
  fmt::format_string<A...> text;
  std::source_location where;
  template <class S>
  consteval Format(const S& text, std::source_location where = std::source_location::current())
      : text(text), where(where) {}
};

void write_formatted(LogLevel level, const char* file, fmt::string_view format, fmt::format_args arguments);

}  // namespace logging

template <class... A>
using LogFormat = logging::Format<std::type_identity_t<A>...>;

template <class... A>
void log_error(LogFormat<A...> format, A&&... arguments) {
  logging::write_formatted(LogLevel::Error, format.where.file_name(), format.text, fmt::make_format_args(arguments...));
}
template <class... A>
void log_warn(LogFormat<A...> format, A&&... arguments) {
  logging::write_formatted(LogLevel::Warn, format.where.file_name(), format.text, fmt::make_format_args(arguments...));
}
template <class... A>
void log_info(LogFormat<A...> format, A&&... arguments) {
  logging::write_formatted(LogLevel::Info, format.where.file_name(), format.text, fmt::make_format_args(arguments...));
}
template <class... A>
void log_debug(LogFormat<A...> format, A&&... arguments) {
  logging::write_formatted(LogLevel::Debug, format.where.file_name(), format.text, fmt::make_format_args(arguments...));
}
