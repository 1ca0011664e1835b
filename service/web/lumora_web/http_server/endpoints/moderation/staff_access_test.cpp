/*
 * Checks the rules that all staff endpoints share: who is let in, that changes depend on the audit
 * log, and how lists are paged. The access tests walk the server's own route table, so a new staff
 * route is covered without being named here. The other tests send fixed sets of requests and
 * compare the database or the answers. The expected numbers of open routes must be updated when
 * routes are added or removed.
 */
#include "service/web/lumora_web/testing/staff_test.h"

namespace {

// Bodies are parsed before the session is checked. This one is valid for every route.
constexpr const char* any_body = R"({
    "search": "", "stripe_customer_id": "", "username": "ann", "is_banned": true, "mod_notes": "", "credits": 1,
    "action": "ClearAllFlags", "user_token": "user_ann", "new_email": "", "ip_address": "", "delete": true,
    "kill_action": "all_pending", "job_statuses": [], "target": "all_jobs", "user_role_slug": "mod", "set_delete": true,
    "name": "", "can_directly_have_models": true, "can_have_subcategories": true, "can_only_mods_apply": true,
    "is_mod_approved": true})";

class StaffAccessTest : public StaffTest {
 protected:
  // Returns the patterns of all staff routes that accept this caller.
  std::vector<std::string_view> open_to(const http::Headers& who) {
    std::vector<std::string_view> open;
    for (const auto& route : endpoint_routes()) {
      // Staff routes live under two prefixes, since the older ones lack /v1. All other routes are
      // skipped.
      if (!route.pattern.starts_with("/v1/moderation/") && !route.pattern.starts_with("/moderation/")) continue;
      // Fills each placeholder, so "/moderation/token_info/{token}" becomes
      // "/moderation/token_info/x".
      auto path = std::regex_replace(std::string(route.pattern), std::regex(R"(\{\w+\})"), "x");
      // Any status but 401 counts as open. Nothing has to exist under the name x: a 404 or 400
      // also shows that the caller got past the check. The requests are really carried out,
      // including changes to the user ann.
      if (server.ask(std::string(route.method), path, who, route.method == "POST" ? any_body : "").status != 401)
        open.push_back(route.pattern);
    }
    return open;
  }
};

TEST_F(StaffAccessTest, EveryRouteRejectsAnonymousCallersUsersBannedStaffAndStaffWhoActAsAColleague) {
  auto banned = make_user(server.db, {.role = "admin", .columns = {{"is_banned", true}}});
  // This session belongs to an admin but names mod as the user being impersonated. Neither role
  // may give access in that case.
  auto as_colleague =
      make_session(server.db, make_user(server.db, {.role = "admin"}), {{"maybe_impersonation_user_token", mod}});
  EXPECT_THAT(open_to(signed_out), IsEmpty());
  EXPECT_THAT(open_to(as_ben), IsEmpty());
  EXPECT_THAT(open_to(server.signed_in(banned)), IsEmpty());
  EXPECT_THAT(open_to(server.session_cookie(as_colleague)), IsEmpty());
  // Also proves that the loop finds routes at all. Without it, the empty results above would pass
  // even if no route matched the prefixes.
  EXPECT_THAT(open_to(as_mod), SizeIs(53));
}

TEST_F(StaffAccessTest, TheOlderRoutesRequireAPermissionWhateverTheRoleIsCalled) {
  // Takes the permission away but leaves the name of the role, to show that the older routes look
  // at the permission.
  execute("UPDATE user_roles SET can_ban_users = FALSE WHERE slug = 'admin'");
  auto open = open_to(server.signed_in(make_user(server.db, {.role = "admin"})));
  execute("UPDATE user_roles SET can_ban_users = TRUE WHERE slug = 'admin'");
  // erase_if returns how many it removed, which leaves only the older routes in open. Together 35
  // + 3 = 38 routes stay open, against 53 for mod.
  EXPECT_EQ(std::erase_if(open, [](auto pattern) { return pattern.starts_with("/v1/"); }), 35);
  EXPECT_THAT(open, ElementsAre("/moderation/token_info/{token}", "/moderation/stats/tts_voices",
                                "/moderation/stats/on_prem_workers"));

  // The reverse case: an unfamiliar role name with the permission to ban. It opens 51 routes, two
  // fewer than mod, and lacks can_edit_other_users_tts_models.
  server.db.insert("user_roles",
                   {{"slug", "bouncer"}, {"can_ban_users", true}, {"can_edit_other_users_tts_models", false}});
  EXPECT_THAT(open_to(server.signed_in(make_user(server.db, {.role = "bouncer"}))), SizeIs(51));
}

TEST_F(StaffAccessTest, NoChangeIsMadeWithoutAnEntryInTheAuditLog) {
  make_wallet(server.db, ann, 0, {}, WalletToken("wallet_1"));
  // Gathers in one row what the five changes below would touch. The subquery on wallets has no
  // condition, so it works only while there is at most one wallet.
  auto state = [&] {
    return rows(
        "is_banned, email_address, maybe_feature_flags, version, (SELECT banked_credits FROM wallets),"
        " (SELECT COUNT(*) FROM wallet_ledger_entries), (SELECT COUNT(*) FROM user_impersonation_requests),"
        " (SELECT COUNT(*) FROM user_email_changes), (SELECT COUNT(*) FROM audit_logs)",
        "users WHERE username = 'ann'");
  };
  const std::pair<const char*, const char*> changes[] = {
      {"moderation/user_sessions/impersonate", R"({"username":"ann"})"},
      {"/moderation/user_bans/manage_ban", R"({"username":"ann","is_banned":true,"mod_notes":""})"},
      {"moderation/user_feature_flags/user/ann", R"({"action":{"AddFlags":{"flags":["studio"]}}})"},
      {"moderation/user_emails/change", R"({"user_token":"user_ann","new_email":"new@example.com"})"},
      {"moderation/wallet/wallet_1/add_banked_balance", R"({"credits":5})"},
  };
  auto before = state();
  // With its table renamed, writing the audit entry fails. Each change must then answer 500 and
  // leave nothing behind.
  execute("RENAME TABLE staff_audit_logs TO mislaid");
  for (auto [path, body] : changes) EXPECT_EQ(post(path, body), "500") << path;
  execute("RENAME TABLE mislaid TO staff_audit_logs");
  EXPECT_EQ(state(), before);

  // The same requests now succeed, which shows that the missing table caused the failures above
  // and not the requests themselves.
  for (auto [path, body] : changes) EXPECT_THAT(post(path, body), HasSubstr(R"("success":true)")) << path;
  auto log = get("moderation/staff_audit_logs/list");
  // The log starts with the newest entry, so the actions appear in the reverse order of the
  // changes.
  EXPECT_THAT(values(log, "audit_action"),
              ElementsAre("add_wallet_banked_balance", "change_user_email", "edit_user_feature_flags", "ban_user",
                          "impersonate_user_request"));
  EXPECT_THAT(values(log, "maybe_entity_type"), ElementsAre("wallet", "user", "user", "user", "user"));
  EXPECT_THAT(values(log, "maybe_entity_token"),
              ElementsAre("wallet_1", "user_ann", "user_ann", "user_ann", "user_ann"));
  EXPECT_THAT(log, EndsWith(one_line(R"(
      "maybe_target_username":"ann","maybe_target_display_name":"Ms ann","staff_user_token":"user_mod",
      "staff_username":"mod","staff_display_name":"Ms mod","staff_ip_address":"10.0.0.7","created_at":T}],
      "maybe_cursor":null})")));
  EXPECT_THAT(values(log, "id"), IsEmpty());
}

// Each table gets 1001 rows, one more than the largest page, so exactly one row is left for the
// second page.
TEST_F(StaffAccessTest, EachListHasItsOwnPageSizeAndCursors) {
  auto& db = server.db;
  // Both strings are SQL expressions: token gives t1, t2 and so on, while of_ann is a quoted
  // constant.
  const std::string token = "CONCAT('t', seq)", of_ann = "'user_ann'";
  db.insert_many("staff_audit_logs", 1001, {{"token", token}});
  db.insert_many("user_impersonation_requests", 1001,
                 {{"token", token},
                  {"user_impersonation_token", token},
                  {"impersonated_user_token", of_ann},
                  {"impersonator_user_token", of_ann}});
  db.insert_many("user_email_changes", 1001, {{"user_token", of_ann}});
  db.insert_many("users", 1001, {{"token", token}, {"username", token}, {"email_address", token}});
  db.insert_many("user_referrals", 1001, {{"invited_user_token", token}, {"referrer_user_token", of_ann}});
  const std::pair<const char*, size_t> lists[] = {
      {"staff_audit_logs/list", 50},
      {"user_sessions/impersonation_requests/list", 50},
      {"user_sessions/impersonation_requests/user/user_ann", 50},
      {"user_emails/list/ann", 100},
      {"user_referrals/list", 100},
      {"user_referrals/user/ann/list", 100},
  };
  for (auto [list, usual] : lists) {
    SCOPED_TRACE(list);
    auto page = [&](const char* path, const std::string& query) {
      return get(fmt::format("moderation/{}?{}", path, query));
    };
    EXPECT_THAT(values(page(list, ""), "created_at"), SizeIs(usual));
    // A limit of 5000 is cut to 1000 and not refused.
    auto largest = page(list, "limit=5000");
    EXPECT_THAT(values(largest, "created_at"), SizeIs(1000));
    auto cursor = "cursor=" + value(largest, "maybe_cursor");
    auto rest = page(list, cursor);
    EXPECT_THAT(values(rest, "created_at"), SizeIs(1));
    EXPECT_EQ(value(rest, "maybe_cursor"), "null");
    // A cursor is valid only for the list that issued it. This holds even between the two lists of
    // impersonation requests, which could otherwise be mixed up unnoticed.
    for (auto [other, _] : lists) {
      if (other == list) continue;
      EXPECT_EQ(page(other, cursor), "400 Invalid pagination cursor.") << other;
    }
  }
}

}  // namespace
