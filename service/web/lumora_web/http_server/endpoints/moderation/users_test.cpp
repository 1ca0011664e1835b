/*
 * Tests the staff endpoints for users through HTTP-like requests and then checks the replies and
 * the database rows. The fixture supplies the accounts ann, ben and mod, and the requests are made
 * as the moderator unless a test says otherwise. Most tests add their own rows first, act through
 * an endpoint and compare whole replies, so a renamed or reordered JSON field fails them too.
 */
#include <thread>

#include "service/web/lumora_web/testing/staff_test.h"

namespace {

TEST_F(StaffTest, FindsAnAccountByTokenAddressOrName) {
  // An account with the oldest form of token, whose prefix differs from that of the others.
  make_user(server.db, {.username = "old", .columns = {{"token", "U:Old"}}});
  // The address begins like a token, which makes it ambiguous to the search.
  make_user(server.db, {.username = "odd", .email_address = "user_odd@example.com"});
  // Marked as deleted by a moderator, so the search must not return it.
  make_user(server.db, {.username = "gone", .columns = {{"mod_deleted_at", utc_now()}}});
  auto find = [&](const char* search) {
    return post("moderation/users/lookup", fmt::format(R"({{"search":"{}"}})", search));
  };
  EXPECT_THAT(find("ann"), testing::StartsWith(
                               R"({"success":true,"maybe_user":{"token":"user_ann","username":"ann","display_name":)"));
  // Each of these must give exactly the reply for "ann". The last one has invisible formatting
  // characters around the address, as pasted text may have.
  for (auto search : {" user_ann ", "ann@example.com", " \u202aAnn@example.com\u202c\u200b"})
    EXPECT_EQ(find(search), find("ann")) << search;
  EXPECT_EQ(value(find("U:Old"), "username"), "old");
  // None of these finds anyone: a blank search, a token prefix in the wrong case, a deleted
  // account, an address taken for a token, an address with an invisible character in its middle,
  // and one whose first letter only looks like an "a".
  for (auto search : {"  ", "u:Old", "gone", "user_odd@example.com", "ann\u200b@example.com", "\uff41nn@example.com"})
    EXPECT_EQ(find(search), R"({"success":true,"maybe_user":null})") << search;
}

TEST_F(StaffTest, FindsPayingUsers) {
  server.db.insert("user_subscriptions", {{"user_token", ann},
                                          {"subscription_namespace", "murmela"},
                                          {"subscription_product_slug", "pro"},
                                          {"maybe_stripe_subscription_id", "sub_1"},
                                          {"maybe_stripe_customer_id", "cus_1"}});
  const auto by_customer = "moderation/users/lookup_by_stripe_customer_id";
  // The spaces around the ID show that it is trimmed before the query.
  EXPECT_EQ(post(by_customer, R"({"stripe_customer_id":" cus_1 "})"), one_line(R"(
      {"success":true,"users":[{"subscription_namespace":"murmela","maybe_stripe_subscription_id":"sub_1",
      "token":"user_ann","email_address":"ann@example.com","username":"ann","display_name":"Ms ann"}]})"));
  // A blank ID must not match ann and ben, who may have no customer ID at all.
  EXPECT_EQ(post(by_customer, R"({"stripe_customer_id":" "})"), R"({"success":true,"users":[]})");

  auto subscribers = post("moderation/users/list_subscribers_by_signup_date", "{}");
  EXPECT_THAT(values(subscribers, "username"), ElementsAre("ann"));
  EXPECT_THAT(
      subscribers,
      HasSubstr(R"("is_temporary":false,"subscription_namespace":"murmela","subscription_product_slug":"pro",)"));
  // The cursor is the ID of the only subscriber, so nothing is left after it.
  EXPECT_EQ(post("moderation/users/list_subscribers_by_signup_date",
                 fmt::format(R"({{"id_cursor":{}}})", value(subscribers, "id"))),
            R"({"success":true,"users":[],"next_cursor":null})");
}

TEST_F(StaffTest, ListsSignUpsInPagesOfAHundred) {
  const std::string name = "CONCAT('new', seq)";
  // The expression is evaluated by the database for each row, which gives 99 accounts with
  // distinct names.
  server.db.insert_many("users", 99, {{"token", name}, {"username", name}, {"email_address", name}});
  auto first = post("moderation/users/list_all_by_signup_date", "{}");
  // The page is filled by the 99 new accounts and mod, newest first, which leaves ben and ann for
  // the second page.
  ASSERT_THAT(values(first, "username"), SizeIs(100));
  EXPECT_EQ(value(first, "username"), "new99");
  auto rest = post("moderation/users/list_all_by_signup_date",
                   fmt::format(R"({{"id_cursor":{}}})", value(first, "next_cursor")));
  EXPECT_THAT(values(rest, "username"), ElementsAre("ben", "ann"));
  EXPECT_EQ(value(rest, "next_cursor"), "null");
}

TEST_F(StaffTest, BansAndUnbans) {
  const auto manage_ban = "/moderation/user_bans/manage_ban";
  // Selects the accounts whose status a moderator has ever set. An account stays in this list
  // after its ban is lifted, so both states can be checked.
  auto banned = [&] {
    return rows("username, is_banned, maybe_mod_comments, maybe_mod_user_token",
                "users WHERE maybe_mod_user_token IS NOT NULL");
  };
  EXPECT_EQ(post(manage_ban, R"({"username":"ANN","is_banned":true,"mod_notes":"spam"})"), done);
  EXPECT_THAT(banned(), ElementsAre("ann 1 spam user_mod"));
  EXPECT_EQ(post(manage_ban, R"({"username":"ann","is_banned":false,"mod_notes":"sorry"})"), done);
  EXPECT_THAT(banned(), ElementsAre("ann 0 sorry user_mod"));
  // The space isn't trimmed, so the name is unknown.
  EXPECT_EQ(post(manage_ban, R"({"username":" ann","is_banned":true,"mod_notes":""})"), "404");
  // Only the two successful requests are recorded. The one that gave a 404 leaves no entry.
  EXPECT_THAT(rows("audit_action", "staff_audit_logs ORDER BY id"), ElementsAre("ban_user", "unban_user"));
}

TEST_F(StaffTest, GetsAPasswordThatSignsInAsTheUser) {
  auto password = value(post("moderation/user_sessions/impersonate", R"({"username":" Ann "})"), "password_token");
  EXPECT_THAT(password, SizeIs(16));
  // LOCATE gives 0 when the text isn't found, so the first column proves that the password isn't
  // stored in readable form. The last column is the lifetime in minutes.
  EXPECT_THAT(rows(fmt::format("LOCATE('{}', user_impersonation_token), ip_address_creation,"
                               " ROUND(TIMESTAMPDIFF(SECOND, created_at, expires_at) / 60)",
                               password),
                   "user_impersonation_requests"),
              ElementsAre("0 10.0.0.7 20"));
  // Signs in with ann's username and the password from above. This also redeems the request, which
  // the listing below depends on.
  EXPECT_THAT(post("login", signed_out, fmt::format(R"({{"username_or_email":"ann","password":"{}"}})", password)),
              HasSubstr(R"("success":true)"));

  // is_redeemed is true only because of the sign-in above. T stands in for the times, which differ
  // in each run.
  const auto listed = one_line(R"(
      {"success":true,"impersonation_requests":[{"impersonator_user_token":"user_mod","impersonator_username":"mod",
      "impersonator_display_name":"Ms mod","impersonated_user_token":"user_ann","impersonated_username":"ann",
      "impersonated_display_name":"Ms ann","is_redeemed":true,"is_expired":false,"expires_at":T,"created_at":T,
      "updated_at":T}],"maybe_cursor":null})");
  EXPECT_EQ(get("moderation/user_sessions/impersonation_requests/list"), listed);
  EXPECT_EQ(get("moderation/user_sessions/impersonation_requests/user/user_ann"), listed);
  // This listing selects by the impersonated user. The moderator made a request but was the target
  // of none, so the list is empty.
  EXPECT_THAT(get("moderation/user_sessions/impersonation_requests/user/user_mod"), HasSubstr(":[]"));
}

TEST_F(StaffTest, MustNameTheUserToImpersonateInExactlyOneWay) {
  make_user(server.db, {.username = "odd", .email_address = "user_odd@example.com", .columns = {{"token", "U:Odd"}}});
  make_user(server.db, {.username = "out", .columns = {{"is_banned", true}}});
  // Pairs a request with either the username that it must reach or the error that it must give. A
  // null field counts as absent, so the second case names the user only once. The third case finds
  // an account by an address that begins like a token, which the user lookup doesn't do.
  const std::pair<const char*, const char*> cases[] = {
      {R"({"user_token":" U:Odd "})", "odd"},
      {R"({"email_address":"Ann@example.com","username":null})", "ann"},
      {R"({"username_email_or_token":"user_odd@example.com"})", "odd"},
      {R"({"username_email_or_token":" user_ben"})", "ben"},
      {R"({"username_email_or_token":"ANN"})", "ann"},
      {R"({"username":""})", "404"},
      {R"({"username":"out"})", "400 Target user is banned"},
      {R"({"username":"ann","user_token":"user_ann"})", "400 Only one lookup field should be provided"},
      {"{}", "400 Provide one of: username, user_token, email_address, or username_email_or_token"},
  };
  for (auto [body, expected] : cases) {
    auto reply = post("moderation/user_sessions/impersonate", body);
    // A reply that is a JSON object means success, but it doesn't name the user. The name is read
    // from the first entry of the listing, which is the request just made.
    if (reply.starts_with('{'))
      reply = value(get("moderation/user_sessions/impersonation_requests/list"), "impersonated_username");
    EXPECT_EQ(reply, expected) << body;
  }
  // One entry for each of the five cases that succeed. The four refused ones must leave none.
  EXPECT_THAT(rows("COUNT(*)", "staff_audit_logs"), ElementsAre("5"));
}

TEST_F(StaffTest, EditsFeatureFlags) {
  auto all = get("moderation/user_feature_flags/list");
  // Compares the keys in order, so it also fails when two descriptors are swapped or one flag is
  // described twice.
  EXPECT_THAT(values(all, "key"), testing::ElementsAreArray(words_of(UserFeatureFlag{})));
  EXPECT_THAT(all, HasSubstr(R"({"key":"api_key","full_name":"API Keys","description":"Access to API key creation"})"));

  // Each edit starts from the same stored flags, api_key and studio. The expected text is in the
  // order of the flags and not of the request: adding hh and studio gives "studio,hh,api_key".
  const std::pair<const char*, const char*> edits[] = {
      {R"({"AddFlags":{"flags":["hh","hh","studio"]}})", "studio,hh,api_key"},
      {R"({"RemoveFlags":{"flags":["studio","hh"]}})", "api_key"},
      {R"({"KeepFlags":{"flags":["studio","hh"]}})", "studio"},
      {R"({"SetExactFlags":{"flags":["use_qt","hh"]}})", "hh,use_qt"},
      {R"({"SetExactFlags":{"flags":[]}})", "none"},
      {R"("ClearAllFlags")", "none"},
  };
  for (auto [action, stored] : edits) {
    // Resets the flags before each edit, so the cases don't depend on each other. The text has a
    // stray space and an unknown name, which the parser must cope with. Without a WHERE clause it
    // changes ben as well, and the check of his flags below relies on that.
    execute("UPDATE users SET maybe_feature_flags = 'api_key, forgotten,studio'");
    EXPECT_EQ(post("moderation/user_feature_flags/user/ann", fmt::format(R"({{"action":{}}})", action)), done);
    EXPECT_THAT(rows("IFNULL(maybe_feature_flags, 'none')", "users WHERE username = 'ann'"), ElementsAre(stored))
        << action;
  }
  // The edit also leaves an entry in audit_logs, a different table from staff_audit_logs.
  EXPECT_THAT(rows("entity_token, entity_action, maybe_actor_user_token, actor_ip_address", "audit_logs LIMIT 1"),
              ElementsAre("user_ann edit_features user_mod 10.0.0.7"));
  EXPECT_EQ(get("moderation/user_feature_flags/user/%20user_ben"), one_line(R"(
      {"success":true,"user_token":"user_ben","username":"ben","display_name":"Ms ben",
      "feature_flags":["studio","api_key"]})"));
  EXPECT_EQ(get("moderation/user_feature_flags/user/nobody"), "404");
  // Editing an unknown user gives a 500, while listing the flags of one gives a 404.
  EXPECT_EQ(post("moderation/user_feature_flags/user/nobody", R"({"action":"ClearAllFlags"})"), "500");
  // An action that needs a list is refused when it comes as a plain string.
  EXPECT_EQ(post("moderation/user_feature_flags/user/ann", R"({"action":"AddFlags"})"), "400");
}

TEST_F(StaffTest, KeepsTheFlagsOfSimultaneousEditsAndUpdatesTheCachedProfile) {
  // Reads the profile before the edits, so that it can be in the cache. Otherwise the last check
  // would pass even if the edits left the cache alone.
  EXPECT_THAT(get("user/ann/profile"), Not(HasSubstr("use_qt")));
  {
    // The threads are joined when this vector is destroyed at the end of the block, so every edit
    // has finished before the flags are read.
    std::vector<std::jthread> editors;
    // One thread per flag, each adding only its own. If two edits read the same stored flags, one
    // would overwrite the other and a flag would be missing at the end.
    for (auto flag : all_variants<UserFeatureFlag>())
      editors.emplace_back([&, flag] {
        EXPECT_EQ(ask("POST", "moderation/user_feature_flags/user/ann", as_mod,
                      fmt::format(R"({{"action":{{"AddFlags":{{"flags":["{}"]}}}}}})", flag)),
                  done);
      });
  }
  // The stored order is that of the enum, so it doesn't depend on which thread finished first.
  EXPECT_THAT(rows("maybe_feature_flags", "users WHERE username = 'ann'"),
              ElementsAre(fmt::to_string(fmt::join(words_of(UserFeatureFlag{}), ","))));
  EXPECT_THAT(get("user/ann/profile"), HasSubstr("use_qt"));
}

TEST_F(StaffTest, ChangesAnAddressAndSeesItsHistory) {
  auto change = [&](const char* user, const char* address) {
    return post("moderation/user_emails/change",
                fmt::format(R"({{"user_token":"{}","new_email":"{}"}})", user, address));
  };
  EXPECT_EQ(change("user_ann", "ann@nowhere"), "400 bad email: email domain must contain a dot");
  // In the raw string, \r is still two characters. It becomes a carriage return only when the
  // server parses the JSON.
  EXPECT_EQ(change("user_ann", R"(a\r@b.c)"), "400 bad email: email address cannot contain control characters");
  // Address cleaning puts "Ben@" in lower case, so it collides with the address of ben.
  EXPECT_EQ(change("user_ann", "Ben@example.com"), "400 email address is already in use");
  // This endpoint takes tokens only, so a username finds nobody.
  EXPECT_EQ(change("ann", "new@example.com"), "404");
  EXPECT_EQ(change(" user_ann ", " New@Example.com "), done);
  // The hash is stored beside the address and must change together with it.
  EXPECT_THAT(rows("email_address, email_gravatar_hash", "users WHERE username = 'ann'"),
              ElementsAre("new@example.com b681d72feaf8bf6a93d9a8ab86679ec3"));

  auto history = get("moderation/user_emails/list/%20ANN");
  // Only the successful change appears in the history. The four refused ones left no row.
  EXPECT_THAT(values(history, "id"), SizeIs(1));
  EXPECT_THAT(history, HasSubstr(R"(,"user":{"user_token":"user_ann","username":"ann",)"));
  EXPECT_THAT(history, EndsWith(one_line(R"(
      "maybe_changed_by_user":{"user_token":"user_mod","username":"mod","display_name":"Ms mod",
      "gravatar_hash":"hash_mod"},"old_email":"ann@example.com","new_email":"new@example.com","ip_address":"10.0.0.7",
      "created_at":T}],"maybe_cursor":null})")));
  EXPECT_EQ(get("moderation/user_emails/list/nobody"), "404");
}

TEST_F(StaffTest, SeesWhoInvitedWhom) {
  // Here ann invites ben. No referral code is given, so the reply must show it as null.
  server.db.insert("user_referrals", {{"invited_user_token", ben},
                                      {"referrer_user_token", ann},
                                      {"maybe_referral_url", "from"},
                                      {"maybe_landing_url", "to"}});
  const auto listed = one_line(R"(
      {"success":true,"referrals":[{
      "invited_user":{"token":"user_ben","username":"ben","display_name":"Ms ben","email_address":"ben@example.com"},
      "referrer_user":{"token":"user_ann","username":"ann","display_name":"Ms ann"},"maybe_referral_code_token":null,
      "maybe_referral_url":"from","maybe_landing_url":"to","created_at":T}],"maybe_cursor":null})");
  EXPECT_EQ(get("moderation/user_referrals/list"), listed);
  // The path has a space and a capital letter, yet it must give the same list as for ann.
  EXPECT_EQ(get("moderation/user_referrals/user/%20Ann/list"), listed);
  // The user ben was invited but has invited nobody, which shows that the list goes by the
  // referrer.
  EXPECT_EQ(get("moderation/user_referrals/user/ben/list"), R"({"success":true,"referrals":[],"maybe_cursor":null})");
}

}  // namespace
