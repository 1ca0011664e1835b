#include "lib/log/log.h"

#include <fcntl.h>
#include <poll.h>
#include <pthread.h>
#include <unistd.h>

#include <climits>
#include <shared_mutex>
#include <unordered_map>

#include "lib/log/line_format.h"
#include "lib/log/quota_scope.h"
#include "lib/runtime/runtime.h"
#include "lib/text/text.h"
#include "lib/time/time.h"

namespace logging {

namespace {

constexpr std::string_view level_names[] = {"ERROR", "WARN", "INFO", "DEBUG", "TRACE"};

struct Filter {
  std::vector<std::pair<std::string, int>> rules;  // the longest matching target decides
  int otherwise = int(LogLevel::Info);
  int highest = int(LogLevel::Info);
};

std::shared_mutex filter_mutex;
// Never destroyed, like the map in target_of(), because some threads still run and log after main() has returned.
Filter& filter() {
  static auto& filter = *new Filter;
  return filter;
}
std::atomic<bool> coloured = isatty(STDERR_FILENO) == 1;
std::atomic<LineFormat> own_line_format = nullptr;

// Short lines share this lock, and a long one excludes them. Unlike std::shared_mutex, it admits no more readers while
// a writer waits. Otherwise, a long line might never get its turn while other threads write short ones.
pthread_rwlock_t output_lock = PTHREAD_RWLOCK_WRITER_NONRECURSIVE_INITIALIZER_NP;
// Lock this before you lock output_lock for a long line. So only one long line waits there at a time, and short lines
// get their turn after it.
std::mutex long_line_mutex;

// Opens /dev/null for each standard stream that is closed. Otherwise, the next file or connection would get the number
// of standard error, and the log would be written into it. So this runs before all other constructors.
[[gnu::constructor(101)]] void open_closed_standard_streams() {
  int lowest_free;
  while ((lowest_free = open("/dev/null", O_RDWR)) >= 0 && lowest_free <= STDERR_FILENO);
  if (lowest_free >= 0) close(lowest_free);
}

std::optional<int> parse_level(std::string_view text) {
  constexpr std::string_view names[] = {"off", "error", "warn", "info", "debug", "trace"};
  for (int i = 0; i < 6; ++i)
    if (std::ranges::equal(text, names[i], [](char a, char b) { return std::tolower(a) == b; })) return i - 1;
  return std::nullopt;
}

void add_rule(Filter& into, std::string_view rule) {
  auto equals = rule.find('=');
  if (equals != rule.npos) {
    if (auto level = parse_level(rule.substr(equals + 1))) into.rules.emplace_back(rule.substr(0, equals), *level);
  } else if (auto level = parse_level(rule)) {
    into.otherwise = *level;
  } else if (!rule.empty()) {
    into.rules.emplace_back(rule, int(LogLevel::Trace));
  }
}

// Folders that contain modules, but aren't part of a module's path.
constexpr std::string_view roots[] = {"schema/database/",
                                      "schema/public/",
                                      "schema/buckets/",
                                      "schema/",
                                      "service/web/",
                                      "service/job/deprecated/",
                                      "service/job/",
                                      "service/plugins/",
                                      "service/",
                                      "lib/deprecated/",
                                      "lib/",
                                      "api_clients/zentile/",
                                      "api_clients/",
                                      "cli/production/",
                                      "tools/servers/"};

std::string module_path(std::string_view file) {
  while (file.starts_with("../") || file.starts_with("./")) file.remove_prefix(file.find('/') + 1);
  for (auto root : roots)
    if (file.starts_with(root)) {
      file.remove_prefix(root.size());
      break;
    }
  file = file.substr(0, file.rfind('.'));
  if (file.ends_with("/main")) file = file.substr(0, file.rfind('/'));  // it is named after its program
  std::string path;
  for (char c : file) path += c == '/' ? std::string("::") : std::string(1, c == '-' ? '_' : c);
  return path;
}

}  // namespace

void set_filter(std::string_view text) {
  Filter next;
  while (!text.empty()) {
    auto comma = std::min(text.find(','), text.size());
    add_rule(next, text.substr(0, comma));
    text.remove_prefix(std::min(comma + 1, text.size()));
  }
  std::ranges::stable_sort(next.rules, [](auto& a, auto& b) { return a.first.size() > b.first.size(); });
  next.highest = next.otherwise;
  for (auto& [target, level] : next.rules) next.highest = std::max(next.highest, level);
  std::unique_lock lock(filter_mutex);
  filter() = std::move(next);
}

void set_style(std::string_view style) {
  coloured = style == "always" || (style != "never" && isatty(STDERR_FILENO) == 1);
}

void set_line_format(LineFormat format) { own_line_format = format; }

bool is_enabled(LogLevel level, std::string_view target) {
  std::shared_lock lock(filter_mutex);
  const auto& [rules, otherwise, highest] = filter();
  if (int(level) > highest) return false;
  for (auto& [start, allowed] : rules)
    if (target.starts_with(start)) return int(level) <= allowed;
  return int(level) <= otherwise;
}

std::string_view target_of(const char* file) {
  static std::shared_mutex mutex;
  // The keys are the addresses of the file names, because each name has only one address, or a few.
  static auto& known = *new std::unordered_map<const char*, std::string>;
  {
    std::shared_lock lock(mutex);
    if (auto found = known.find(file); found != known.end()) return found->second;
  }
  std::unique_lock lock(mutex);
  return known.try_emplace(file, module_path(file)).first->second;
}

static std::string usual_line(LogLevel level, std::string_view target, std::string_view message) {
  constexpr std::string_view colours[] = {"\x1b[1;31m", "\x1b[33m", "\x1b[32m", "\x1b[34m", "\x1b[36m"};
  auto name = level_names[int(level)];
  const auto& trace_id = runtime::task_values().trace_id;
  return fmt::format("[{} {}{}{} {}{}{}] {}\n", format_rfc3339(utc_now()), coloured ? colours[int(level)] : "", name,
                     coloured ? "\x1b[0m" : "", target, trace_id.empty() ? "" : " ", trace_id, message);
}

// Escapes line breaks and control characters. Messages contain untrusted text, which must not be able to add lines to
// the log, or to control the terminal of its reader.
static std::string on_one_line(std::string_view message) {
  constexpr std::pair<std::string_view, std::string_view> line_ends[] = {
      {"\n", "\\n"}, {"\r", "\\r"}, {"\u2028", "\\u{2028}"}, {"\u2029", "\\u{2029}"}};
  auto is_plain = [](char c) { return c == '\t' || (c >= ' ' && c <= '~'); };
  std::string line;
  while (true) {
    size_t plain = std::ranges::find_if_not(message, is_plain) - message.begin();
    line += message.substr(0, plain);
    message.remove_prefix(plain);
    if (message.empty()) return line;
    // Some terminals also obey the controls from U+0080 to U+009F. In UTF-8, their second byte is their number.
    if (auto character = message.substr(0, 2); character >= "\u0080" && character <= "\u009f") {
      line += fmt::format("\\u{{{:x}}}", static_cast<unsigned char>(character[1]));
      message.remove_prefix(2);
      continue;
    }
    auto end = std::ranges::find_if(line_ends, [&](const auto& end) { return message.starts_with(end.first); });
    auto byte = static_cast<unsigned char>(message[0]);
    if (end != std::end(line_ends)) line += end->second;
    else if (byte < 0x80) line += fmt::format("\\u{{{:x}}}", byte);
    else line += message[0];
    message.remove_prefix(end == std::end(line_ends) ? 1 : end->first.size());
  }
}

// Writes a line without other lines in between. The kernel only guarantees this for up to PIPE_BUF bytes, so a longer
// line is written while no other thread writes.
static void write_in_one_piece(std::string_view line) {
  std::unique_lock turn(long_line_mutex, std::defer_lock);
  if (line.size() <= PIPE_BUF) {
    pthread_rwlock_rdlock(&output_lock);
  } else {
    turn.lock();
    pthread_rwlock_wrlock(&output_lock);
  }
  const size_t whole = line.size();
  while (!line.empty()) {
    auto written = ::write(STDERR_FILENO, line.data(), line.size());
    if (written > 0) {
      line.remove_prefix(written);
    } else if (written < 0 && errno == EAGAIN && line.size() < whole) {
      // Another process has made the pipe non-blocking. If it is full, lines are left out, but one that has begun is
      // finished, unless the reader has stopped.
      pollfd reader{STDERR_FILENO, POLLOUT, 0};
      if (poll(&reader, 1, 1000) == 0) break;
    } else if (written == 0 || errno != EINTR) {
      break;  // there is no reader any more, or the disk is full
    }
  }
  pthread_rwlock_unlock(&output_lock);
}

static size_t write_line(LogLevel level, std::string_view target, std::string_view text) {
  LineFormat own = own_line_format;
  auto line = own ? own(level_names[int(level)], text) : usual_line(level, target, text);
  write_in_one_piece(line);
  return line.size();
}

// Counts what all tasks of one request or job have logged.
class Quota {
 public:
  struct Usage {
    std::atomic<size_t> lines = 0, bytes = 0;
    std::atomic<bool> is_used_up = false;

    bool has_room() {
      constexpr size_t most_lines = 1000, most_bytes = 1 << 20;
      return lines++ < most_lines && bytes < most_bytes;
    }
  };
  Usage& of(LogLevel level) { return level == LogLevel::Error ? errors_ : others_; }

 private:
  Usage errors_, others_;
};

QuotaScope::QuotaScope() : outer_(std::exchange(runtime::task_values().log_quota, std::make_shared<Quota>())) {}

QuotaScope::~QuotaScope() { runtime::task_values().log_quota = std::move(outer_); }

// Returns null if there is no limit.
static Quota::Usage* usage_of_this_work(LogLevel level) {
  const auto& quota = runtime::task_values().log_quota;
  return quota ? &quota->of(level) : nullptr;
}

void write(LogLevel level, std::string_view target, std::string_view message) {
  constexpr size_t longest = 16 << 10;
  auto* usage = usage_of_this_work(level);
  if (usage && !usage->has_room()) {
    if (!usage->is_used_up.exchange(true))
      write_line(level, target, "Omitting further log lines because this request or job has logged too much.");
    return;
  }
  auto shown = truncate_bytes(message, longest);
  auto text = on_one_line(shown);
  if (shown.size() < message.size()) text += fmt::format("\u2026 and {} bytes more", message.size() - shown.size());
  auto written = write_line(level, target, text);
  if (usage) usage->bytes += written;
}

void write_formatted(LogLevel level, const char* file, fmt::string_view format, fmt::format_args arguments) {
  auto* usage = usage_of_this_work(level);
  if (usage && usage->is_used_up) return;
  auto target = target_of(file);
  if (is_enabled(level, target)) write(level, target, fmt::vformat(format, arguments));
}

}  // namespace logging
