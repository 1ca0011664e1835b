/*
 * Fills the fields of a config from the keys of a YAML file. Reflection supplies the field names,
 * and the type of a field selects the overload that reads its value. Errors are thrown with their
 * position, turned into a Result by load(), and end as a warning and an empty config, so one wrong
 * value discards the whole file. The schedule methods then fill in what was left out.
 */
#include "tools/servers/chime_server/config.h"

#include <yaml-cpp/eventhandler.h>
#include <yaml-cpp/yaml.h>

#include "lib/files/filesys/filesys.h"
#include "lib/log/log.h"
#include "lib/reflect/type.h"
#include "lib/text/parse_number.h"

namespace {

// The handler's methods are pure virtual, so they need bodies although only the parser's result
// matters.
struct IgnoreEvents : YAML::EventHandler {
  void OnDocumentStart(const YAML::Mark&) override {}
  void OnDocumentEnd() override {}
  void OnNull(const YAML::Mark&, YAML::anchor_t) override {}
  void OnAlias(const YAML::Mark&, YAML::anchor_t) override {}
  void OnScalar(const YAML::Mark&, const std::string&, YAML::anchor_t, const std::string&) override {}
  void OnSequenceStart(const YAML::Mark&, const std::string&, YAML::anchor_t, YAML::EmitterStyle::value) override {}
  void OnSequenceEnd() override {}
  void OnMapStart(const YAML::Mark&, const std::string&, YAML::anchor_t, YAML::EmitterStyle::value) override {}
  void OnMapEnd() override {}
};

// Doesn't use YAML::LoadAll, because that returns an endless list of empty documents for a stray comma.
bool is_one_document(const std::string& text) {
  std::istringstream stream(text);
  YAML::Parser parser(stream);
  IgnoreEvents ignore;
  // The first call returns false for an empty file, which is therefore an error, like a second
  // document.
  return parser.HandleNextDocument(ignore) && !parser.HandleNextDocument(ignore);
}

// Throws the YAML library's exceptions, with the position of the error.
class ConfigReader {
 public:
  ConfigReader(std::string text, std::filesystem::path folder) : text_(std::move(text)), folder_(std::move(folder)) {}

  NotifyConfig read() {
    if (!is_one_document(text_)) throw YAML::Exception(YAML::Mark::null_mark(), "expected exactly one document");
    auto document = YAML::Load(text_);
    NotifyConfig config;
    if (document.IsNull()) return config;
    expect(document.IsMap(), document, "a mapping");
    for (const auto& entry : document) read_entry(entry.first, entry.second, config);
    return config;
  }

 private:
  static void expect(bool is_right, const YAML::Node& node, const std::string& wanted) {
    if (!is_right) throw YAML::Exception(node.Mark(), "expected " + wanted);
  }

  void read_entry(const YAML::Node& key, const YAML::Node& value, NotifyConfig& config) {
    // A key that matches no field is ignored without a message.
    boost::pfr::for_each_field(config, [&](auto& field, size_t index) {
      auto name = reflect::type_of<NotifyConfig>().fields[index].name;
      if (key.Scalar() != name) return;
      // Noted even if the value is empty, so a key left empty and then repeated with a value is
      // refused too.
      if (!seen_.insert(name).second) throw YAML::Exception(key.Mark(), fmt::format("duplicate field `{}`", name));
      if (!is_left_empty(key, value)) read_value(value, field);
    });
  }

  // Distinguishes a missing value from one written as null. The library returns null for both, but with different
  // positions.
  bool is_left_empty(const YAML::Node& key, const YAML::Node& value) const {
    // May be the end of the text, where a string yields a zero character, which is none of the
    // three.
    auto position = std::min<size_t>(value.Mark().pos, text_.size());
    // The line is compared as well, because the position of a missing value may be that of later
    // text, such as a key that begins with n.
    bool is_spelled = value.Mark().line == key.Mark().line && std::string_view("~nN").contains(text_[position]);
    return value.IsNull() && !is_spelled;
  }

  std::string resolved(const YAML::Node& path) const {
    expect(path.IsScalar(), path, "a path");
    // An absolute path replaces the folder: in /etc/chime, a.wav becomes /etc/chime/a.wav, but
    // /a.wav stays as it is.
    return folder_ / path.Scalar();
  }

  void read_value(const YAML::Node& value, NotifyConfig::Path& path) const {
    if (!value.IsNull()) path = resolved(value);
  }
  void read_value(const YAML::Node& value, NotifyConfig::Paths& paths) const {
    // Refuses a list written as null, unlike the other two overloads. A list left empty doesn't
    // get here.
    expect(value.IsSequence(), value, "a list of paths");
    for (const auto& path : value) paths.push_back(resolved(path));
  }
  void read_value(const YAML::Node& value, NotifyConfig::Number& number) const {
    if (value.IsNull()) return;
    auto parsed = parse_number<uint64_t>(value.Scalar());
    // The library tags quoted scalars this way, so 20 is accepted but "20" is not.
    bool is_quoted = value.Tag() == "!";
    expect(parsed && !is_quoted, value, "a whole number that is not negative");
    number = *parsed;
  }

  std::string text_;
  std::filesystem::path folder_;
  std::set<std::string_view> seen_;
};

Result<NotifyConfig> load(const std::filesystem::path& file) {
  auto text = TRY(filesys::file_read_bytes(file));
  try {
    return ConfigReader(std::move(text), file.parent_path()).read();
  } catch (const YAML::Exception& error) { return fail(error.what()); }
}

// A stage without a value uses that of the previous stage.
std::array<uint64_t, 4> schedule(std::array<NotifyConfig::Number, 4> stages) {
  std::array<uint64_t, 4> values;
  // For 20, nothing, 10, nothing the result is 20, 20, 10, 10. Without a first value it starts
  // with 0.
  for (size_t i = 0; i < values.size(); ++i) values[i] = stages[i].value_or(i == 0 ? 0 : values[i - 1]);
  return values;
}

}  // namespace

NotifyConfig NotifyConfig::load_or_default(const std::filesystem::path& file) {
  auto config = load(file);
  if (config) log_info("loaded notify config from {}", file.string());
  else
    log_warn("failed to load notify config from {}: {} — falling back to empty config", file.string(),
             config.error().message());
  return config.value_or(NotifyConfig{});
}

std::array<uint64_t, 4> NotifyConfig::gap_schedule_millis() const {
  return schedule({loop_alert_timeout_millis, loop_alert_timeout_millis_1, loop_alert_timeout_millis_2,
                   loop_alert_timeout_millis_3});
}

std::array<uint64_t, 4> NotifyConfig::jitter_schedule_millis() const {
  return schedule(
      {loop_alert_jitter_millis, loop_alert_jitter_millis_1, loop_alert_jitter_millis_2, loop_alert_jitter_millis_3});
}

std::array<uint64_t, 3> NotifyConfig::escalate_waits_secs() const {
  // Each wait has its own default and doesn't follow the one before. With only the first set to
  // 3600, stage 2 is overdue by then and starts right after stage 1, apart from jitter, and stage
  // 3 follows 15 seconds later.
  return {escalate_wait_1.value_or(15), escalate_wait_2.value_or(30), escalate_wait_3.value_or(45)};
}
