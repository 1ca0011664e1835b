#pragma once
#include <span>

#include "tools/servers/chime_server/audio_player/sound.h"

// An audio output. Only one thread may use it.
class Output {
 public:
  virtual ~Output() = default;
  // Waits until the output's buffer has room, so the caller runs at the speed of the sound.
  virtual Result<void> play(std::span<const int16_t> samples) = 0;
  // Plays the rest of the buffer. Call this when no more sound follows for now.
  virtual void drain() = 0;
};

// Opens the machine's default output through ALSA.
Result<std::unique_ptr<Output>> open_default_output();
