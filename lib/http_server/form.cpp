// Parses multipart/form-data strictly, and while it arrives, so that a form of any size uses little memory.
#include <fstream>
#include <set>

#include "lib/http_server/body.h"
#include "lib/http_server/buffer.h"
#include "lib/http_server/form.h"
#include "lib/runtime/runtime.h"
#include "lib/text/utf8.h"

namespace http {

namespace {

using Kind = BodyError::Kind;

constexpr size_t longest_part_head = 16 * 1024;
// The standard allows 70. A limit is needed because each piece that arrives, even a single byte, is searched for the
// boundary together with the bytes before it.
constexpr size_t longest_boundary = 256;
constexpr auto no_disposition = "Content-Disposition header was not found when parsing a \"form-data\" field";

// Returns a parameter of a header value such as: form-data; name="image"; filename="a \"b\".png"
std::optional<std::string> parameter(std::string_view value, std::string_view wanted) {
  value.remove_prefix(std::min(value.find(';'), value.size()));
  while (!value.empty()) {
    value.remove_prefix(std::min(value.find_first_not_of("; \t"), value.size()));
    auto name = value.substr(0, value.find_first_of("=;"));
    value.remove_prefix(name.size());
    if (!value.starts_with('=')) continue;
    value.remove_prefix(1);
    std::string text;
    if (value.starts_with('"')) {
      size_t i = 1;
      for (; i < value.size() && value[i] != '"'; ++i) {
        // Windows paths contain backslashes that are not escaped.
        if (value[i] == '\\' && i + 1 < value.size() && (value[i + 1] == '"' || value[i + 1] == '\\')) ++i;
        text += value[i];
      }
      value.remove_prefix(std::min(i + 1, value.size()));
    } else {
      text = value.substr(0, value.find_first_of("; \t"));
      value.remove_prefix(text.size());
    }
    if (equals_ignoring_case(name, wanted)) return text;
  }
  return std::nullopt;
}

std::optional<std::string> file_name(std::string_view disposition) {
  constexpr std::string_view charset = "utf-8''";
  if (auto extended = parameter(disposition, "filename*"))
    if (equals_ignoring_case(extended->substr(0, charset.size()), charset))
      return percent_decode(extended->substr(charset.size()));
  return parameter(disposition, "filename");
}

std::unexpected<BodyError> bad_form(std::string message) { return fail(BodyError{Kind::BadForm, std::move(message)}); }
std::unexpected<BodyError> incomplete() { return bad_form("Multipart stream is incomplete"); }
std::unexpected<BodyError> malformed() { return bad_form("Error during field parsing"); }
std::unexpected<BodyError> too_large(std::string message) {
  return fail(BodyError{Kind::TooLarge, std::move(message)});
}

class FormReader {
 public:
  FormReader(Request::Source* source, BodyReader body, const FormFields& wanted, std::string_view boundary)
      : source_(source),
        body_(std::move(body)),
        wanted_(wanted),
        limits_(wanted.limits),
        delimiter_("\r\n--" + std::string(boundary)),
        memory_left_(std::min(limits_.in_memory, body_.packed_size())) {}

  Result<void, BodyError> read(const TakePart& take) {
    TRY(skip_to_delimiter());
    while (TRY(has_another_part())) {
      if (parts_ == limits_.parts) return too_large(fmt::format("The form has more than {} parts", limits_.parts));
      auto part = TRY(read_head());
      auto field = part ? field_of(*part) : std::nullopt;
      if (!field) {
        TRY(skip_to_delimiter());
        continue;
      }
      if (wanted_.rejects_repeated_fields && !names_.insert(part->name).second)
        return bad_form("Duplicate field found: " + part->name);
      ++parts_;
      TRY(read_content(*part, *field));
      TRY(take(*std::move(part)));
    }
    do buffer_.clear();
    while (TRY(receive()));  // ignores what follows the last part
    return {};
  }

 private:
  static constexpr size_t piece = 64 * 1024;

  // Adds more of the body to the buffer. Returns false at the end of the body.
  Result<bool, BodyError> receive() {
    auto count = body_.read(buffer_.make_room(piece), piece);
    buffer_.added(count.value_or(0));
    if (!count) return std::unexpected(count.error());
    return *count > 0;
  }
  Result<void, BodyError> receive_more() {
    if (!TRY(receive())) return incomplete();
    return {};
  }

  Result<void, BodyError> skip_to_delimiter() {
    for (;;) {
      auto [sure, found] = find_delimiter();
      buffer_.take(sure);
      if (found) return {};
      TRY(receive_more());
    }
  }

  // Returns how many buffered bytes certainly come before the next delimiter, and whether it follows them.
  std::pair<size_t, bool> find_delimiter() const {
    auto bytes = buffer_.view();
    // Unlike find(), memmem() stays fast if the content is full of incomplete delimiters.
    if (auto* found = memmem(bytes.data(), bytes.size(), delimiter_.data(), delimiter_.size()))
      return {static_cast<const char*>(found) - bytes.data(), true};
    return {bytes.size() - std::min(bytes.size(), delimiter_.size() - 1), false};  // the last bytes may begin one
  }

  // Removes the delimiter at the start of the buffer. Returns whether another part follows.
  Result<bool, BodyError> has_another_part() {
    buffer_.take(delimiter_.size());
    while (buffer_.view().size() < 2) TRY(receive_more());
    if (buffer_.view().starts_with("--")) return false;
    if (!buffer_.view().starts_with("\r\n")) return malformed();
    return true;
  }

  // Returns nullopt if the part is not wanted.
  std::optional<FormField> field_of(const FormPart& part) const {
    if (wanted_.fields.empty()) return FormField{part.name, part.file_name.has_value()};
    auto field = std::ranges::find(wanted_.fields, part.name, &FormField::name);
    return field == wanted_.fields.end() ? std::nullopt : std::optional(*field);
  }

  // Returns the length of the part's head, without the line break and the empty line that end it.
  Result<size_t, BodyError> receive_head() {
    for (size_t searched = 0;;) {
      auto bytes = buffer_.view();
      auto end = bytes.find("\r\n\r\n", searched);
      if (end != bytes.npos) return end;
      if (bytes.size() > longest_part_head) return malformed();
      searched = bytes.size() - std::min<size_t>(bytes.size(), 3);
      TRY(receive_more());
    }
  }

  // Returns nullopt for a part without a name. Leaves the empty line in the buffer, because it may be the beginning of
  // the next delimiter if the part is skipped and has no content.
  Result<std::optional<FormPart>, BodyError> read_head() {
    size_t end = TRY(receive_head());
    FormPart part;
    std::optional<std::string> name;
    auto lines = buffer_.view().substr(0, end);
    while (!lines.empty()) {
      lines.remove_prefix(2);
      auto line = lines.substr(0, lines.find("\r\n"));
      lines.remove_prefix(line.size());
      auto colon = line.find(':');
      if (colon == line.npos) return malformed();
      auto value = line.substr(colon + 1);
      value.remove_prefix(std::min(value.find_first_not_of(" \t"), value.size()));
      if (equals_ignoring_case(line.substr(0, colon), "Content-Type")) part.content_type = value;
      if (part.content_type && equals_ignoring_case(part.content_type->substr(0, 10), "multipart/"))
        return bad_form("Nested multipart is not supported");
      if (!equals_ignoring_case(line.substr(0, colon), "Content-Disposition")) continue;
      name = parameter(value, "name");
      if (name && !equals_ignoring_case(value.substr(0, value.find_first_of("; ")), "form-data"))
        return bad_form(no_disposition);
      part.file_name = file_name(value).transform(to_valid_utf8);
    }
    buffer_.take(end + 2);
    if (!name && wanted_.skips_nameless) return std::nullopt;
    if (!name) return bad_form(no_disposition);
    part.name = std::move(*name);
    return part;
  }

  Result<void, BodyError> read_content(FormPart& part, const FormField& field) {
    buffer_.take(2);  // the empty line
    std::shared_ptr<TemporaryFile> file;
    for (;;) {
      auto [sure, found] = find_delimiter();
      TRY(keep(part, field, file, buffer_.view().substr(0, sure)));
      buffer_.take(sure);
      if (found) break;
      TRY(receive_more());
    }
    if (!file) {
      in_memory_ += part.size;
      // The files of known fields don't add up, because a repeated field replaces the previous file.
      if (field.is_file && wanted_.fields.empty()) memory_left_ -= part.size;
      return {};
    }
    TRY(spool(part.bytes, file));
    std::string().swap(part.bytes);  // an assignment would not free the memory
    part.spooled = {file, &file->path()};
    return record_body_usage(source_, in_memory_, file.get());
  }

  Result<void, BodyError> keep(FormPart& part, const FormField& field, std::shared_ptr<TemporaryFile>& file,
                               std::string_view bytes) {
    constexpr size_t written_at_once = 1 << 20;
    if ((part.size += bytes.size()) > field.largest)
      return too_large(fmt::format("The field {} is larger than {} bytes", part.name, field.largest));
    if ((content_ += bytes.size()) > limits_.all_parts)
      return too_large(fmt::format("The form is larger than {} bytes", limits_.all_parts));
    part.bytes += bytes;
    TRY(record_body_usage(source_, in_memory_ + part.bytes.size(), file.get()));
    if (!field.is_file) {
      if ((text_ += bytes.size()) > limits_.text_parts)
        return too_large(fmt::format("The text of the form is larger than {} bytes", limits_.text_parts));
      return {};
    }
    if (part.bytes.size() <= (file ? written_at_once : memory_left_)) return {};
    TRY(spool(part.bytes, file));
    part.bytes.clear();
    return {};
  }

  Request::Source* source_;
  BodyReader body_;
  const FormFields& wanted_;
  const FormLimits& limits_;
  std::string delimiter_;
  Buffer buffer_{"\r\n"};        // so that the first delimiter looks like the others
  std::set<std::string> names_;  // of the previous parts, if fields may not be repeated
  uint64_t parts_ = 0, content_ = 0, text_ = 0;
  uint64_t in_memory_ = 0;  // bytes of the previous parts
  size_t memory_left_;      // for files
};

}  // namespace

Result<std::vector<FormPart>, BodyError> Request::read_form(const FormLimits& limits) {
  std::vector<FormPart> parts;
  TRY(http::read_form(*this, {.limits = limits}, [&](FormPart part) -> Result<void, BodyError> {
    parts.push_back(std::move(part));
    return {};
  }));
  return parts;
}

Result<void, BodyError> read_form(Request& request, const FormFields& wanted, const TakePart& take) {
  auto type = request.header("Content-Type");
  if (!type) return bad_form("Could not find Content-Type header");
  if (type->find('/') == type->npos) return bad_form("Could not parse Content-Type header");
  if (!equals_ignoring_case(type->substr(0, type->find_first_of("; ")), "multipart/form-data"))
    return bad_form(std::string(not_a_form));
  auto boundary = parameter(*type, "boundary");
  if (!boundary || boundary->empty() || boundary->size() > longest_boundary)
    return bad_form("Multipart boundary is not found");
  const auto& limits = wanted.limits;
  auto reader = TRY(BodyReader::open(request, limits.all_parts + (limits.parts + 1) * longest_part_head));
  return FormReader(request.source.get(), std::move(reader), wanted, *boundary).read(take);
}

Result<std::string> FormPart::read() const {
  if (!spooled) return bytes;
  return runtime::offload([&]() -> Result<std::string> {
    std::string all(size, '\0');
    std::ifstream file(*spooled, std::ios::binary);
    if (!file.read(all.data(), static_cast<std::streamsize>(size)))
      return fail("Can't read the uploaded file " + spooled->string());
    return all;
  });
}

Result<std::filesystem::path> FormPart::file() {
  if (!spooled) {
    std::shared_ptr<TemporaryFile> file;
    TRY(spool(bytes, file));
    spooled = {file, &file->path()};
  }
  return *spooled;
}

}  // namespace http
