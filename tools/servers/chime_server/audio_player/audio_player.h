#pragma once
// One thread, the engine, owns the output and carries out commands in the order in which they come. Where there is no
// output it drops them, and its status stays idle.
#include "tools/servers/chime_server/audio_player/loop_controller.h"

// Nothing here waits for the engine or tells of a failure: the engine logs it. Copies address the same engine.
class AudioPlayerHandle {
 public:
  void play_once(std::string file) const;  // after the single sounds before it, and beside a loop
  void play_loop(LoopSpec spec) const;     // in place of the loop that runs
  void stop_all() const;
  void shutdown() const;
  EngineStatus status() const;

  struct Shared;
  explicit AudioPlayerHandle(std::shared_ptr<Shared> shared) : shared_(std::move(shared)) {}

 private:
  std::shared_ptr<Shared> shared_;
};

// The engine ends with it.
class AudioPlayer {
 public:
  AudioPlayer(AudioPlayerHandle handle, std::jthread engine) : handle(std::move(handle)), engine_(std::move(engine)) {}
  AudioPlayer(AudioPlayer&&) = default;
  ~AudioPlayer();

  AudioPlayerHandle handle;

 private:
  std::jthread engine_;
};

using OpenOutput = std::function<Result<std::unique_ptr<Output>>()>;
Result<AudioPlayer> spawn_audio_player(OpenOutput open_output = open_default_output);
