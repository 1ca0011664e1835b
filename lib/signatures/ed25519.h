#pragma once
// Ed25519 signatures, 64 bytes, under public keys of 32.
#include <memory>
#include <string>
#include <string_view>

bool is_ed25519_signature(std::string_view signature, std::string_view message, std::string_view public_key);

// A new pair of keys.
class Ed25519KeyPair {
 public:
  Ed25519KeyPair();
  std::string public_key() const;
  std::string sign(std::string_view message) const;

 private:
  std::shared_ptr<void> key_;
};
