/*
 * Runs the real server program with temporary configuration files and talks to it over HTTP. In
 * the first test, ALSA writes the sound to a file, whose bytes show what was played and in which
 * order. In the second, ALSA has no device, and the test looks at the answers, the state and the
 * exit codes. A request is answered without waiting for its sound, so effects are awaited.
 */
#include <gmock/gmock.h>

#include "lib/files/filesys/filesys.h"
#include "lib/http_client/http_client.h"
#include "tests/testing/eventually.h"
#include "tests/testing/running_program.h"
#include "tools/servers/chime_server/steady_sound_test.h"

using testing::EndsWith, testing::HasSubstr, testing::StartsWith;

// Runs the server with the test's own ALSA configuration, independent of the machine's devices.
class ChimeServer {
 public:
  ChimeServer(std::string_view config, std::string_view alsa_config)
      : config_(must(TemporaryFile::create(config))),
        alsa_config_(must(TemporaryFile::create(alsa_config))),
        program("chime_server", {{"NOTIFY_CONFIG_PATH", config_.path()}, {"ALSA_CONFIG_PATH", alsa_config_.path()}}),
        address(program.listening_address()) {}

  // Returns the status and the body of the response.
  std::string ask(std::string_view path, std::string method = "GET") const {
    auto answer = must(http::fetch({.method = method, .url = fmt::format("http://{}{}", address, path)}));
    return fmt::format("{} {}", answer.status, answer.body);
  }
  bool state_comes_to(std::string_view text) const {
    return eventually([&] { return ask("/state").contains(text); });
  }

 private:
  // Declared before the program, which gets their paths. Members are destroyed in reverse order,
  // so the files outlast it.
  TemporaryFile config_, alsa_config_;

 public:
  RunningProgram program;
  std::string address;
};

TEST(ChimeServerProcess, PlaysEachAlertThroughAlsa) {
  // As little-endian numbers, these are the letters bb, dd and aa.
  auto beep = make_steady_sound(0x6262, 0.05), done = make_steady_sound(0x6464, 0.05),
       await = make_steady_sound(0x6161, 0.05), played = must(TemporaryFile::create());
  // The default device writes raw samples to the file and passes them on to ALSA's null device, so
  // no sound card is needed. Stage 1 is an hour away, so each loop has a single voice here.
  ChimeServer server(
      fmt::format("alert_beep_sound: {}\nalert_done_sound: {}\nalert_await_user_input_sound: {}\n"
                  "extra_alert_done_sounds: [a, b]\nloop_alert_timeout_millis: 20\nescalate_wait_1: 3600\n",
                  beep.path().string(), done.path().string(), await.path().string()),
      fmt::format(R"(pcm.default {{ type file; format raw; file "{}"; slave.pcm {{ type null }} }})",
                  played.path().string()));
  auto heard = [&] { return must(filesys::file_read_bytes(played.path())); };

  // 0.05 seconds are 2400 frames, each with two samples of two bytes.
  constexpr size_t bytes = 2400 * 4;
  for (auto path : {"/alert_done", "/alert_await", "/alert_beep?ignored"}) EXPECT_EQ(server.ask(path), "200 ok\n");
  ASSERT_TRUE(eventually([&] { return heard().size() >= 3 * bytes; })) << server.program.log();
  // The sounds follow each other in the order of the requests, with no silence between them.
  EXPECT_TRUE(heard() == std::string(bytes, 'd') + std::string(bytes, 'a') + std::string(bytes, 'b'));

  for (std::string name : {"beep", "await", "done"}) {
    EXPECT_EQ(server.ask("/loop_" + name), "200 ok\n");
    EXPECT_TRUE(server.state_comes_to(fmt::format(R"("loop_name":"{}")", name)));
    auto before = heard().size();
    // The first letter of the loop's name is also the byte its sound consists of. Twice the length
    // of the sound takes at least two plays, so the loop has repeated it.
    EXPECT_TRUE(eventually([&] { return std::ranges::count(heard().substr(before), name[0]) >= int(2 * bytes); }));
  }
  // The pool is the done sound and its two extra ones, which count although their files don't
  // exist.
  EXPECT_THAT(server.ask("/state"),
              testing::AllOf(HasSubstr(R"("loop_pool_size":3,)"), HasSubstr(R"(done_count":2,)")));
  EXPECT_EQ(server.ask("/stop"), "200 ok\n");
  EXPECT_TRUE(server.state_comes_to(R"("loop_playing":false)"));

  // Stops the program while a loop is playing, so its threads must end for the exit code to be 0.
  server.ask("/loop_beep");
  EXPECT_EQ(server.program.stop(), 0);
  EXPECT_THAT(server.program.log(), testing::ContainsRegex(R"(127.0.0.1:[0-9]+ "GET /stop HTTP/1.1" 200 3 )"));
}

TEST(ChimeServerProcess, AnswersWithoutADeviceAndWithoutSounds) {
  ChimeServer server("alert_beep_sound: /beep.wav\nextra_alert_done_sounds: [a]", "");
  ASSERT_TRUE(server.program.wait_for_log("audio engine: failed to open default output stream: "));
  // Accepted although there is no output: the engine's thread discards the command.
  EXPECT_EQ(server.ask("/loop_beep"), "200 ok\n");
  // An extra sound alone isn't enough, the main one must be configured.
  EXPECT_EQ(server.ask("/loop_done"), "404 alert_done_sound not configured\n");
  EXPECT_EQ(server.ask("/alert_await"), "404 alert_await_user_input_sound not configured\n");
  EXPECT_THAT(server.ask("/"), testing::AllOf(StartsWith("200 <!DOCTYPE html>"), EndsWith("</html>\n")));
  // Another method, a slash at the end and an unknown path all get a 404 with an empty body.
  for (auto [method, path] : {std::pair{"POST", "/stop"}, {"HEAD", "/"}, {"GET", "/stop/"}, {"GET", "/other"}})
    EXPECT_EQ(server.ask(path, method), "404 ") << method << path;
  // The discarded loop leaves the audio state idle. Pauses that aren't configured are 0, while the
  // waits have defaults.
  EXPECT_EQ(server.ask("/state"),
            R"(200 {"audio":{"loop_playing":false,"loop_name":null,"voices_active":0,"current_stage":0,)"
            R"("current_gap_millis":0,"current_jitter_millis":0,"loop_pool_size":0,"loop_uptime_secs":null},)"
            R"("config":{"alert_beep_sound":"/beep.wav","alert_done_sound":null,"alert_await_user_input_sound":null,)"
            R"("extra_alert_beep_count":0,"extra_alert_done_count":1,"extra_alert_await_count":0,)"
            R"("gap_schedule_millis":[0,0,0,0],"jitter_schedule_millis":[0,0,0,0],"escalate_waits_secs":[15,30,45]}})");

  // The first address is in use by the running server and the second is empty. Both must make a
  // new server exit with 1.
  for (auto address : {server.address, std::string()})
    EXPECT_EQ(run_program("chime_server", {{"HTTP_BIND_ADDRESS", address}}).code, 1) << address;
  EXPECT_EQ(server.program.stop(), 0);
}
