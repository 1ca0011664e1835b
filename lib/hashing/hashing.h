#pragma once
// Hash functions. Large inputs are hashed off the event loop.
#include <string>
#include <string_view>

#include "lib/result/result.h"

std::string sha256_hash_bytes(std::string_view bytes);  // 64 lower-case hexadecimal digits
Result<std::string> sha256_hash_file(const std::string& path);
std::string md5_hash_bytes(std::string_view bytes);                     // 32 lower-case hexadecimal digits
std::string sha1_hash_bytes_as_crockford(std::string_view bytes);       // 32 characters, highest bits first
std::string email_to_gravatar_hash(std::string_view address);           // hashes the trimmed address in lower case
std::string hmac_sha256(std::string_view key, std::string_view bytes);  // 32 raw bytes
uint64_t siphash_1_3(std::string_view bytes);                           // with a key of zeros
