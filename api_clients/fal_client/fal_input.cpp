/*
 * Holds the input for a model as one JSON text per key, at the same index as the key in the
 * model's row. set_json() checks and converts a value when it is set and keeps the first fault,
 * which only body() reports. body() completes a copy, checks it and writes the JSON; get() and
 * write() fall back to the row's defaults where nothing was set.
 */
#include "api_clients/fal_client/fal_input.h"

#include <charconv>
#include <ranges>

#include "lib/text/replace_all.h"
#include "lib/text/text.h"
#include "lib/text/utf8.h"

using Kind = FalKey::Kind;

static bool is_digit(char c) { return c >= '0' && c <= '9'; }

// Judges the kind by the first character alone, so the text must be valid JSON and not empty. A
// null matches no kind.
static bool is_of_kind(std::string_view json, Kind kind) {
  switch (json.front()) {
    case '"': return kind == Kind::Text;
    case '[': return kind == Kind::List;
    case '{': return kind == Kind::Record;
    case 't':
    case 'f': return kind == Kind::Flag;
    default: return kind == Kind::Number && (json.front() == '-' || is_digit(json.front()));
  }
}

static std::string_view without_quotes(std::string_view json) {
  return json.starts_with('"') ? json.substr(1, json.size() - 2) : json;
}

// Returns the value in the form that the model expects, or nullopt if the model doesn't accept it.
static std::optional<std::string> as_offered(const FalKey& key, std::string json) {
  auto value = without_quotes(json);
  for (auto part : key.words | std::views::split('|')) {
    std::string_view word(part.begin(), part.end());
    // With the words 4s|6s|8s, the number 8 matches 8s, because the rest is a lone s and the word
    // starts with a digit. The value "a" doesn't match auto, since the rest is uto.
    if (!word.starts_with(value)) continue;
    auto unit = word.substr(value.size());
    if (!unit.empty() && (unit != "s" || !is_digit(word.front()))) continue;
    bool is_number = key.kind == Kind::Number && is_digit(word.front());
    return is_number ? std::string(word) : fmt::format("\"{}\"", word);
  }
  if (!key.words.empty() && !key.takes_other_words) return std::nullopt;
  if (!is_of_kind(json, key.kind)) return std::nullopt;
  return json;
}

static const FalKey* find_key(const FalModel& model, std::string_view field) {
  auto key = std::ranges::find(model.keys, field, &FalKey::field);
  return key == model.keys.end() ? nullptr : key;
}

void FalInput::set_json(std::string_view field, std::string json) {
  const FalKey* key = find_key(*model_, field);
  if (!key) return;
  // The first fault is kept, and a later valid value doesn't clear it.
  if (auto value = as_offered(*key, json)) values_[key - model_->keys.begin()] = *std::move(value);
  else if (fault_.empty()) fault_ = fmt::format("{} doesn't take {} as {}", model_->endpoint_id, json, key->name);
}

void FalInput::clear(std::string_view field) {
  if (const FalKey* key = find_key(*model_, field)) values_[key - model_->keys.begin()].clear();
}

std::optional<std::string> FalInput::get(std::string_view field) const {
  const FalKey* key = find_key(*model_, field);
  if (!key) return std::nullopt;
  const auto& set = values_[key - model_->keys.begin()];
  std::string json(set.empty() ? key->default_json : set);
  if (json.empty()) return std::nullopt;
  if (!json.starts_with('"')) return json;
  return *json::read<std::string>(json);
}

std::optional<uint64_t> FalInput::get_number(std::string_view field) const {
  auto text = get(field);
  uint64_t number = 0;
  // from_chars stops at the first character that isn't a digit: 8s gives 8 and 2.5 gives 2, while
  // auto gives nullopt.
  if (!text || std::from_chars(text->data(), text->data() + text->size(), number).ec != std::errc())
    return std::nullopt;
  return number;
}

Result<void> FalInput::check_lengths() const {
  for (const FalKey& key : model_->keys) {
    auto text = get(key.field).value_or("");
    std::string what(key.name);
    replace_all(what, "_", " ");
    size_t length = count_characters(text);
    if (length > key.most_characters)
      return fail(fmt::format("The {} is too long: this model accepts at most {} characters (got {}).", what,
                              key.most_characters, length));
    // This comes after the upper limit, which counts spaces too. For the lower limit, a text of
    // blanks is as good as empty.
    if (trim(text).empty()) length = 0;
    if (length < key.fewest_characters)
      return fail(
          fmt::format("The {} is too short: this model needs at least {} character(s).", what, key.fewest_characters));
  }
  return {};
}

std::string FalInput::write() const {
  std::string out = "{";
  for (size_t i = 0; i < values_.size(); ++i) {
    const FalKey& key = model_->keys.begin()[i];
    std::string_view value = values_[i].empty() ? key.default_json : values_[i];
    if (value.empty() || !key.is_sent) continue;
    out += fmt::format("{}\"{}\":{}", out.size() > 1 ? "," : "", key.name, value);
  }
  return out + "}";
}

Result<std::string> FalInput::body() const {
  // Works on a copy, so derived keys don't stay in this input. The model's complete function runs
  // before the checks because it may itself set a required key or a value that the model doesn't
  // accept.
  FalInput completed = *this;
  if (model_->complete) model_->complete(completed);
  if (!completed.fault_.empty()) return fail(completed.fault_);
  for (size_t i = 0; i < values_.size(); ++i) {
    const FalKey& key = model_->keys.begin()[i];
    // A default doesn't satisfy a required key; the value must have been set.
    if (key.is_required && completed.values_[i].empty())
      return fail(fmt::format("{} needs {}", model_->endpoint_id, key.name));
  }
  return completed.write();
}

// Unlike body(), this neither completes nor checks the input, so it also works for an input with a
// fault.
std::string FalInput::debug() const { return fmt::format("{} {}", model_->endpoint_id, without_secrets(write())); }

std::string FalInput::without_secrets(std::string text) const {
  for (size_t i = 0; i < values_.size(); ++i)
    if (model_->keys.begin()[i].is_secret) replace_all(text, without_quotes(values_[i]), "...");
  return text;
}
