#pragma once
// Converts untrusted Markdown to safe HTML. HTML in the Markdown is shown as text, and links and images only lead to
// http, https, mailto and relative addresses. Strikethrough is the only extension. If the HTML would take far more time
// or space than the text justifies, the whole text becomes one plain paragraph.
#include <string>
#include <string_view>

std::string simple_markdown_to_html(std::string_view markdown);
// Also makes links of web addresses and of handles such as @name.
std::string markdown_with_socials_to_html(std::string_view markdown);
