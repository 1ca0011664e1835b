#include "lib/markdown/markdown.h"

#include <gtest/gtest.h>

TEST(Markdown, RendersSafely) {
  const std::pair<std::string_view, std::string_view> cases[] = {
      {"", ""},
      {"a *b* **c** ~~d~~", "<p>a <em>b</em> <strong>c</strong> <del>d</del></p>\n"},
      {"<b onclick='x'>&amp;", "<p>&lt;b onclick='x'&gt;&amp;amp;</p>\n"},
      {"> no quotation", "<p>&gt; no quotation</p>\n"},
      {"| a |\n| - |", "<p>| a |\n| - |</p>\n"},
      {"https://example.com", "<p>https://example.com</p>\n"},
      {"[a](https://example.com/?b=1&c=2)", "<p><a href=\"https://example.com/?b=1&amp;c=2\">a</a></p>\n"},
      {"[a](/b:c) [d](mailto:e@f.g)", "<p><a href=\"/b:c\">a</a> <a href=\"mailto:e@f.g\">d</a></p>\n"},
      {"[a](javascript:alert(1))", "<p><a href=\"\">a</a></p>\n"},
      {"[a](JavaScript&colon;alert(1))", "<p><a href=\"JavaScript&amp;colon;alert(1)\">a</a></p>\n"},
      {"![a](data:image/png;base64,AAAA)", "<p><img src=\"\" alt=\"a\" /></p>\n"},
      {"[a]\n\n[a]: vbscript:x", "<p><a href=\"\">a</a></p>\n"},
  };
  for (auto [markdown, html] : cases) EXPECT_EQ(simple_markdown_to_html(markdown), html) << markdown;
}

TEST(Markdown, LinksAddressesAndHandles) {
  const std::pair<std::string_view, std::string_view> cases[] = {
      {"@ann_b, see https://example.com/?a=1&b=2.",
       "<p><a href=\"https://twitter.com/ann_b\">@ann_b</a>, see "
       "<a href=\"https://example.com/?a=1&amp;b=2\">https://example.com/?a=1&amp;b=2</a>.</p>\n"},
      {"for *@ann* (@bob)",
       "<p>for <em><a href=\"https://twitter.com/ann\">@ann</a></em> (<a "
       "href=\"https://twitter.com/bob\">@bob</a>)</p>\n"},
      {"ann@example.com", "<p>ann@example.com</p>\n"},
      {"[@ann](/ann) `@ann` @", "<p><a href=\"/ann\">@ann</a> <code>@ann</code> @</p>\n"},
  };
  for (auto [markdown, html] : cases) EXPECT_EQ(markdown_with_socials_to_html(markdown), html) << markdown;
}
