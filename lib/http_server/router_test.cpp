/*
 * Tests routing, the order of middlewares and the log quota without a server, by calling routers
 * and wrapped handlers directly with requests made by hand. Most routing rules are rows of one
 * table, in which the body of a response tells which route was found and with which values.
 */
#include <gtest/gtest.h>

#include "lib/http_server/access_log.h"
#include "lib/log/log.h"

using http::OtherMethods;

// Responds with the route's pattern and the values of its placeholders.
static http::Response show_route(http::Request& request) {
  http::Response response{.body = std::string(request.route)};
  for (auto& [name, value] : request.path_values) response.body += fmt::format(" {}={}", name, value);
  return response;
}

TEST(HttpRouter, FindsTheRouteOrListsTheAllowedMethods) {
  http::Router router;
  // The routes with placeholders come first, because the order must not matter.
  router.add({"GET", "/tags/{tag}", show_route});
  // Shares its node with the route above but names the placeholder differently, so each method
  // must get its own name.
  router.add({"DELETE", "/tags/{tag_token}", show_route});
  router.add({"GET", "/tags/{tag}/uses", show_route});
  router.add({"GET", "/tags/list", show_route});
  // Makes GET /tags/list/uses end at {page} with 405 instead of falling back to /tags/{tag}/uses,
  // because the path picks the node before the method is looked at.
  router.add({"POST", "/tags/list/{page}", show_route, OtherMethods::NotAllowed});
  router.add({"GET", "/", show_route});
  router.add({"GET", "/hidden", show_route, OtherMethods::NotFound});
  router.set_not_found([](http::Request&) { return http::Response{.status = 404, .body = "no"}; });

  struct Case {
    std::string_view method, path;
    int status;
    std::string_view body, allow = "";
  };
  // "%2F" must not split a segment, "%FF" is not valid UTF-8 and becomes U+FFFD, and "%6c" is
  // decoded before the fixed segments are compared. "/tags" has a node but no routes, hence 404.
  // Allowed methods are listed in the order of registration, with HEAD last where the router
  // answers it itself.
  const Case cases[] = {
      {"GET", "/", 200, "/"},
      {"GET", "/tags/a%2Fb%20c", 200, "/tags/{tag} tag=a/b c"},
      {"GET", "/tags/a%FF", 200, "/tags/{tag} tag=a\uFFFD"},
      {"DELETE", "/tags/x", 200, "/tags/{tag_token} tag_token=x"},
      {"GET", "/tags/list", 200, "/tags/list"},
      {"GET", "/tags/%6cist", 200, "/tags/list"},
      {"GET", "/tags/list/uses", 405, "", "POST"},
      {"GET", "/tags/other/uses", 200, "/tags/{tag}/uses tag=other"},
      {"DELETE", "/tags/list", 405, "", "GET, HEAD"},
      {"PUT", "/tags/x", 405, "", "GET, DELETE, HEAD"},
      {"HEAD", "/tags/x", 200, ""},
      {"HEAD", "/tags/list/2", 405, "", "POST"},
      {"HEAD", "/hidden", 404, "no"},
      {"GET", "/tags/", 404, "no"},
      {"GET", "/tags/x/", 404, "no"},
      {"GET", "/tags", 404, "no"},
      {"GET", "", 404, "no"},
      {"OPTIONS", "*", 404, "no"},
  };
  for (const Case& c : cases) {
    http::Request request;
    request.method = c.method;
    request.path = c.path;
    auto response = router(request);
    EXPECT_EQ(response.status, c.status) << c.method << ' ' << c.path;
    EXPECT_EQ(response.body, c.body) << c.method << ' ' << c.path;
    // The router adds this header as "Allow", so the lookup must ignore case.
    EXPECT_EQ(response.headers.get("allow").value_or(""), c.allow) << c.method << ' ' << c.path;
  }
}

TEST(HttpRouter, TheSameRouteTwiceEndsTheProgram) {
  // Starts the test program anew for the death test instead of only forking it, which is
  // unreliable once there are other threads.
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  http::Router router;
  router.add({"GET", "/a/{b}", show_route});
  // The braces are escaped because the expected message is a regular expression.
  EXPECT_DEATH(router.add({"GET", "/a/{c}", show_route}), "Two routes are registered for GET /a/\\{c\\}");
}

TEST(HttpRouter, MiddlewaresWrapTheHandlerFromTheOutside) {
  auto mark = [](std::string name) {
    // Leaves its name in the query on the way in and in the body on the way out, so that both
    // orders show.
    return [name](http::Request& request, const http::Handler& next) {
      request.query += name;
      auto response = next(request);
      response.body += name;
      return response;
    };
  };
  auto handler =
      http::wrap({mark("a"), mark("b")}, [](http::Request& r) { return http::Response{.body = r.query + "|"}; });
  http::Request request;
  // The query becomes "ab" before the handler adds "|". Then b returns before a, which appends
  // "ba".
  EXPECT_EQ(handler(request).body, "ab|ba");
}

TEST(HttpRouter, LeavesRoomInTheLogForTheOutcomeOfARequest) {
  http::Router router;
  router.add({"GET", "/flood", [](http::Request&) {
                for (int i = 0; i < 5000; ++i) log_info("{}", i);
                return http::Response{};
              }});
  http::Request request;
  request.method = "GET";
  request.path = "/flood";
  testing::internal::CaptureStderr();
  // The access log is outside the router, so it writes its line after the router's own quota scope
  // has ended.
  http::wrap({http::access_log("%s came of it", {})}, router)(request);
  auto log = testing::internal::GetCapturedStderr();
  EXPECT_TRUE(log.ends_with("200 came of it\n"));
  // The handler logs 5000 lines, so this fails if the quota doesn't cut them short.
  EXPECT_LT(std::ranges::count(log, '\n'), 1010);
}
