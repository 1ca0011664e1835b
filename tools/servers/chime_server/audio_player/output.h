#pragma once
#include <span>

#include "tools/servers/chime_server/audio_player/sound.h"

// Where sound goes. One thread uses it.
class Output {
 public:
  virtual ~Output() = default;
  // Returns when there is room for more, and so sets the pace.
  virtual Result<void> play(std::span<const int16_t> samples) = 0;
  // Nothing follows for now: what it still holds is played.
  virtual void drain() = 0;
};

// The machine's, through ALSA.
Result<std::unique_ptr<Output>> open_default_output();
