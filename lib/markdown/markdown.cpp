#include "lib/markdown/markdown.h"

#include <md4c-html.h>
#include <re2/re2.h>

#include "lib/markdown/parsing_steps.h"
#include "lib/runtime/runtime.h"
#include "lib/text/text.h"

static std::string escape(std::string_view text) {
  static constexpr std::pair<char, std::string_view> special[] = {
      {'&', "&amp;"}, {'<', "&lt;"}, {'>', "&gt;"}, {'"', "&quot;"}, {'\'', "&#x27;"}};
  std::string escaped;
  escaped.reserve(text.size());
  for (char c : text) {
    auto found = std::ranges::find(special, c, &std::pair<char, std::string_view>::first);
    if (found == std::end(special)) escaped += c;
    else escaped += found->second;
  }
  return escaped;
}

// Returns false for an address such as "javascript:...", which would run code as the user who opens the link.
static bool is_harmless_address(std::string_view address) {
  size_t end = address.find_first_of(":/?#");
  if (end == address.npos || address[end] != ':') return true;  // relative
  auto scheme = to_ascii_lower(address.substr(0, end));
  return scheme == "http" || scheme == "https" || scheme == "mailto";
}

static void write_tag(std::string& out, std::string_view tag) {
  for (std::string_view start : {"<a href=\"", "<img src=\""}) {
    if (!tag.starts_with(start)) continue;
    auto rest = tag.substr(start.size());
    auto address = rest.substr(0, rest.find('"'));
    out += start;
    if (is_harmless_address(address)) out += address;
    out += rest.substr(address.size());
    return;
  }
  out += tag;
}

// The text is already HTML, so an ampersand in an address is "&amp;". Any other entity ends the address.
static void write_text_with_links(std::string& out, std::string_view text) {
  static const RE2 address_or_handle(
      R"((?s)(.*?)(?:\b(https?://(?:[^\s&]|&amp;)*(?:[^\s&.,;:!?'*)]|&amp;))|\B@([A-Za-z0-9_]{2,30})\b))");
  re2::StringPiece rest(text.data(), text.size());
  std::string before, address, handle;
  while (RE2::Consume(&rest, address_or_handle, &before, &address, &handle)) {
    out += before;
    if (handle.empty()) out += fmt::format(R"(<a href="{0}">{0}</a>)", address);
    else out += fmt::format(R"(<a href="https://twitter.com/{0}">@{0}</a>)", handle);
  }
  out.append(rest.data(), rest.size());
}

// Writes tags, and balances those of inline elements. If an address contains marks, as in "*[a](/b*)*", the parser may
// omit a closing tag or write one that closes nothing. An open link would continue on the rest of the page.
class BalancedTags {
 public:
  explicit BalancedTags(std::string& out) : out_(out) {}

  bool in_link_or_code() const { return counts_.at("a") > 0 || counts_.at("code") > 0; }

  void write(std::string_view tag) {
    bool closes = tag.starts_with("</");
    auto name = tag.substr(closes ? 2 : 1);
    name = name.substr(0, name.find_first_of(" >"));
    auto count = counts_.find(name);
    if (count == counts_.end()) {
      bool is_block = name != "img" && name != "br";
      while (is_block && !open_.empty()) close_innermost();
      write_tag(out_, tag);
    } else if (!closes) {
      open_.push_back(count->first);
      ++count->second;
      write_tag(out_, tag);
    } else if (count->second > 0) {
      while (close_innermost() != name) {}
    }
  }

 private:
  std::string_view close_innermost() {
    auto name = open_.back();
    open_.pop_back();
    --counts_.at(name);
    out_.append("</").append(name).append(">");
    return name;
  }

  std::string& out_;
  std::vector<std::string_view> open_;  // from the outermost to the innermost
  std::map<std::string_view, size_t> counts_ = {{"a", 0}, {"code", 0}, {"del", 0}, {"em", 0}, {"strong", 0}};
};

// Removes harmful addresses from the renderer's HTML, balances its tags, and adds links if asked to. Outside of tags,
// this HTML contains no "<", ">" or quotation mark, because they are escaped.
static std::string finish(std::string_view html, bool with_socials) {
  std::string out;
  out.reserve(html.size());
  BalancedTags tags(out);
  while (!html.empty()) {
    auto text = html.substr(0, html.find_first_of("<\""));
    if (with_socials && !tags.in_link_or_code()) write_text_with_links(out, text);
    else out += text;
    html.remove_prefix(text.size());
    // md4c 0.5 may also omit the end of an image, or write one without a start.
    size_t end = html.find_first_of("<>", 1);
    bool is_complete = end != html.npos && html[end] == '>';
    auto tag = html.substr(0, is_complete ? end + 1 : end);
    if (tag.starts_with('<')) {
      tags.write(tag);
      if (!is_complete) out += "\" />";
    }
    html.remove_prefix(tag.size());
  }
  return out;
}

static constexpr unsigned dialect = MD_FLAG_STRIKETHROUGH | MD_FLAG_NOHTML;

// Returns false if the addresses and titles of all links and images take more than `room` bytes. A reference repeats
// its address wherever it is used, while everything else only grows with the text. The HTML writer can't be
// interrupted, so this check runs before it.
static bool link_targets_fit(std::string_view text, size_t room) {
  if (!text.contains("]:")) return true;
  auto pass_over = [](auto, void*, void*) { return 0; };
  auto measure = [](MD_SPANTYPE type, void* detail, void* left) {
    size_t size = 0;
    if (auto* link = static_cast<MD_SPAN_A_DETAIL*>(detail); type == MD_SPAN_A)
      size = link->href.size + link->title.size;
    if (auto* image = static_cast<MD_SPAN_IMG_DETAIL*>(detail); type == MD_SPAN_IMG)
      size = image->src.size + image->title.size;
    auto& room = *static_cast<size_t*>(left);
    if (size > room) return -1;
    room -= size;
    return 0;
  };
  const MD_PARSER parser{.flags = dialect,
                         .enter_block = pass_over,
                         .leave_block = pass_over,
                         .enter_span = measure,
                         .leave_span = pass_over,
                         .text = [](MD_TEXTTYPE, const char*, unsigned, void*) { return 0; }};
  return md_parse(text.data(), text.size(), &parser, &room) == 0;
}

static std::optional<std::string> html_within(std::string_view text, size_t longest) {
  if (!link_targets_fit(text, longest)) return std::nullopt;
  struct Output {
    size_t longest;
    std::optional<std::string> html = "";
  } output{longest};
  auto append = [](const char* piece, unsigned size, void* to) {
    auto& [longest, html] = *static_cast<Output*>(to);
    if (!html) return;
    if (html->size() + size > longest) html.reset();
    else html->append(piece, size);
  };
  md_html(text.data(), text.size(), append, &output, dialect, MD_HTML_FLAG_XHTML);
  return std::move(output.html);
}

// Escapes only what a browser would interpret as markup or as an entity, so that no text grows more than fourfold.
static std::string plain_paragraph(std::string_view text) {
  std::string html = "<p>";
  for (size_t i = 0; i < text.size(); ++i) {
    unsigned char next = i + 1 < text.size() ? text[i + 1] : ' ';
    if (text[i] == '<') html += "&lt;";
    else if (text[i] == '>') html += "&gt;";
    else if (text[i] == '&' && (next == '#' || std::isalnum(next))) html += "&amp;";
    else html += text[i];
  }
  return html + "</p>\n";
}

static std::string render(std::string_view markdown, bool with_socials) {
  constexpr uint64_t most_steps = 50'000'000;
  const size_t longest = 4 * markdown.size() + 4096;  // because a list shows many texts at once
  auto text = escape(markdown);
  auto html = parsing_steps(text) <= most_steps ? html_within(text, longest) : std::nullopt;
  if (html) html = finish(*html, with_socials);
  return html && html->size() <= longest ? *std::move(html) : plain_paragraph(markdown);
}

static std::string render_anywhere(std::string_view markdown, bool with_socials) {
  bool takes_under_a_millisecond = markdown.size() < 16 * 1024 && parsing_steps(markdown) < 1'000'000;
  if (takes_under_a_millisecond) return render(markdown, with_socials);
  return runtime::offload([&] { return render(markdown, with_socials); });
}

std::string simple_markdown_to_html(std::string_view markdown) { return render_anywhere(markdown, false); }

std::string markdown_with_socials_to_html(std::string_view markdown) { return render_anywhere(markdown, true); }
