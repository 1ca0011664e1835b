/*
 * Checks how the text of a YAML file becomes a NotifyConfig: how paths are resolved, how an unset
 * stage takes its value from the one before, and that one error empties the whole configuration.
 * The cases write their text to a temporary file, except the last, which reads the sample by a
 * path relative to the working directory.
 */
#include "tools/servers/chime_server/config.h"

#include <gmock/gmock.h>

#include "lib/files/temporary_file.h"
#include "lib/reflect/type.h"
#include "tests/testing/test_database.h"

using testing::ElementsAre;

// The temporary file lives until the end of the return expression, so it still exists while it is
// being loaded.
static NotifyConfig load(std::string_view text) {
  return NotifyConfig::load_or_default(must(TemporaryFile::create(text)).path());
}

TEST(NotifyConfig, ResolvesPathsAndFillsInItsSchedules) {
  auto file = must(TemporaryFile::create(R"(
alert_beep_sound: ~/beep.wav
alert_done_sound: ~
extra_alert_done_sounds:
nothing_known: {nested: [1]}
nothing_known: again
extra_alert_beep_sounds: [a.wav, /b.wav]
loop_alert_timeout_millis: 5000
loop_alert_timeout_millis_2: 1000
loop_alert_jitter_millis_1: 800
escalate_wait_1: null
escalate_wait_2: 0
extra_alert_await_sounds:)"));
  auto config = NotifyConfig::load_or_default(file.path());
  std::string folder = file.path().parent_path();
  // A tilde is not expanded. The path counts as relative and goes behind the folder of the YAML
  // file.
  EXPECT_EQ(config.alert_beep_sound, folder + "/~/beep.wav");
  EXPECT_FALSE(config.alert_done_sound);
  EXPECT_THAT(config.extra_alert_beep_sounds, ElementsAre(folder + "/a.wav", "/b.wav"));
  // Stage 1 is unset and takes 5000 from stage 0; stage 3 takes 1000 from stage 2.
  EXPECT_THAT(config.gap_schedule_millis(), ElementsAre(5000, 5000, 1000, 1000));
  EXPECT_THAT(config.jitter_schedule_millis(), ElementsAre(0, 800, 800, 800));
  // A null counts as unset and gives the default of 15, whereas an explicit 0 is kept.
  EXPECT_THAT(config.escalate_waits_secs(), ElementsAre(15, 0, 45));
}

TEST(NotifyConfig, IsEmptyAfterAnyFault) {
  // Each fault follows a valid line, whose loss shows that nothing is kept. The first fault
  // repeats a known key, and 18446744073709551616 is 2^64, one more than uint64_t can hold.
  for (std::string fault : {"alert_beep_sound: again.wav", "escalate_wait_1: -1", "escalate_wait_1: 1.5",
                            "escalate_wait_1: '1'", "escalate_wait_1: 18446744073709551616", "escalate_wait_1: [1]",
                            "alert_done_sound: [a.wav]", "extra_alert_done_sounds: ~",
                            "extra_alert_done_sounds: {a: b}", "extra_alert_done_sounds: [[a]]", "---\na: b", "a: ["})
    EXPECT_FALSE(load("alert_beep_sound: beep.wav\n" + fault).alert_beep_sound) << fault;

  for (auto [text, is_loaded] : {std::pair{"", false},
                                 {"# nothing\n", false},
                                 {"- a\n", false},
                                 {",", false},
                                 {"{alert_beep_sound: a.wav},", false},
                                 {"---\n", true}}) {
    // The log has to tell the cases apart, because an empty document and a faulty one both return
    // an empty configuration.
    testing::internal::CaptureStderr();
    load(text);
    EXPECT_EQ(testing::internal::GetCapturedStderr().contains("loaded notify config"), is_loaded) << text;
  }
}

TEST(NotifyConfig, CanReadTheSample) {
  EXPECT_TRUE(NotifyConfig::load_or_default("tools/servers/chime_server/config/notify_config.yaml").alert_beep_sound);
}
