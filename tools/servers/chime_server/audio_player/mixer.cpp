/*
 * Takes up to 10 ms of samples from each voice's queue, adds them up and hands the result to the
 * output, over and over on one thread. The mutex guards the queues but isn't held while the output
 * plays, so voices can append meanwhile. Voices keep list iterators, which stay valid when other
 * voices come and go.
 */
#include "tools/servers/chime_server/audio_player/mixer.h"

#include "lib/log/log.h"

static constexpr size_t samples_at_a_time = sample_rate / 100 * channels;

// The thread is the last member, so it starts after the others are ready and is joined before they
// are destroyed.
Mixer::Mixer(std::unique_ptr<Output> output)
    : output_(std::move(output)), thread_([this](std::stop_token stop) { feed_output(stop); }) {}

// Returns the number of samples that it added.
size_t Mixer::Queue::add_to(std::span<int32_t> sums) {
  size_t added = 0;
  while (!sounds.empty() && added < sums.size()) {
    // Continues with the next sound in the same block: for 600 and 1000 samples, a block of 960
    // takes 600 and 360, and played is left at 360.
    const auto& samples = *sounds.front();
    while (played < samples.size() && added < sums.size()) sums[added++] += samples[played++];
    if (played < samples.size()) break;
    sounds.pop_front();
    played = 0;
  }
  return added;
}

bool Mixer::has_sounds() const {
  return std::ranges::any_of(queues_, [](const Queue& queue) { return !queue.sounds.empty(); });
}

// Returns nothing if no voice has anything to play.
std::vector<int16_t> Mixer::mix_next() {
  std::array<int32_t, samples_at_a_time> sums{};
  size_t count = 0;
  {
    std::lock_guard lock(mutex_);
    for (Queue& queue : queues_) count = std::max(count, queue.add_to(sums));
  }
  std::vector<int16_t> mixed(count);
  // The sums have 32 bits, so loud voices are clipped here instead of wrapping around.
  for (size_t i = 0; i < count; ++i) mixed[i] = std::clamp<int32_t>(sums[i], INT16_MIN, INT16_MAX);
  return mixed;
}

void Mixer::feed_output(std::stop_token stop) {
  while (!stop.stop_requested()) {
    auto mixed = mix_next();
    if (mixed.empty()) {
      output_->drain();
      std::unique_lock lock(mutex_);
      // The condition is checked first, so a sound appended during the drain isn't missed.
      appended_.wait(lock, stop, [&] { return has_sounds(); });
    } else if (auto played = output_->play(mixed); !played) {
      log_warn("audio engine: the output failed, discarding all queued sounds: {}", played.error().message());
      std::lock_guard lock(mutex_);
      for (Queue& queue : queues_) queue = {};
    }
  }
}

Voice::Voice(Mixer& mixer) : mixer_(mixer) {
  std::lock_guard lock(mixer_.mutex_);
  queue_ = mixer_.queues_.emplace(mixer_.queues_.end());
}

Voice::~Voice() {
  std::lock_guard lock(mixer_.mutex_);
  mixer_.queues_.erase(queue_);
}

void Voice::append(Sound sound) {
  std::lock_guard lock(mixer_.mutex_);
  queue_->sounds.push_back(std::move(sound));
  mixer_.appended_.notify_one();
}

bool Voice::is_playing() const {
  std::lock_guard lock(mixer_.mutex_);
  return !queue_->sounds.empty();
}

void Voice::clear() {
  std::lock_guard lock(mixer_.mutex_);
  *queue_ = {};
}
