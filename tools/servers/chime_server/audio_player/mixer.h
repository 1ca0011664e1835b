#pragma once
#include <condition_variable>
#include <deque>
#include <list>
#include <thread>

#include "tools/servers/chime_server/audio_player/output.h"

// Adds up what its voices play and feeds the output, on a thread of its own. It must outlive them.
class Mixer {
 public:
  explicit Mixer(std::unique_ptr<Output> output);

 private:
  friend class Voice;
  struct Queue {
    std::deque<Sound> sounds;
    size_t played = 0;  // samples of the first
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

// Plays its sounds one after the other, beside all other voices. It falls silent at the end of its life.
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
