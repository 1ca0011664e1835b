#pragma once
// Plays sounds on a separate thread, the engine, which owns the output and executes commands in order. If there is no
// output, it discards them, and its status stays idle.
#include "tools/servers/chime_server/audio_player/loop_controller.h"

// Sends commands to the engine, without waiting for it. The engine logs failures. Copies use the same engine.
class AudioPlayerHandle {
 public:
  void play_once(std::string file) const;  // after earlier single sounds, and at the same time as a loop
  void play_loop(LoopSpec spec) const;     // replaces the current loop
  void stop_all() const;
  void shutdown() const;
  EngineStatus status() const;

  struct Shared;
  explicit AudioPlayerHandle(std::shared_ptr<Shared> shared) : shared_(std::move(shared)) {}

 private:
  std::shared_ptr<Shared> shared_;
};

// Owns the engine, which stops when this object is destroyed.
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
