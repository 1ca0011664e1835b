/*
 * Turns calls on a handle into commands in a queue, which one thread takes out and executes in
 * order. A command is a variant, and the engine has one call operator per alternative, so
 * std::visit picks the matching one. The queue and the status live in a shared block that the
 * handles and the thread's function both keep alive. Shutdown travels through the same queue, so
 * whatever was sent before it is executed first.
 */
#include "tools/servers/chime_server/audio_player/audio_player.h"

#include "tools/servers/chime_server/audio_player/named_thread.h"

namespace {

struct PlayOnce {
  std::string file;
};
struct PlayLoop {
  LoopSpec spec;
};
struct StopAll {};
struct Shutdown {};
using AudioCommand = std::variant<PlayOnce, PlayLoop, StopAll, Shutdown>;

class CommandChannel {
 public:
  void send(AudioCommand command) {
    std::lock_guard lock(mutex_);
    commands_.push_back(std::move(command));
    sent_.notify_one();
  }
  AudioCommand receive() {
    std::unique_lock lock(mutex_);
    sent_.wait(lock, [&] { return !commands_.empty(); });
    auto command = std::move(commands_.front());
    commands_.pop_front();
    return command;
  }

 private:
  std::mutex mutex_;
  std::condition_variable sent_;
  std::deque<AudioCommand> commands_;
};

class Engine {
 public:
  Engine(std::unique_ptr<Output> output, InternalStatus& status) : mixer_(std::move(output)), status_(status) {}

  void operator()(const PlayOnce& command) {
    if (auto sound = decode_sound(command.file)) one_shot_voice_.append(*sound);
    else log_warn("play_once {}: {}", command.file, sound.error().message());
  }
  void operator()(const PlayLoop& command) {
    // Comes before the check, so a loop without sounds still ends the current one. Its destructor
    // resets the status, which must happen before the new loop fills it.
    stop_current_loop();
    if (command.spec.sounds.empty()) return log_warn("play_loop: empty sound pool, ignoring");
    try {
      loop_.emplace(mixer_, command.spec, status_);
    } catch (const std::system_error& error) {
      log_error("spawn loop supervisor thread: {}", error.what());
      // The constructor has already shown stage 0 when starting its thread fails, and no
      // destructor runs for it then.
      status_.set({});
    }
  }
  void operator()(StopAll) {
    stop_current_loop();
    one_shot_voice_.clear();
  }
  void operator()(Shutdown) { (*this)(StopAll{}); }

 private:
  void stop_current_loop() { loop_.reset(); }

  // Declared before the voice and the loop, because both refer to it and must be destroyed first.
  Mixer mixer_;
  InternalStatus& status_;
  Voice one_shot_voice_{mixer_};
  std::optional<LoopController> loop_;
};

void run_audio_engine(const OpenOutput& open_output, CommandChannel& commands, InternalStatus& status) {
  std::optional<Engine> engine;
  if (auto output = open_output()) engine.emplace(*std::move(output), status);
  else log_error("audio engine: failed to open default output stream: {}", output.error().message());

  for (bool is_last = false; !is_last;) {
    auto command = commands.receive();
    // Without an engine, commands are still taken out, so the queue doesn't grow and Shutdown is
    // found.
    if (engine) std::visit(*engine, command);
    is_last = std::holds_alternative<Shutdown>(command);
  }
}

}  // namespace

struct AudioPlayerHandle::Shared {
  CommandChannel commands;
  InternalStatus status;
};

void AudioPlayerHandle::play_once(std::string file) const { shared_->commands.send(PlayOnce{std::move(file)}); }
void AudioPlayerHandle::play_loop(LoopSpec spec) const { shared_->commands.send(PlayLoop{std::move(spec)}); }
void AudioPlayerHandle::stop_all() const { shared_->commands.send(StopAll{}); }
void AudioPlayerHandle::shutdown() const { shared_->commands.send(Shutdown{}); }
EngineStatus AudioPlayerHandle::status() const { return shared_->status.get(); }

AudioPlayer::~AudioPlayer() {
  // False after a move, when the handle is empty too. Otherwise this must be sent before the
  // jthread's destructor joins, because the engine doesn't look at the stop token.
  if (engine_.joinable()) handle.shutdown();
}

Result<AudioPlayer> spawn_audio_player(OpenOutput open_output) {
  auto shared = std::make_shared<AudioPlayerHandle::Shared>();
  auto run = [=] { run_audio_engine(open_output, shared->commands, shared->status); };
  try {
    return AudioPlayer(AudioPlayerHandle(shared), start_named_thread("chime-audio", "audio thread join failed", run));
  } catch (const std::system_error& error) { return fail("spawn audio engine thread", Error(error.what())); }
}
