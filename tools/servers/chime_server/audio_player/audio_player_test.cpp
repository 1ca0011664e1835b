/*
 * Tests the mixer, the decoder, the player and the jitter, with an output that records sample
 * levels instead of making sound. Each steady sound has a single level, so a sum tells which
 * voices play at once. The mixer's thread does the recording, so the tests wait for a level or a
 * number of entries before they compare the list.
 */
#include "tools/servers/chime_server/audio_player/audio_player.h"

#include <gmock/gmock.h>

#include "lib/json/json.h"
#include "tests/testing/eventually.h"
#include "tools/servers/chime_server/steady_sound_test.h"

using namespace std::chrono_literals;
using testing::ElementsAre;

// Records what was played: each level once, however long it lasted, and 0 for silence.
class Heard {
 public:
  void add(int level) {
    std::lock_guard lock(mutex_);
    // Silence at the start isn't recorded: 0, 7, 7, 0 gives 7, 0.
    if (levels_.empty() ? level != 0 : level != levels_.back()) levels_.push_back(level);
  }
  std::vector<int> levels() const {
    std::lock_guard lock(mutex_);
    return levels_;
  }
  bool comes_to(int level) const {
    return eventually([&] { return !levels().empty() && levels().back() == level; });
  }

  // Set by the test while the mixer's thread reads them. The first keeps play() from returning, so
  // that sounds can be queued meanwhile, and the second makes it fail before it records anything.
  std::atomic<bool> is_held_up = false, is_broken = false;

 private:
  mutable std::mutex mutex_;
  std::vector<int> levels_;
};

// An output that takes as long as a real one to play sound.
class TestOutput : public Output {
 public:
  explicit TestOutput(Heard& heard) : heard_(heard) {}
  Result<void> play(std::span<const int16_t> samples) override {
    if (heard_.is_broken) return fail("unplugged");
    for (int level : samples) heard_.add(level);
    // Samples of both channels are counted: 960 samples are 480 frames, or 10 ms.
    std::this_thread::sleep_for(1000ms * samples.size() / (sample_rate * channels));
    eventually([&] { return !heard_.is_held_up; });
    return {};
  }
  void drain() override { heard_.add(0); }

 private:
  Heard& heard_;
};

static Sound steady(int16_t level, size_t frames) {
  return std::make_shared<std::vector<int16_t>>(frames * channels, level);
}

TEST(Mixer, AddsUpItsVoicesEachOfWhichPlaysInOrder) {
  Heard heard;
  Mixer mixer(std::make_unique<TestOutput>(heard));
  Voice one(mixer), other(mixer);
  // The mixer gets stuck with the 7, so the sounds appended below are all queued before the next
  // block is mixed and start together.
  heard.is_held_up = true;
  one.append(steady(7, 1));
  ASSERT_TRUE(heard.comes_to(7));
  for (int16_t level : {100, 200, 32767}) one.append(steady(level, 700));
  other.append(steady(0, 0));
  other.append(steady(1, 2200));
  heard.is_held_up = false;
  ASSERT_TRUE(heard.comes_to(0));
  // The empty sound is skipped. The 1 is added to 100, 200 and 32767, where the last sum is
  // clipped, and lasts 100 frames longer than the 2100 of the other voice.
  EXPECT_THAT(heard.levels(), ElementsAre(7, 101, 201, 32767, 1, 0));

  heard.is_broken = true;
  // Lasts 36 seconds, so the voice can only fall silent soon because its queue was discarded.
  one.append(steady(5, 3600 * 480));
  ASSERT_TRUE(eventually([&] { return !one.is_playing(); }));
  heard.is_broken = false;
  one.append(steady(6, 1));
  EXPECT_TRUE(eventually([&] { return heard.levels().size() == 8; }));
  // Six levels came before. The next being 6 shows that nothing of the 5 was played.
  EXPECT_EQ(heard.levels()[6], 6);
}

TEST(DecodeSound, KnowsAFormatByItsContent) {
  for (auto format : {".wav", ".flac", ".mp3", ".aac", ".m4a"}) {
    auto file = must(TemporaryFile::create(make_media({"-f", "lavfi", "-i", "sine=d=1:r=22050"}, format)));
    auto sound = must(decode_sound(file.path()));
    // One second should give 96000 samples. Lossy formats may pad it, so 12000 more or less, an
    // eighth of a second, are accepted.
    EXPECT_NEAR(sound->size(), sample_rate * channels, sample_rate / 4.0) << format;
    EXPECT_GT(std::ranges::max(*sound), 1000) << format;
  }
  EXPECT_FALSE(decode_sound(must(TemporaryFile::create("no sound")).path()));
}

class Player : public testing::Test {
 protected:
  // Declared before the player, whose thread uses it until it has been joined.
  Heard heard;
  AudioPlayer player = must(spawn_audio_player([this] { return std::make_unique<TestOutput>(heard); }));
  const AudioPlayerHandle& audio = player.handle;

  bool status_comes_to(std::string_view start) const {
    return eventually([&] { return json::write(audio.status()).starts_with(start); });
  }
};

TEST_F(Player, DropsWaitingAlertsWhenItIsStoppedAndPlaysLaterOnes) {
  auto endless = make_steady_sound(1, 120, ".flac"), waiting = make_steady_sound(20, 0.01),
       later = make_steady_sound(300, 0.01);
  audio.play_once("/no/such/sound.wav");
  audio.play_once(endless.path());
  audio.play_once(waiting.path());
  ASSERT_TRUE(heard.comes_to(1));
  audio.stop_all();
  ASSERT_TRUE(heard.comes_to(0));
  audio.play_once(later.path());
  ASSERT_TRUE(eventually([&] { return heard.levels().size() == 4; }));
  // The 20 is missing because stopping also dropped the sound that was waiting behind the endless
  // one.
  EXPECT_THAT(heard.levels(), ElementsAre(1, 0, 300, 0));
}

TEST_F(Player, EscalatesALoopUntilAnotherTakesItsPlace) {
  auto first = make_steady_sound(1, 120, ".flac"), extra = make_steady_sound(10, 120, ".flac"),
       alert = make_steady_sound(100, 120, ".flac");
  audio.play_loop({"beep", {first.path(), extra.path(), "/no/such/sound.wav"}, {9, 8, 7, 6}, {0, 0, 0, 1}, {0, 1, 0}});
  // Stages 0 and 1 play the first two sounds, stage 2 fails to decode its missing file, and stage
  // 3 starts again with the first.
  ASSERT_TRUE(heard.comes_to(1 + 10 + 1));
  ASSERT_TRUE(status_comes_to(R"({"loop_playing":true,"loop_name":"beep","voices_active":4,"current_stage":3,)"
                              R"("current_gap_millis":6,"current_jitter_millis":1,"loop_pool_size":3,)"));
  // The waits count from the start, so only stage 2 waits: one second, without jitter.
  EXPECT_GE(audio.status().loop_uptime_secs, 1u);
  audio.play_once(alert.path());
  ASSERT_TRUE(heard.comes_to(112));

  audio.play_loop({"done", {extra.path()}, {5}, {}, {UINT64_MAX, 0, 0}});
  ASSERT_TRUE(status_comes_to(R"({"loop_playing":true,"loop_name":"done","voices_active":1,"current_stage":0,)"));
  // The single alert continues while the loop's share changes from 12 to 10.
  ASSERT_TRUE(heard.comes_to(110));
  audio.play_loop({"empty"});
  ASSERT_TRUE(heard.comes_to(100));
  EXPECT_TRUE(status_comes_to(json::write(EngineStatus{})));
}

TEST_F(Player, RepeatsASoundWithThePauseOfTheCurrentStage) {
  auto sound = make_steady_sound(1, 0.01), silence = make_steady_sound(0, 0.01);
  // The pause of stage 0 is longer than the test.
  audio.play_loop({"beep", {silence.path(), sound.path()}, {UINT64_MAX, 10}, {}, {0, 3600, 3600}});
  // Six entries are three rounds of 1 and 0, which need the 10 ms pause of stage 1.
  EXPECT_TRUE(eventually([&] { return heard.levels().size() >= 6; }));
  audio.stop_all();
  EXPECT_TRUE(status_comes_to(R"({"loop_playing":false)"));
}

TEST(Jitter, ReachesBothEndsAndNeverWraps) {
  auto drawn = [](uint64_t base, uint64_t jitter) {
    std::set<uint64_t> values;
    for (int i = 0; i < 500; ++i) values.insert(jittered(base, jitter));
    return values;
  };
  EXPECT_THAT(drawn(7, 0), ElementsAre(7));
  // The range would be -1 to 3, and is cut off at 0.
  EXPECT_THAT(drawn(1, 2), ElementsAre(0, 1, 2, 3));
  EXPECT_THAT(drawn(UINT64_MAX, 1), ElementsAre(UINT64_MAX - 1, UINT64_MAX));
  // The jitter is limited to 2^62 - 1, which is then the largest result for a base of 0.
  EXPECT_LT(*drawn(0, UINT64_MAX).rbegin(), 1ull << 62);
}
