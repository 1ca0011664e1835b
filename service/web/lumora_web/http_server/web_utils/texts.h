#pragma once
#include <optional>
#include <string>
#include <string_view>

#include "schema/public/tokens/tokens.h"

// Returns the readable part of a model's URL: "my-voice" for " My Voice (old) v2.1 !!". Returns nullopt if nothing is
// left.
std::optional<std::string> title_to_url_slug(std::string_view title);

// Returns whether the text contains Chinese, Japanese or Korean script. Fewer of these characters fit into a prompt, so
// prompts that contain them have another limit, which only the provider checks.
bool text_contains_cjk(std::string_view text);

// Replaces the internal names of models by their public names.
std::optional<std::string> maybe_filter_model_name(std::optional<std::string> name);

// Returns nullopt for a blank token, which old front ends send instead of null.
std::optional<MediaFileToken> empty_media_file_token_to_null(std::optional<MediaFileToken> token);
