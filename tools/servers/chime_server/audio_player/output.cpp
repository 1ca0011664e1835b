/*
 * Writes samples to an ALSA device opened in blocking mode, so a full buffer of about 100 ms makes
 * the caller wait.
 */
#include "tools/servers/chime_server/audio_player/output.h"

#include <alsa/asoundlib.h>

namespace {

class AlsaOutput : public Output {
 public:
  explicit AlsaOutput(snd_pcm_t* device) : device_(device, snd_pcm_close) {}

  Result<void> play(std::span<const int16_t> samples) override {
    while (samples.size() >= channels) {
      // ALSA counts frames, one sample per channel, so 960 samples are 480. It may accept fewer,
      // and the rest follows in the next round.
      auto frames = snd_pcm_writei(device_.get(), samples.data(), samples.size() / channels);
      // Gives 0 after a recovery, so the same samples are written again.
      if (frames < 0) frames = snd_pcm_recover(device_.get(), frames, /*silent=*/1);  // after an underrun or a suspend
      if (frames < 0) return fail(snd_strerror(frames));
      samples = samples.subspan(frames * channels);
    }
    return {};
  }

  void drain() override {
    snd_pcm_drain(device_.get());
    // A drained device accepts no sound until it is prepared again.
    snd_pcm_prepare(device_.get());
  }

 private:
  std::unique_ptr<snd_pcm_t, decltype(&snd_pcm_close)> device_;
};

// Suppresses the library's own messages, because it writes a dozen lines if there is no device.
void say_nothing(const char*, int, const char*, int, const char*, ...) {}

}  // namespace

Result<std::unique_ptr<Output>> open_default_output() {
  constexpr unsigned latency_microseconds = 100'000;
  snd_lib_error_set_handler(say_nothing);
  snd_pcm_t* device = nullptr;
  if (int error = snd_pcm_open(&device, "default", SND_PCM_STREAM_PLAYBACK, 0); error < 0)
    return fail(snd_strerror(error));
  // Owns the device from here on, so it is closed if setting the parameters fails.
  auto output = std::make_unique<AlsaOutput>(device);
  int error = snd_pcm_set_params(device, SND_PCM_FORMAT_S16_LE, SND_PCM_ACCESS_RW_INTERLEAVED, channels, sample_rate,
                                 /*soft_resample=*/1, latency_microseconds);
  if (error < 0) return fail(snd_strerror(error));
  return output;
}
