#pragma once
// Finds what generation services leave in their videos: marks are searched in the raw bytes, whatever the container.
// Nothing here trusts a length that stands in the file, and what is missing or unusable is absent.
#include <optional>
#include <string>
#include <string_view>

namespace video_info::scan {

// What is found is copied, shown and stored. A longer text, which CBOR here can't hold either, is absent.
inline constexpr size_t longest_text = 0xffff;

// The run of such characters that the bytes begin with; empty when it is too long.
std::string_view leading(std::string_view bytes, bool (*is_wanted)(char));

// Where the pattern first stands at or after `from`, or npos.
size_t find(std::string_view bytes, std::string_view pattern, size_t from = 0);
inline bool contains(std::string_view bytes, std::string_view pattern) { return find(bytes, pattern) != bytes.npos; }

std::optional<std::string> find_rfc3339(std::string_view bytes);  // only of the form 2024-05-01T10:20:30Z

// The value of the first JSON member of that name, written without white space or escapes.
std::optional<int64_t> json_int_field(std::string_view bytes, std::string_view name);
std::optional<std::string> json_str_field(std::string_view bytes, std::string_view name);

std::optional<std::string> read_cbor_text(std::string_view bytes, size_t position);
// The CBOR text right behind the first occurrence of the key.
std::optional<std::string> cbor_text_after(std::string_view bytes, std::string_view key);

// The DER string that begins with the prefix.
std::optional<std::string> read_der_string(std::string_view bytes, std::string_view prefix);
// The serial number of an X.509 certificate, in upper-case hexadecimal.
std::optional<std::string> find_cert_serial(std::string_view bytes);

// The first word of the MP4 metadata item that names the encoding tool.
std::optional<std::string> find_encoder_tag(std::string_view bytes);
std::optional<std::string> find_prefixed_uuid(std::string_view bytes, std::string_view prefix);

struct OrgIdentifier {
  std::string text, country;
};
// A trade register number of Singapore or China, in a certificate's subject.
std::optional<OrgIdentifier> find_org_identifier(std::string_view bytes);

std::optional<std::string> decode_base64url(std::string_view text);

}  // namespace video_info::scan
