#pragma once
// A fixture for tests of staff endpoints, with the moderator "mod" and the users ann and ben.
#include <regex>

#include "service/web/lumora_web/testing/two_users_test.h"
#include "tests/testing/rows_as_text.h"
#include "tests/testing/support.h"

using testing::ElementsAre, testing::EndsWith, testing::HasSubstr, testing::IsEmpty, testing::Not, testing::SizeIs;

class StaffTest : public TwoUsersTest {
 protected:
  // Sends a request, as the moderator unless `who` is given. The path is relative to /v1/ unless it begins with a
  // slash. In the returned response, each timestamp is replaced by T.
  std::string get(const std::string& path) { return get(path, as_mod); }
  std::string get(const std::string& path, const http::Headers& who) {
    return timeless(ask_at("GET", whole(path), who));
  }
  std::string post(const std::string& path, std::string body) { return post(path, as_mod, std::move(body)); }
  std::string post(const std::string& path, const http::Headers& who, std::string body) {
    return timeless(ask_at("POST", whole(path), who, std::move(body)));
  }

  // Returns all values of the key in the response, in order. Strings are returned without their quotes.
  static std::vector<std::string> values(const std::string& reply, const std::string& key) {
    std::regex pattern('"' + key + R"re(":"?([^",}]*))re");
    return {std::sregex_token_iterator(reply.begin(), reply.end(), pattern, 1), std::sregex_token_iterator()};
  }
  static std::string value(const std::string& reply, const std::string& key) { return values(reply, key).at(0); }

  std::vector<std::string> rows(std::string_view columns, std::string_view from) const {
    return rows_as_text(server.db, columns, from);
  }
  void execute(std::string_view sql) const { must(Transactor(server.db).execute(sql)); }

  const std::string done = R"({"success":true})";
  const UserToken mod = make_user(server.db, {.username = "mod", .role = "mod"});
  const http::Headers as_mod = [&] {
    auto headers = server.signed_in(mod);
    headers.add("X-Forwarded-For", "10.0.0.7");
    return headers;
  }();

 private:
  static std::string whole(const std::string& path) { return path.starts_with('/') ? path : "/v1/" + path; }
  static std::string timeless(const std::string& reply) {
    static const std::regex time(R"("2\d{3}-\d\d-\d\dT\d\d:\d\d:\d\dZ")");
    return std::regex_replace(reply, time, "T");
  }
};
