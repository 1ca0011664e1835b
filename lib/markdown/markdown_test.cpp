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

TEST(Markdown, BalancesTagsIfAnAddressContainsMarks) {
  const std::pair<std::string_view, std::string_view> cases[] = {
      {"[![](![](/)](https://example.com/))",
       "<p><a href=\"https://example.com/\"><img src=\"!%5B%5D(/)%5D(https://example.com/)\" alt=\"\" /></a></p>\n"},
      {"- *[a](/b*)*\n  - c", "<ul>\n<li><em><a href=\"/b*\">a</a>*</em><ul>\n<li>c</li>\n</ul>\n</li>\n</ul>\n"},
      {"*[a](*) **[b](**)", "<p><em><a href=\"*\">a</a> <strong><a href=\"**\">b</a></strong></em></p>\n"},
      {"[a](_)_ *b*", "<p><a href=\"_\">a</a> <em>b</em></p>\n"},
      // md4c 0.5 omits the end of the first image, and writes the end of an image that never started.
      {"![![](![](/)](/a))\n\nb", "<p><img src=\"/a\" alt=\"\" /></p>\n<p>b</p>\n"},
      {"[](![)](/)", "<p><a href=\"!%5B\"></a></p>\n"},
  };
  for (auto [markdown, html] : cases) EXPECT_EQ(simple_markdown_to_html(markdown), html) << markdown;
  // md4c 0.5 then writes the second image into the first one's text, where its address would become an attribute.
  EXPECT_FALSE(simple_markdown_to_html("[](![)](/) ![a![](onerror=b)](c)").contains("<img src=\"c\" alt=\"a<"));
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
      {"[![](![](/)](/b))\n\n@ann",
       "<p><a href=\"/b\"><img src=\"!%5B%5D(/)%5D(/b)\" alt=\"\" /></a></p>\n"
       "<p><a href=\"https://twitter.com/ann\">@ann</a></p>\n"},
      {"[@ann](/ann) `@ann` @", "<p><a href=\"/ann\">@ann</a> <code>@ann</code> @</p>\n"},
  };
  for (auto [markdown, html] : cases) EXPECT_EQ(markdown_with_socials_to_html(markdown), html) << markdown;
}

static std::string times(size_t count, std::string_view text) {
  std::string all;
  while (count--) all += text;
  return all;
}

TEST(Markdown, ExpensiveTextsStayPlain) {
  const std::string long_reference = "[a]: /" + times(1'000'000, "x") + "\n\n", reference = "[a]: /b\n\n";
  const std::string cases[] = {
      "[a]: /" + times(5000, "x") + "\n\n" + times(1000, "[a]"),
      long_reference + times(50'000, "[a]"),
      long_reference + times(50'000, "![a]"),
      "[a]: /b (" + times(1'000'000, "x") + ")\n\n" + times(50'000, "[a]"),
      "[a]: /" + times(5000, "\u00e9") + "\n\n" + times(20, "[a]"),  // three times as long when encoded in an address
      reference + times(3'900, "[") + times(3'900, "]"),
      reference + times(50'000, "[") + times(50'000, "]"),
      reference + times(20'000, "[`]`") + times(20'000, "`[`]"),
      reference + times(20'000, "[\\]") + times(20'000, "\\[]"),
      times(100'000, "a\r\n") + times(50'000, "[](b)"),
      times(20'000, "- ") + "a" + times(500'000, "\n"),
      times(50'000, "~~a ") + times(50'000, "a~~ "),
      times(2'000'000, "["),
  };
  for (const auto& markdown : cases)
    EXPECT_TRUE(simple_markdown_to_html(markdown) == "<p>" + markdown + "</p>\n") << markdown.substr(0, 40);
  EXPECT_TRUE(markdown_with_socials_to_html("<b> && &lt; &#60;" + cases[5])
                  .starts_with("<p>&lt;b&gt; && &amp;lt; &amp;#60;[a]: /b\n"));
}

TEST(Markdown, NoTextGrowsMoreThanFourfold) {
  const std::string reference = "[a]: /" + times(20, "x") + "\n\n";
  for (auto piece : {"[a]", "![a]", "@ab ", "http://a/ ", "\"", "'", "&", "&a", "<", "-\n", "`'`", "~~a~~ "}) {
    auto markdown = reference + times(10'000, piece);
    for (auto render : {simple_markdown_to_html, markdown_with_socials_to_html})
      EXPECT_LE(render(markdown).size(), 4 * markdown.size() + 4096) << piece;
  }
}

TEST(Markdown, LongTextsAreRenderedLikeShortOnes) {
  const std::string sentence = "It's *a* [link](/b), [another][c] and `code[0]`, with some more words around them.";
  const std::string html =
      R"(It's <em>a</em> <a href="/b">link</a>, <a href="/d">another</a> and <code>code[0]</code>,)"
      " with some more words around them.";
  auto render = [](const std::string& text) { return simple_markdown_to_html("[c]: /d\n\n" + text); };
  constexpr size_t count = 20'000;
  EXPECT_TRUE(render(times(count, sentence + "\n\n")) == times(count, "<p>" + html + "</p>\n"));
  EXPECT_TRUE(render(times(count, sentence)) == "<p>" + times(count, html) + "</p>\n");
  EXPECT_TRUE(render(times(count, "- " + sentence + "\n")) ==
              "<ul>\n" + times(count, "<li>" + html + "</li>\n") + "</ul>\n");
  EXPECT_TRUE(simple_markdown_to_html(times(2000, "[![a](/thumbnail)](/picture)")) ==
              "<p>" + times(2000, R"(<a href="/picture"><img src="/thumbnail" alt="a" /></a>)") + "</p>\n");
}
