#pragma once
// Markdown that people typed as HTML that is safe to show to others: markup in it is text, and links and images only
// lead to http, https, mailto and relative addresses. Strikethrough is the only extension. A text whose HTML would
// take time or room out of all proportion comes back as one plain paragraph.
#include <string>
#include <string_view>

std::string simple_markdown_to_html(std::string_view markdown);
// Web addresses in the text and handles such as @name become links as well.
std::string markdown_with_socials_to_html(std::string_view markdown);
