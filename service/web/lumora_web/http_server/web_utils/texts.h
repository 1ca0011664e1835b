#pragma once
#include <optional>
#include <string>
#include <string_view>

#include "schema/public/tokens/tokens.h"

// The readable part of a model's URL: "my-voice" for " My Voice (old) v2.1 !!". None when nothing is left.
std::optional<std::string> title_to_url_slug(std::string_view title);

// Chinese, Japanese or Korean script, of which fewer characters fit into a prompt.
bool text_contains_cjk(std::string_view text);

// Model names as the public knows them.
std::optional<std::string> maybe_filter_model_name(std::optional<std::string> name);

// None for a blank token, which old front ends send in place of null.
std::optional<MediaFileToken> empty_media_file_token_to_null(std::optional<MediaFileToken> token);
