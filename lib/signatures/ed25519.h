#pragma once
// Verifies an Ed25519 signature of 64 bytes with a public key of 32 bytes.
#include <memory>
#include <string>
#include <string_view>

bool is_ed25519_signature(std::string_view signature, std::string_view message, std::string_view public_key);

// Generates a new key pair.
class Ed25519KeyPair {
 public:
  Ed25519KeyPair();
  std::string public_key() const;
  std::string sign(std::string_view message) const;

 private:
  std::shared_ptr<void> key_;
};
