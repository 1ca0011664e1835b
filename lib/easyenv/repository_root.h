#pragma once
// Finds the checkout in which the program runs. Settings for development may name files in it.
#include <filesystem>
#include <optional>
#include <string>

// Returns the closest folder with a ".git", starting at the working directory and going up. Returns nullopt if the
// program runs outside of a checkout.
std::optional<std::filesystem::path> find_repository_root();

// Replaces %lumora_root% in the text with that folder. Outside of a checkout, returns the text unchanged.
std::filesystem::path get_substituted_path(std::string text);
