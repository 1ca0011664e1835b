/*
 * Drives the staff endpoints for alerts, dashboards, jobs, the speech queue, token lookup, address
 * bans and debug logs through whole requests, and compares the answers as text. The tests put rows
 * straight into the database or set fields of the server state, then call get and post. A path
 * without a leading slash is requested below /v1/, while one with a leading slash is used as it
 * stands. A refused request yields its status, with the message if there is one.
 */
#include "service/web/lumora_web/testing/staff_test.h"

namespace {

TEST_F(StaffTest, AlertsTheOperators) {
  std::vector<NotificationDetails> alerts;
  auto& pager = server.state->pager;
  // The replacement sender collects the alerts instead of delivering them. It stops the worker at
  // the second alert, because run_worker is called on the test's own thread and has to return
  // before the checks can run.
  pager = Pager({}, [&](const PagerSettings&, const NotificationDetails& alert) -> Result<void> {
    alerts.push_back(alert);
    if (alerts.size() == 2) pager.shutdown_worker();
    return {};
  });
  ASSERT_EQ(post("moderation/alerts/send", "{}"), done);
  // The empty description must survive as it is, unlike the missing one in the first request.
  ASSERT_EQ(post("moderation/alerts/send", R"({"title":"Fire","description":"","urgency":"high"})"), done);
  pager.run_worker();
  EXPECT_EQ(alerts[0].title, "Moderation Alert");
  EXPECT_EQ(alerts[0].description, "This moderation alert does not have a description.\n\nSent by: mod");
  EXPECT_EQ(alerts[0].urgency, std::nullopt);
  EXPECT_EQ(alerts[0].http_path, "/v1/moderation/alerts/send");
  EXPECT_EQ(alerts[1].title, "Fire");
  EXPECT_EQ(alerts[1].description, "\n\nSent by: mod");
  EXPECT_EQ(alerts[1].urgency, NotificationUrgency::High);
  // An alert concerns no entity, so maybe_entity_type is null and adds nothing to the text of each
  // row.
  EXPECT_THAT(rows("audit_action, maybe_entity_type, staff_user_token", "staff_audit_logs"),
              ElementsAre("send_alert user_mod", "send_alert user_mod"));
}

TEST_F(StaffTest, ListsTheConfiguredDashboards) {
  // Assigning the whole struct also clears databox_daus, so only the second dashboard is
  // configured at first.
  server.state->dashboards = {.databox_daily_generations = "b"};
  EXPECT_EQ(get("moderation/dashboards/databox"),
            R"({"success":true,"databoards":[{"name":"Daily Generations","id":"b"}]})");
  server.state->dashboards.databox_daus = "a";
  EXPECT_THAT(values(get("moderation/dashboards/databox"), "name"), ElementsAre("DAUs", "Daily Generations"));
}

TEST_F(StaffTest, InspectsJobs) {
  // The odd spacing and key order of the arguments are deliberate: the answer must hold the stored
  // text unchanged, not JSON that was parsed and written again.
  server.db.insert("generic_inference_jobs", {{"token", "jinf_1"},
                                              {"status", "pending"},
                                              {"maybe_creator_user_token", ann},
                                              {"maybe_inference_args", R"({ "b":1, "a":2 })"}});
  // The ledger entry belongs to the job through maybe_entity_ref. The list of jobs below takes its
  // credits_delta of -3 from here.
  server.db.insert("wallet_ledger_entries",
                   {{"maybe_entity_ref", "jinf_1"}, {"entry_type", "deduct_banked"}, {"credits_delta", -3}});
  EXPECT_THAT(get("moderation/job/jinf_1"),
              HasSubstr(R"("maybe_inference_args":"{ \"b\":1, \"a\":2 }","maybe_download_url":null,)"));
  EXPECT_EQ(get("moderation/job/jinf_2"), "404");
  EXPECT_THAT(get("moderation/jobs/user/user_ann/list"),
              HasSubstr(R"("jobs":[{"job_status":"pending","job_failure_reason":null,"credits_delta":-3,)"));
  // A user without jobs gets an empty list, whereas an unknown job token gives 404.
  EXPECT_EQ(get("moderation/jobs/user/user_ben/list"), R"({"success":true,"jobs":[]})");
}

TEST_F(StaffTest, WatchesAndDrainsTheSpeechQueue) {
  // The column values are SQL expressions over seq, which runs from 1 to 4. Jobs 1 to 3 are
  // pending with priorities 0, 1 and 2, so two are above zero and one is above one. Job 4 has
  // priority 3 but has failed, so it counts only as failed.
  server.db.insert_many("speech_synth_jobs", 4,
                        {{"token", "seq"},
                         {"uuid_idempotency_token", "seq"},
                         {"status", "IF(seq = 4, 'attempt_failed', 'pending')"},
                         {"priority_level", "seq - 1"}});
  const auto stats = "/moderation/jobs/tts_inference_queue_stats", kill = "/moderation/jobs/kill_speech_synth_jobs";
  EXPECT_THAT(
      get(stats),
      EndsWith(
          R"("pending_count":3,"pending_priority_nonzero_count":2,"pending_priority_gt_one_count":1,"attempt_failed_count":1})"));
  // Only job 1 has priority zero, so two of the three pending jobs remain.
  EXPECT_EQ(post(kill, R"({"kill_action":"zero_priority_pending"})"), done);
  EXPECT_EQ(value(get(stats), "pending_count"), "2");
  EXPECT_EQ(post(kill, R"({"kill_action":"all_pending_and_failed"})"), done);
  EXPECT_EQ(get(stats), one_line(R"(
      {"success":true,"seconds_since_first":0,"pending_count":0,"pending_priority_nonzero_count":0,
      "pending_priority_gt_one_count":0,"attempt_failed_count":0})"));
}

TEST_F(StaffTest, LooksUpAnyTokenEvenOfDeletedRecords) {
  // The media file is marked as deleted by its user and the model weight below by a moderator.
  // Both must still be found.
  make_media_file(server.db, {{"user_deleted_at", utc_now()}}, MediaFileToken("m_1"));
  server.db.insert("model_weights", {{"token", "weight_1"},
                                     {"weights_type", "loRA"},
                                     {"weights_category", "image_generation"},
                                     {"creator_user_token", ann},
                                     {"creator_set_visibility", "public"},
                                     {"mod_deleted_at", utc_now()}});
  server.db.insert("generic_inference_jobs",
                   {{"token", "jinf_1"}, {"status", "pending"}, {"inference_category", "image_generation"}});
  server.db.insert("prompts", {{"token", "prompt_1"}, {"prompt_type", "zentile_app"}});
  struct Info {
    std::optional<std::string> maybe_payload;
  };
  // The payload is JSON held as a string inside the JSON answer, so the answer is parsed first and
  // the cases compare the start of the inner text. A null payload becomes "none".
  auto payload = [&](const std::string& token) {
    return must(json::read<Info>(get("/moderation/token_info/" + token))).maybe_payload.value_or("none");
  };
  // A username is found whatever its case, as ANN shows, but a media token is not: M_1 finds
  // nothing. Spaces around a token, here encoded as %20, are dropped.
  const std::pair<const char*, const char*> cases[] = {
      {"user_ann", R"({"user_token":"user_ann",)"},
      {"ANN", R"({"user_token":"user_ann",)"},
      {"%20m_1%20", R"({"token":"m_1",)"},
      {"weight_1", R"({"token":"weight_1",)"},
      {"jinf_1", R"({"job_token":"jinf_1",)"},
      {"prompt_1", R"({"token":"prompt_1",)"},
      {"M_1", "none"},
      {"jinf_2", "none"},
  };
  for (auto [token, beginning] : cases) EXPECT_THAT(payload(token), testing::StartsWith(beginning)) << token;
}

TEST_F(StaffTest, BansAnAddressLiftsTheBanAndRestoresIt) {
  const std::string bans = "/moderation/ip_bans/";
  EXPECT_EQ(post(bans + "add", R"({"ip_address":"::1","mod_notes":""})"), "400 ip address is invalid");
  // The spaces around the address must be removed before it is stored, since the later requests
  // find the ban under 1.2.3.4.
  EXPECT_EQ(post(bans + "add", R"({"ip_address":" 1.2.3.4 ","mod_notes":"spam","maybe_target_user_token":"user_ann"})"),
            done);
  const auto ban = one_line(R"(
      {"ip_address":"1.2.3.4","maybe_target_user_token":"user_ann","maybe_target_username":"ann",
      "mod_user_token":"user_mod","mod_username":"mod","mod_display_name":"Ms mod","mod_notes":"spam","created_at":T,
      "updated_at":T})");
  // Lifting a ban hides it from the list, but it can still be read by its address. Sending delete
  // as false brings the same ban back with its notes and target.
  EXPECT_EQ(post(bans + "1.2.3.4/delete", R"({"delete":true})"), done);
  EXPECT_EQ(get(bans + "list"), R"({"success":true,"ip_address_bans":[]})");
  EXPECT_EQ(get(bans + "%201.2.3.4"), R"({"success":true,"ip_address_ban":)" + ban + "}");
  EXPECT_EQ(post(bans + "1.2.3.4/delete", R"({"delete":false})"), done);
  EXPECT_EQ(get(bans + "list"), R"({"success":true,"ip_address_bans":[)" + ban + "]}");
  EXPECT_EQ(get(bans + "4.3.2.1"), "404");
  // The fixed path "add" wins over the pattern for an address. It takes only POST, so the answer
  // is 405 and not the 404 of an unknown address.
  EXPECT_EQ(get(bans + "add"), "405");
}

TEST_F(StaffTest, ReadsDebugLogs) {
  // There are 202 rows, two more than the largest page of 200. ELT returns null beyond its third
  // word, so only rows 1 to 3 have a level. Row 1 belongs to a user who has no account, which
  // leaves 201 rows for user_ann.
  server.db.insert_many("debug_logs", 202,
                        {{"event_token", "'event_1'"},
                         {"debug_log_type", "'http_request'"},
                         {"message", "seq"},
                         {"maybe_log_level", "ELT(seq, 'error', 'info', 'warn')"},
                         {"maybe_creator_user_token", "IF(seq = 1, 'user_gone', 'user_ann')"}});
  auto logs = [&](const std::string& path) { return get("moderation/debug_logs/" + path); };
  for (std::string list : {"list/event_1", "list_all", "user_list/user_ann"}) {
    EXPECT_THAT(values(logs(list), "message"), SizeIs(50)) << list;
    EXPECT_THAT(values(logs(list + "?limit=1000"), "message"), SizeIs(200)) << list;
  }
  auto next_page = [&](const std::string& list) {
    return logs(list + "?cursor=" + value(logs(list + "?limit=200"), "next_cursor"));
  };
  // These lists start with the newest entry, so the first page holds 202 down to 3 and the second
  // holds 2 and 1. For user_ann the second page holds only 2.
  EXPECT_THAT(values(next_page("list_all"), "message"), ElementsAre("2", "1"));
  EXPECT_THAT(next_page("user_list/user_ann"), EndsWith(one_line(R"(
      "event_token":"event_1","debug_log_type":"http_request","maybe_log_level":"info",
      "maybe_creator_user_token":"user_ann","maybe_ip_address":null,"maybe_url":null,"message":"2","created_at":T,
      "maybe_user":{"user_token":"user_ann","display_name":"Ms ann","username":"ann","gravatar_hash":"hash_ann"}}],
      "next_cursor":null})")));
  // The list of one event runs from the oldest entry and its answer ends without a next_cursor.
  // The creator of entry 1 has no account, so maybe_user is null.
  EXPECT_THAT(logs("list/event_1?limit=1"), EndsWith(R"("message":"1","created_at":T,"maybe_user":null}]})"));

  // Empty parts between commas are skipped and spaces are trimmed. If nothing is left, as with a
  // lone comma, no filter applies.
  EXPECT_THAT(values(logs("list_all?severities=error,,%20warn"), "message"), ElementsAre("3", "1"));
  EXPECT_THAT(values(logs("list_all?severities=,"), "message"), SizeIs(50));
  // The caller is signed out, yet gets 400 and not 401, because the parameter is parsed before the
  // session is checked. Levels are case sensitive, and the first bad one is reported.
  EXPECT_EQ(get("moderation/debug_logs/list_all?severities=info,INFO,x", signed_out),
            "400 invalid severities parameter: Could not convert from string: INFO");
}

}  // namespace
