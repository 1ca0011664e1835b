/*
 * Lets a browser opt in to or out of the alpha by means of the `enable-alpha` cookie. One endpoint
 * shows a small page that reports, sets or removes the cookie, and the other sets it at once and
 * redirects to the homepage. Both build it with alpha_cookie, so name, domain and Secure flag
 * agree.
 */
#include "lib/http/cookie.h"
#include "lib/log/log.h"
#include "service/web/lumora_web/http_server/answer.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"
#include "service/web/lumora_web/state/server_state.h"

namespace {

struct QueryFields {
  // Has three states: absent asks for the status, true sets the cookie and false removes it.
  std::optional<bool> enable;
};

http::Cookie alpha_cookie(const Call& call) {
  const auto& config = call.server.env_config;
  http::Cookie cookie{.name = "enable-alpha", .value = "true", .secure = config.cookie_secure};
  // Browsers only replace or remove a cookie if its domain matches, so setting and removal must
  // use the same one.
  cookie.domain = config.cookie_domain;
  cookie.make_permanent();
  return cookie;
}

Result<http::Response, CommonWebError> enable_alpha(Call& call, Query<QueryFields> query) {
  log_info("GET /alpha");
  auto cookie = alpha_cookie(call);
  std::string what;
  if (!query->enable) {
    // Only presence counts, so a request with `enable-alpha=false` is also reported as true.
    bool is_set = http::find_cookie(call.request.headers, cookie.name).has_value();
    what = fmt::format("<p>Current `{}` cookie state = {}</p>", cookie.name, is_set);
  } else {
    what = fmt::format("<h2>{} `{}` cookie</h2>", *query->enable ? "setting" : "unsetting", cookie.name);
    if (!*query->enable) cookie.make_removal();
  }
  http::Response page{.headers = {{"Content-Type", "text/html; charset=utf-8"}}};
  page.body = "<h1>Sonbrix 2.0</h1>" + what +
              R"( <a href="/alpha?enable=true">I want Sonbrix 2.0</a>)"
              R"( | <a href="/alpha?enable=false">I don't want Sonbrix 2.0</a>)"
              R"( | <a href="/alpha">status</a>)";
  // A status request must leave the browser's cookie as it is, so it gets no Set-Cookie header.
  if (query->enable) page.headers.add("Set-Cookie", cookie.to_set_cookie());
  return page;
}

}  // namespace

http::Response enable_alpha_handler(Call& call) { return answer(call, enable_alpha); }
http::Response enable_alpha_easy_handler(Call& call) {
  log_info("GET /enable");
  return {.status = 302,
          .headers = {{"Location", call.server.env_config.website_homepage_redirect},
                      {"Set-Cookie", alpha_cookie(call).to_set_cookie()}}};
}
