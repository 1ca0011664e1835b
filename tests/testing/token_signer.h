#pragma once
// The key of an identity provider, with which a test signs tokens:
//
//   TokenSigner google("key_1");
//   google.sign(R"({"sub":"1234"})");
#include <memory>
#include <string>
#include <string_view>

struct evp_pkey_st;

class TokenSigner {
 public:
  explicit TokenSigner(std::string key_id);

  // Returns the key as an entry of the JSON Web Key set that the provider publishes.
  std::string json_web_key() const;
  std::string key_set() const { return R"({"keys":[)" + json_web_key() + "]}"; }

  // Returns a JWT signed with RS256. Its header names this key, unless the test gives another header.
  std::string sign(std::string_view claims) const;
  std::string sign(std::string_view claims, std::string_view header) const;

 private:
  std::string key_id_;
  std::shared_ptr<evp_pkey_st> key_;
};
