/*
 * Sends requests with chosen headers to the guards and compares the resulting status with tables
 * of expected values. Most tests go through the GuardsTest fixture, whose helper turns a guard's
 * result into a status code, while users, sessions and keys are rows inserted straight into the
 * test server's database. Since a session lookup can leave an entry in the cache, the order of
 * calls matters: some tests warm the cache first, then change the database or the cache entry and
 * look again. The tests of a failing or paused Redis start a Redis of their own, so that they can
 * reconfigure it.
 */
#include "service/web/lumora_web/http_server/session/guards.h"

#include <gtest/gtest.h>

#include <regex>

#include "lib/caching/redis_caching/redis_keys.h"
#include "lib/time/time.h"
#include "lib/zentile_api_key/zentile_api_key.h"
#include "schema/database/mysql_queries/stored_credential.h"
#include "service/web/lumora_web/testing/test_server.h"
#include "tests/testing/test_service.h"

namespace {

// GoogleTest constructs the fixture anew for each test, so `server` is fully built before a test
// body runs. A test that must prepare something before the server starts can't use this class.
class GuardsTest : public testing::Test {
 protected:
  // Returns 200 if the guard accepts a request with these headers, and otherwise the status of its error.
  template <class T>
  int status(Result<T, CommonWebError> (*guard)(const Call&), http::Headers headers) {
    // The guard is called directly, without routing or an endpoint, so the status comes from the
    // guard alone. Headers are taken by value, which lets a table row be reused for several
    // guards.
    http::Request request;
    request.headers = std::move(headers);
    auto caller = guard({request, *server.state});
    return caller ? 200 : caller.error().status_code();
  }
  // Inserts a new user on each call and returns the headers of a session for that user. Tests that
  // need the user's token call make_user() themselves.
  http::Headers signed_in(UserRow user) { return server.signed_in(make_user(server.db, std::move(user))); }

  TestServer server;
  // Serves as the end time of sessions, keys and subscriptions that must already be over when a
  // guard looks at them.
  const DateTime past = utc_now() - std::chrono::seconds(1);
};

TEST_F(GuardsTest, SessionsHaveTheRightsOfTheirUsers) {
  // Creates a role whose slug differs from "admin" only in case and which is given just one
  // harmless permission. Its user must pass as an ordinary user (200) but not as a moderator
  // (401), so the slug has to match exactly.
  server.db.insert("user_roles", {{"slug", "Admin"}, {"can_use_tts", 1}});
  auto ann = make_user(server.db, {.role = "admin"});
  auto forged = server.signed_in(ann);
  // Appending one character to the cookie breaks its signature. Decoding then fails with an error,
  // which the guards report as 500, whereas a missing cookie only means an anonymous caller and
  // gives 401.
  forged.set("Cookie", std::string(*forged.get("Cookie")) + "x");
  struct {
    const char* who;
    http::Headers headers;
    // Expected statuses: `user` applies to both require_user_session() and
    // require_user_session_extended(), `moderator` to require_moderator(). A banned admin gets 401
    // in both columns.
    int user, moderator;
  } cases[] = {
      {"nobody", {}, 401, 401},
      {"a forger", forged, 500, 500},
      {"a user", signed_in({}), 200, 401},
      {"a moderator", signed_in({.role = "mod"}), 200, 200},
      {"an admin", signed_in({.role = "admin"}), 200, 200},
      {"an admin by name only", signed_in({.role = "Admin"}), 200, 401},
      {"a banned admin", signed_in({.role = "admin", .columns = {{"is_banned", true}}}), 401, 401},
      {"somebody logged out", server.session_cookie(make_session(server.db, ann, {{"deleted_at", past}})), 401, 401},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.who);
    EXPECT_EQ(status(require_user_session, c.headers), c.user);
    EXPECT_EQ(status(require_user_session_extended, c.headers), c.user);
    EXPECT_EQ(status(require_moderator, c.headers), c.moderator);
  }
}

TEST_F(GuardsTest, ExtendedSessionsIncludeSubscriptionsAndFlags) {
  auto ann = make_user(server.db, {.columns = {{"maybe_feature_flags", "hh,studio"}}});
  auto subscribe = [&](const char* product, DateTime end) {
    server.db.insert("user_subscriptions", {{"user_token", ann},
                                            {"subscription_namespace", "zentile"},
                                            {"subscription_product_slug", product},
                                            {"subscription_expires_at", end}});
  };
  // The first subscription expires after the second, so the order expected below can't come from
  // sorting by the nearest expiry. The one called "over" ended a second ago and must be left out,
  // which leaves two of three.
  subscribe("first", utc_now() + std::chrono::hours(2));
  subscribe("over", past);
  subscribe("second", utc_now() + std::chrono::hours(1));

  http::Request request;
  request.headers = server.signed_in(ann);
  auto session = must(require_user_session_extended({request, *server.state}));
  EXPECT_EQ(session.user_token, ann);
  EXPECT_TRUE(session.feature_flags.has_flag(UserFeatureFlag::Studio));
  // ASSERT rather than EXPECT, because the lines below index into the vector and must not run if
  // it is shorter.
  ASSERT_EQ(session.subscription_plans.size(), 2);
  EXPECT_EQ(session.subscription_plans[0].subscription_product_slug, "first");
  EXPECT_EQ(session.subscription_plans[1].subscription_product_slug, "second");
}

TEST_F(GuardsTest, ACachedSessionShowsChangesLate) {
  auto ann = make_user(server.db);
  auto session = make_session(server.db, ann);
  auto browser = server.session_cookie(session);
  // This first request puts the session into the cache. After the ban, the plain guard still
  // answers 200 from that entry, while the extended guard reads the database and answers 401.
  EXPECT_EQ(status(require_user_session, browser), 200);
  must(Transactor(server.db).execute("UPDATE users SET is_banned = TRUE"));
  EXPECT_EQ(status(require_user_session, browser), 200);
  EXPECT_EQ(status(require_user_session_extended, browser), 401);

  http::Request request;
  request.headers = browser;
  // Once the entry is gone, the next lookup has to read the database and sees the ban.
  server.state->session_checker.try_delete_session_cache(request);
  EXPECT_EQ(status(require_user_session, browser), 401);

  auto key = RedisTtlCache::cache_key(RedisCacheKeys::session_record_user(session.text));
  must(Transactor(server.db).execute("UPDATE users SET is_banned = FALSE"));
  // Overwrites the cache entry after the ban is lifted. A cached "null" is a valid value that
  // means no user, so the guard answers 401 without asking the database. "{}" lacks the record's
  // fields and is ignored, so the database decides and the answer is 200.
  for (auto [cached, expected] : {std::pair("null", 401), {"{}", 200}}) {
    must(server.state->redis.command("SET", key, cached));
    EXPECT_EQ(status(require_user_session, browser), expected) << cached;
  }
}

TEST_F(GuardsTest, IgnoresStaffWhomAnOlderServerHasCached) {
  auto staff = make_user(server.db, {.role = "mod"});
  auto session = make_session(server.db, staff);
  auto user = json::write(must(mysql_queries::get_user_session_by_token(server.db, session.text)).value());
  // Cuts out the field together with its trailing comma, so that the rest remains valid JSON. The
  // entry then differs from a current one only in the missing field.
  auto cached = std::regex_replace(user, std::regex(R"("is_impersonated":\w+,)"), "");
  must(server.state->redis.command("SET", RedisTtlCache::cache_key(RedisCacheKeys::session_record_user(session.text)),
                                   cached));
  // The planted entry still describes a moderator who isn't banned. If it were used, the guard
  // would return 200; the expected 401 shows that the database was read instead.
  must(Transactor(server.db).execute("UPDATE users SET is_banned = TRUE"));
  EXPECT_EQ(status(require_moderator, server.session_cookie(session)), 401);
}

TEST_F(GuardsTest, ReadsTheDatabaseIfTheCacheFails) {
  auto ann = make_user(server.db);
  http::Request request;
  request.headers = server.signed_in(ann);
  // Builds a checker on the given Redis but with the server's cookies and database, so the same
  // request can be decoded. It tries a deletion as well as a lookup, and neither may keep the user
  // from being found.
  auto is_found = [&](const redis::Pool& redis) {
    SessionChecker checker(server.state->session_cookies, server.db.pool(),
                           RedisTtlCache(redis, std::chrono::seconds(60)));
    checker.try_delete_session_cache(request);
    auto user = checker.maybe_get_user_session(request);
    return user && *user && (*user)->user_token == ann;
  };
  // Covers a Redis that can't be reached at all. The settings below cover one that answers but
  // refuses writes.
  EXPECT_TRUE(is_found(redis::Pool({.url = "redis://127.0.0.1:1"})));
  TestService service("redis");
  redis::Pool redis({.url = service.url()});
  for (auto setting : {"maxmemory", "min-replicas-to-write"}) {  // full, or rejecting all writes
    must(redis.command("CONFIG", "SET", setting, "1"));
    // Confirms that the setting really makes writes fail; otherwise, the next check would prove
    // nothing. With "maxmemory" the limit is one byte, and with "min-replicas-to-write" one
    // replica is required but none is attached.
    EXPECT_FALSE(redis.command("SET", "a", "b"));
    EXPECT_TRUE(is_found(redis)) << setting;
    must(redis.command("CONFIG", "SET", setting, "0"));
  }
  // Shows that writes work again after both settings are reset, so the failures above came from
  // the settings.
  must(redis.command("SET", "a", "b"));
}

TEST(SessionCache, ForgetsAChangedSessionEvenIfRedisPauses) {
  TestService service("redis");
  // The variable must be set before TestServer is constructed, which is why this test doesn't use
  // the fixture. Locals are destroyed in reverse order, so the server goes away before its Redis.
  SetEnvironment url("REDIS_0_URL", service.url());
  TestServer server;
  const auto& redis = server.state->redis;
  auto session = make_session(server.db, make_user(server.db));
  auto browser = server.session_cookie(session);
  auto key = RedisTtlCache::cache_key(RedisCacheKeys::session_record_user(session.text));
  // Logging out comes last because it ends the session, and the GET at the start of each round
  // needs a valid one to fill the cache.
  for (auto [path, body] : {std::pair("/v1/user/edit_username", R"({"display_name":"Anna"})"), {"/v1/logout", ""}}) {
    EXPECT_EQ(server.ask("GET", "/v1/session", browser).status, 200);  // caches the session
    must(redis.command("CLIENT", "PAUSE", "800"));                     // in milliseconds
    EXPECT_EQ(server.ask("POST", path, browser, body).status, 200);
    // Redis holds commands back during the pause, so the deletion has to outlast a delay of 800
    // ms. A leftover entry would show the old name or keep the ended session usable.
    EXPECT_EQ(must(redis.command("EXISTS", key)).integer, 0) << path;
  }
}

TEST_F(GuardsTest, AttributeTheTaskToTheUser) {
  auto ann = make_user(server.db);
  server.db.insert("api_keys", {{"owner_user_token", ann}, {"api_key", mysql_queries::stored_credential("key_ann")}});
  http::Request browser, program;
  browser.headers = server.signed_in(ann);
  program.headers = {{"Authorization", "key_ann"}};
  const auto& checker = server.state->session_checker;
  // The order matters for the first two: the first call reads the database and fills the cache,
  // and the second finds the entry there. Both paths must record the user.
  const std::function<bool()> ways[] = {
      [&] { return checker.maybe_get_user_session(browser).has_value(); },
      [&] { return checker.maybe_get_user_session(browser).has_value(); },  // from the cache
      [&] { return checker.maybe_get_user_session_extended(browser).has_value(); },
      [&] { return require_any_session_or_key({browser, *server.state}).has_value(); },
      [&] { return require_api_key_user({program, *server.state}).has_value(); },
  };
  for (const auto& finds : ways) {
    // Clears what the previous round recorded, so that each way has to set the user itself.
    runtime::task_values().caller.user.clear();
    EXPECT_TRUE(finds());
    EXPECT_EQ(runtime::task_values().caller.user, ann.text);
  }
}

TEST_F(GuardsTest, EachGuardAcceptsOnlyItsKindsOfCredentials) {
  // Stores the key in its stored form, while requests send the key itself. A row below sends the
  // stored form and expects 401, so a value copied from the table is no use as a key.
  auto key_of = [&](const UserToken& user, std::string key, Columns columns = {}) {
    columns.insert(columns.end(), {{"owner_user_token", user}, {"api_key", mysql_queries::stored_credential(key)}});
    server.db.insert("api_keys", columns);
  };
  auto mcp_session_of = [&](const UserToken& user, std::string secret, DateTime end) {
    server.db.insert("mcp_sessions", {{"user_token", user},
                                      {"private_session_token", mysql_queries::stored_credential(secret)},
                                      {"expires_at", end}});
  };
  auto ann = make_user(server.db), ben = make_user(server.db, {.columns = {{"is_banned", true}}});
  auto tomorrow = utc_now() + std::chrono::hours(24);
  key_of(ann, "key_ann");
  key_of(ann, "key_revoked", {{"maybe_deleted_at", past}});
  key_of(ben, "key_ben");
  mcp_session_of(ann, "mcp_session_ann", tomorrow);
  mcp_session_of(ann, "mcp_session_old", past);
  mcp_session_of(ben, "mcp_session_ben", tomorrow);

  auto browser = server.signed_in(ann);
  // Combines a valid cookie with a revoked key. The 401 in all columns shows that the guards don't
  // fall back to the cookie when the header is rejected.
  auto both = browser;
  both.add("Authorization", "key_revoked");
  auto authorization = [](std::string value) { return http::Headers{{"Authorization", std::move(value)}}; };
  // Expected statuses for the three guards. The scheme may be left out, its case doesn't matter
  // and extra spaces are skipped, as " bearer  key_ann " shows, but "Basic" is refused. A forged
  // cookie gives 500 where cookies are read and 401 from require_api_key_user(), which accepts no
  // cookie.
  struct {
    http::Headers headers;
    int any, api_or_web, api_key;
  } cases[] = {
      {{}, 401, 401, 401},
      {browser, 200, 200, 401},
      {both, 401, 401, 401},
      {server.signed_in(ben), 401, 401, 401},
      {{{"Cookie", "session=forged"}}, 500, 500, 401},
      {authorization("key_ann"), 200, 200, 200},
      {authorization(" bearer  key_ann "), 200, 200, 200},
      {authorization("Basic key_ann"), 401, 401, 401},
      {authorization("Bearer"), 401, 401, 401},
      {authorization("key_ann\xc3\xa4"), 401, 401, 401},
      {authorization("key_ben"), 401, 401, 401},
      {authorization(mysql_queries::stored_credential("key_ann")), 401, 401, 401},
      {authorization("Key mcp_session_ann"), 200, 401, 401},
      {authorization("mcp_session_old"), 401, 401, 401},
      {authorization("mcp_session_ben"), 401, 401, 401},
      {authorization("mcp_session_"), 401, 401, 401},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.headers.get("Authorization").value_or("cookie or nothing"));
    EXPECT_EQ(status(require_any_session_or_key, c.headers), c.any);
    EXPECT_EQ(status(require_api_or_web_session, c.headers), c.api_or_web);
    EXPECT_EQ(status(require_api_key_user, c.headers), c.api_key);
  }

  http::Request request;
  request.headers = browser;
  auto visitor = AnonymousVisitorTrackingToken::generate();
  auto cookie = server.state->visitor_cookies.make_new_cookie_with_apriori_token(visitor, request);
  // Sends both cookies in one header, so that the web session's result also carries the visitor's
  // token.
  request.headers.set("Cookie", fmt::format("{}; visitor={}", *browser.get("Cookie"), cookie->value));
  auto caller = must(require_any_session_or_key({request, *server.state}));
  EXPECT_EQ(caller.user_token, ann);
  EXPECT_EQ(caller.credential, CallerCredentialKind::WebSession);
  EXPECT_EQ(caller.maybe_avt_token, visitor);

  // The cookies stay in the request, yet the caller now counts as an MCP session and has no
  // visitor token.
  request.headers.set("Authorization", "Key mcp_session_ann");
  caller = must(require_any_session_or_key({request, *server.state}));
  EXPECT_EQ(caller.credential, CallerCredentialKind::McpSession);
  EXPECT_TRUE(caller.maybe_mcp_session_token);
  EXPECT_FALSE(caller.maybe_avt_token);
  EXPECT_EQ(get_authorization_header_mcp_private_session_token(request)->text, "mcp_session_ann");
  request.headers.set("Authorization", "key_ann");
  EXPECT_FALSE(get_authorization_header_mcp_private_session_token(request));
}

TEST_F(GuardsTest, ProgramsAreRecognizedByTheirCredential) {
  // None of these credentials is stored in the database, so the guard must go by their form.
  // Values that look like neither an API key nor an MCP session pass, with or without a known
  // scheme.
  for (auto [header, expected] : {std::pair("zentile_api_1", 401),
                                  {"bearer  zentile_api_1", 401},
                                  {"Key mcp_session_1", 401},
                                  {"Basic emVudGlsZV9hcGlfMQ==", 200},
                                  {"Bearer eyJhbGciOiJIUzI1NiJ9", 200},
                                  {"", 200}})
    EXPECT_EQ(status(reject_program, {{"Authorization", header}}), expected) << header;
}

TEST_F(GuardsTest, WorkersPresentOneOfTheSharedKeys) {
  // Spaces around an item are trimmed and the empty item is dropped, which leaves the keys "k1",
  // "k2" and "bearer". Although "bearer" is configured, a header with just that word gets 401,
  // because it is read as a scheme without a key. "Bearer k1 k2" fails since "k1 k2" as a whole is
  // no key.
  server.state->internal_api_keys = InternalApiKey::parse_comma_separated_list(" k1 ,,k2, bearer");
  for (auto [header, expected] : {std::pair("Bearer k1", 200),
                                  {"KEY  k2", 200},
                                  {"k1", 200},
                                  {"Token k1", 401},
                                  {"Bearer k1 k2", 401},
                                  {"bearer", 401},
                                  {"k3", 401},
                                  {" ", 401}})
    EXPECT_EQ(status(require_internal_api_key, {{"Authorization", header}}), expected) << header;
  EXPECT_EQ(status(require_internal_api_key, {}), 401);

  server.state->internal_api_keys = InternalApiKey::parse_comma_separated_list("");
  EXPECT_EQ(status(require_internal_api_key, {{"Authorization", "k1"}}), 401) << "no key is configured";
}

TEST(ApiKeys, NewOnesAreLongAndDiffer) {
  // The prefix takes 12 of the 52 characters, which leaves 40 that can differ between keys.
  auto key = generate_api_key();
  EXPECT_EQ(key.size(), 52);
  EXPECT_TRUE(key.starts_with("zentile_api_"));
  EXPECT_NE(key, generate_api_key());
}

}  // namespace
