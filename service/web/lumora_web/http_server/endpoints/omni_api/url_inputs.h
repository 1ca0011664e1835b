#pragma once
// Programs may name a medium by a public URL instead of a token. It is fetched and stored in the user's library, as if
// they had uploaded it, so the rest of the generation deals only with tokens.
#include "service/web/lumora_web/http_server/answer.h"
#include "service/web/lumora_web/http_server/common_responses/media_lookups.h"

enum class UrlMediaKind : uint8_t { Image, Video, Audio };

// An input that a request may give under one of two keys, as tokens or as URLs.
class UrlInput {
 public:
  UrlInput(UrlMediaKind kind, std::string_view token_key, std::optional<MediaFileToken>& token,
           std::string_view url_key, const std::optional<std::string>& url);
  UrlInput(UrlMediaKind kind, std::string_view token_key, std::optional<MediaFileTokens>& tokens,
           std::string_view url_key, std::optional<std::vector<std::string>> urls);

  bool is_given() const { return urls_.has_value(); }  // as URLs
  Result<void, CommonWebError> check_mutually_exclusive() const;
  Result<void, CommonWebError> check_url_format() const;
  // Sets as many tokens as there are URLs, so that the request can be checked and priced before anything is fetched.
  void set_placeholder_tokens() const;
  Result<void, CommonWebError> ingest(const Call& call, const UserToken& owner, uint64_t& left_to_fetch) const;

 private:
  void set_tokens(MediaFileTokens files) const;

  UrlMediaKind kind_;
  std::string_view token_key_, url_key_;
  std::variant<std::optional<MediaFileToken>*, std::optional<MediaFileTokens>*> tokens_;
  std::optional<std::vector<std::string>> urls_;
};

// Fetches one URL after the other, and sets the tokens. The stored files remain, even if a later step fails.
Result<void, CommonWebError> ingest(const Call& call, const UserToken& owner, std::span<const UrlInput> inputs);
