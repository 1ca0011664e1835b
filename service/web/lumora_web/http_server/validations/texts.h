#pragma once
#include <string_view>

#include "schema/public/enums/accounts.h"
#include "service/web/lumora_web/http_server/validations/invalid_input.h"

// Returns whether browsers would execute the URL instead of opening it. They ignore white space and control characters
// in the scheme.
bool is_script_url(std::string_view url);

// Fields of a user's profile. Their lengths are limited in bytes.
Result<void, InvalidInput> validate_profile_website_url(std::string_view text);  // it becomes a link on a public page
Result<void, InvalidInput> validate_profile_github_username(std::string_view text);
Result<void, InvalidInput> validate_profile_twitch_username(std::string_view text);
Result<void, InvalidInput> validate_profile_cashapp_username(std::string_view text);
Result<void, InvalidInput> validate_profile_discord_username(std::string_view text);
Result<void, InvalidInput> validate_profile_twitter_username(std::string_view text);

// Limits the length in characters, not in bytes.
Result<void, InvalidInput> validate_length(std::string_view what, std::string_view text, size_t longest);
Result<void, InvalidInput> validate_model_title(std::string_view title);
// Returns Public if there is no text.
Result<Visibility, InvalidInput> read_record_visibility(const std::optional<std::string>& text);
// Checks the URL of a model that a worker will download.
Result<void, InvalidInput> validate_model_download_url(std::string_view url);
Result<void, InvalidInput> validate_idempotency_token_format(std::string_view token);
