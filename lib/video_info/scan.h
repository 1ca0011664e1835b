#pragma once
// Finds the metadata that generation services write into their videos. Searches the raw bytes, whatever the container.
// Never trusts a length in the file. Values that are missing or invalid are absent.
#include <optional>
#include <string>
#include <string_view>

namespace video_info::scan {

// The longest text that is returned, because texts are copied, shown and stored. Longer ones count as absent. The CBOR
// reader below can't read longer ones anyway.
inline constexpr size_t longest_text = 0xffff;

// Returns the longest beginning of the bytes in which all characters are wanted, or an empty text if it is longer than
// longest_text.
std::string_view leading(std::string_view bytes, bool (*is_wanted)(char));

// Returns the position of the first `pattern` at or after `from`, or npos.
size_t find(std::string_view bytes, std::string_view pattern, size_t from = 0);
inline bool contains(std::string_view bytes, std::string_view pattern) { return find(bytes, pattern) != bytes.npos; }

std::optional<std::string> find_rfc3339(std::string_view bytes);  // only in the form 2024-05-01T10:20:30Z

// Return the value of the first JSON member with this name. There must be no white space around the colon. Escapes
// are not decoded, so a text ends at the first quote, even at an escaped one.
std::optional<int64_t> json_int_field(std::string_view bytes, std::string_view name);
std::optional<std::string> json_str_field(std::string_view bytes, std::string_view name);

std::optional<std::string> read_cbor_text(std::string_view bytes, size_t position);
// Returns the CBOR text directly after the first occurrence of the key.
std::optional<std::string> cbor_text_after(std::string_view bytes, std::string_view key);

// Returns the DER string that begins with the prefix.
std::optional<std::string> read_der_string(std::string_view bytes, std::string_view prefix);
// Returns the serial number of an X.509 certificate, in upper-case hexadecimal.
std::optional<std::string> find_cert_serial(std::string_view bytes);

// Returns the first word of the MP4 metadata item that names the encoding tool.
std::optional<std::string> find_encoder_tag(std::string_view bytes);
std::optional<std::string> find_prefixed_uuid(std::string_view bytes, std::string_view prefix);

struct OrgIdentifier {
  std::string text, country;
};
// Finds a company registration number of Singapore or China in the subject of a certificate.
std::optional<OrgIdentifier> find_org_identifier(std::string_view bytes);

std::optional<std::string> decode_base64url(std::string_view text);

}  // namespace video_info::scan
