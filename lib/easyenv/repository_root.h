#pragma once
// In development, settings may name files of the checkout that the program runs in.
#include <filesystem>
#include <optional>
#include <string>

// The folder above the working directory (or itself) that git keeps; none where a program runs without its sources.
std::optional<std::filesystem::path> find_repository_root();

// The text with %lumora_root% replaced, or as it is where there is no such root.
std::filesystem::path get_substituted_path(std::string text);
