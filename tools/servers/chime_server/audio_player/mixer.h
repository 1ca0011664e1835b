#pragma once
#include <condition_variable>
#include <deque>
#include <list>
#include <thread>

#include "tools/servers/chime_server/audio_player/output.h"

// Mixes the sounds of its voices and sends them to the output, on a separate thread. It must outlive its voices.
class Mixer {
 public:
  explicit Mixer(std::unique_ptr<Output> output);

 private:
  friend class Voice;
  struct Queue {
    std::deque<Sound> sounds;
    size_t played = 0;  // how many samples of the first sound were played
    size_t add_to(std::span<int32_t> sums);
  };
  void feed_output(std::stop_token stop);
  bool has_sounds() const;
  std::vector<int16_t> mix_next();

  std::unique_ptr<Output> output_;
  std::mutex mutex_;
  std::condition_variable_any appended_;
  std::list<Queue> queues_;
  std::jthread thread_;
};

// Plays its sounds one after the other, at the same time as all other voices. Becomes silent when it is destroyed.
class Voice {
 public:
  explicit Voice(Mixer& mixer);
  ~Voice();
  Voice(const Voice&) = delete;

  void append(Sound sound);
  bool is_playing() const;
  void clear();

 private:
  Mixer& mixer_;
  std::list<Mixer::Queue>::iterator queue_;
};
