/*
 * Runs the worker as a program of its own against a test database, storage buckets and a played
 * sidecar that reads and writes the same disk. The fixture uploads the model files and creates one
 * voice, TM:1. A typical test sets the sidecar's answers, starts the worker, adds jobs and polls
 * their rows until they are finished. It then compares rows, published files, the requests that
 * the sidecar received, and the log. Listing and decoder steps are tested without a worker.
 */
#include <gmock/gmock.h>

#include "api_clients/cloud_storage/bucket_from_env.h"
#include "lib/files/filesys/filesys.h"
#include "lib/files/scoped_temp_dir.h"
#include "lib/hashing/hashing.h"
#include "lib/json/json.h"
#include "lib/random/random.h"
#include "schema/database/mysql_queries/queries/tts/synthesizing.h"
#include "service/job/deprecated/speech_synth_job/http_clients/sidecar_clients.h"
#include "service/job/deprecated/speech_synth_job/job_steps/seconds_to_decoder_steps.h"
#include "tests/testing/lock_waits.h"
#include "tests/testing/rows.h"
#include "tests/testing/running_program.h"
#include "tests/testing/stand_in.h"
#include "tests/testing/test_redis.h"

namespace fs = std::filesystem;
using namespace std::chrono_literals;
using namespace mysql_queries;
using testing::ElementsAre, testing::HasSubstr, testing::StartsWith;

// A missing file becomes a word in the audio instead of an error, so a comparison shows which of
// the four models wasn't there.
static std::string read_file(const fs::path& file) { return filesys::file_read_bytes(file).value_or("missing"); }

// Plays the sidecar. The audio file contains the contents of the model files that were found. For the text "mute", no
// audio file is written.
static http::Response speak(const ReceivedRequest& received) {
  auto request = must(json::read<InferenceRequest>(received.body));
  // The order is fixed, because tests compare the whole string: with the files of SetUp it is
  // "voice waveglow hifigan hifigan_superres".
  auto audio = fmt::format("{} {} {} {}", read_file(request.synthesizer_checkpoint_path),
                           read_file(request.waveglow_vocoder_checkpoint_path),
                           read_file(request.hifigan_vocoder_checkpoint_path),
                           read_file(request.hifigan_superres_vocoder_checkpoint_path));
  // Without the audio file, check_output stops at its first check, and the job fails although the
  // request itself went through.
  if (request.inference_text != "mute") must(filesys::file_write_bytes(request.output_audio_filename, audio));
  must(filesys::file_write_bytes(request.output_spectrogram_filename, "[1]"));
  // Both numbers must reappear in the stored result, which shows that the metadata was read before
  // its file was deleted.
  must(filesys::file_write_bytes(request.output_metadata_filename, R"({"file_size_bytes":12,"duration_millis":34})"));
  return {.status = 500};  // the worker ignores it
}

static http::Response health(bool is_healthy) {
  return {.body = fmt::format(R"({{"success":true,"is_healthy":{}}})", is_healthy)};
}

// Members are initialised in the order of their declaration, so db must stay above ann, which
// inserts a row into it. A RunningProgram is a local variable of a test and therefore ends before
// the database, the sidecar and the folders that it uses.
class SpeechSynthJob : public testing::Test {
 protected:
  TestDatabase db;
  StandIn sidecar;
  ScopedTempDir cache = must(ScopedTempDirCreator::auto_setup().new_tempdir("models"));
  ScopedTempDir scratch = must(ScopedTempDirCreator::auto_setup().new_tempdir("scratch"));
  LegacyBucketClient models = must(bucket_from_env("PRIVATE_BUCKET_NAME"));
  UserToken ann = make_user(db, {.username = "ann"});

  void SetUp() override {
    // Each file contains its own name, so the audio made by speak tells which files the worker
    // passed on.
    for (std::string name : {"waveglow", "hifigan", "hifigan_superres"})
      must(models.upload_file("/tts_pretrained_vocoders/" + name + ".pth", name));
    // The folders are the first three characters of the hash: abcdef is stored under a/b/c. The
    // hash in add_voice must fit this path.
    must(models.upload_file("/user_uploaded_tts_synthesizers/a/b/c/abcdef.pt", "voice"));
    add_voice("TM:1");
  }

  // Columns given by the caller win over the defaults, for example another private_bucket_hash for
  // a voice without a file.
  void add_voice(std::string_view token, Columns columns = {}) {
    db.insert("tts_models",
              with_defaults(std::move(columns),
                            {{"token", token}, {"creator_user_token", ann}, {"private_bucket_hash", "abcdef"}}));
  }
  // The token is random because the paths of the published files are built from it. With a fixed
  // one, two jobs would share their output paths. The returned id is used to read the row again.
  uint64_t add_job(Columns columns = {}) {
    return db.insert("speech_synth_jobs",
                     with_defaults(std::move(columns), {{"status", "pending"},
                                                        {"model_token", "TM:1"},
                                                        {"raw_inference_text", "Hello"},
                                                        {"uuid_idempotency_token", generate_random_uuid()},
                                                        {"creator_set_visibility", "hidden"}}));
  }

  // With these settings, models are loaded at their second miss.
  Settings settings(const Settings& others = {}) const {
    // The scheme is cut off, since the sidecar setting takes only host and port.
    Settings all{{"MYSQL_URL", db.url()},
                 {"TTS_INFERENCE_SIDECAR_HOSTNAME", sidecar.url().substr(strlen("http://"))},
                 {"SEMIPERSISTENT_CACHE_DIR", cache.path()},
                 {"DOWNLOAD_TEMP_DIR", scratch.path()},
                 {"TEMP_DIR", scratch.path()},
                 {"DISK_MAX_COLD_DURATION_MILLIS", "-1"},
                 {"MEMORY_MAX_COLD_DURATION_MILLIS", "-1"}};
    // The others come last so that they replace a setting of the same name. Some tests pass
    // DOWNLOAD_TEMP_DIR or a cold duration a second time.
    all.insert(all.end(), others.begin(), others.end());
    return all;
  }
  void let_the_sidecar_work() {
    sidecar.answer("GET", "/_status", health(true));
    sidecar.answer("POST", "/infer", speak);
  }
  // Health checks are recorded too, so indexes into this list differ from those into
  // sidecar.requests().
  std::vector<InferenceRequest> inferences() const {
    std::vector<InferenceRequest> all;
    for (const auto& request : sidecar.requests())
      if (request.path == "/infer") all.push_back(must(json::read<InferenceRequest>(request.body)));
    return all;
  }

  struct Job {
    std::string status;
    int attempt_count;
    std::optional<std::string> failure_reason, internal_debugging_failure_reason, last_assigned_worker,
        on_success_result_token;
    std::optional<DateTime> retry_at;
  };
  Job job(uint64_t id) const {
    return must(Transactor(db).fetch_one<Job>("SELECT * FROM speech_synth_jobs WHERE id = ?", id));
  }
  // Returns the row even after a timeout, so the caller's own checks can still show its state. A
  // job with status attempt_failed counts as finished here, although the queue may offer it again
  // later.
  Job finished(uint64_t id) const {
    EXPECT_TRUE(eventually([&] { return job(id).status != "pending" && job(id).status != "started"; }));
    return job(id);
  }

  struct Spoken {
    std::string raw_inference_text, normalized_inference_text, creator_set_visibility, creator_ip_address;
    std::optional<UserToken> maybe_creator_user_token;
    std::optional<uint64_t> maybe_creator_synthetic_id;
    TtsResultDetails details;
  };
  // Needs a successful job. Without a result token, the comparison with NULL matches no row.
  Spoken result_of(const Job& job) const {
    return must(
        Transactor(db).fetch_one<Spoken>("SELECT * FROM tts_results WHERE token = ?", job.on_success_result_token));
  }
  // Results go to the public bucket, while the models in SetUp come from the private one.
  std::string published(const std::string& object) const {
    auto file = must(TemporaryFile::create());
    must(must(bucket_from_env("PUBLIC_BUCKET_NAME")).download_file_to_disk(object, file.path()));
    return read_file(file.path());
  }
};

// Follows one job through all places where it leaves a trace: its row, the result, both published
// files, the sidecar's request, the progress in Redis and the event. The second job is there to
// show how the user's results are numbered.
TEST_F(SpeechSynthJob, SpeaksATextAndStoresTheResult) {
  let_the_sidecar_work();
  auto redis_url = test_redis_url();
  RunningProgram worker("speech_synth_job", settings({{"REDIS_FOR_JOB_PROGRESS", redis_url},
                                                      {"K8S_POD_NAME", "pod"},
                                                      {"K8S_NODE_NAME", "node"},
                                                      {"IS_ON_PREM", "true"}}));
  auto done = finished(add_job({{"token", "job_1"},
                                {"uuid_idempotency_token", "wxyz-1"},
                                {"raw_inference_text", "Café…"},
                                {"max_duration_seconds", 30},
                                {"creator_ip_address", "10.1.2.3"},
                                {"maybe_creator_user_token", ann}}));
  auto next = finished(add_job({{"maybe_creator_user_token", ann}}));
  EXPECT_EQ(worker.stop(), 0);
  ASSERT_EQ(done.status, "complete_success") << worker.log();
  EXPECT_EQ(done.attempt_count, 1);
  // The node name is stored, although a pod name is set as well.
  EXPECT_EQ(done.last_assigned_worker, "node");
  EXPECT_FALSE(done.retry_at);
  // With its prefix of three characters, the token is 32 characters long.
  EXPECT_THAT(*done.on_success_result_token, testing::MatchesRegex("TR:[0-9a-z]{29}"));

  auto result = result_of(done);
  // Both text columns keep the text as the user wrote it. The cleaned form, "Cafe...", appears in
  // the hash below and in the sidecar's request.
  EXPECT_EQ(result.raw_inference_text + result.normalized_inference_text + result.creator_set_visibility,
            "Café…Café…hidden");
  // Written as JSON, all details are compared at once. The first three characters of the
  // idempotency token wxyz-1 form the folders w/x/y, and 12 and 34 come from the metadata that
  // speak wrote.
  EXPECT_EQ(json::write(result.details),
            json::write(TtsResultDetails{pretrained::VocoderType::HifiGanSuperResolution, sha256_hash_bytes("Cafe..."),
                                         "/tts_inference_output/w/x/y/sonbrix_wxyz-1.wav",
                                         "/tts_inference_output/w/x/y/wxyz-1.json", 12, 34, true, "node", false}));
  EXPECT_EQ(published(result.details.public_bucket_wav_audio_path), "voice waveglow hifigan hifigan_superres");
  EXPECT_EQ(published(result.details.public_bucket_spectrogram_path), "[1]");
  EXPECT_EQ(result.maybe_creator_user_token, ann);
  EXPECT_EQ(result.creator_ip_address, "10.1.2.3");
  // The number counts the results of one user: the first job gets 1 and the next gets 2.
  EXPECT_EQ(result.maybe_creator_synthetic_id, 1u);
  EXPECT_EQ(result_of(next).maybe_creator_synthetic_id, 2u);

  // Request 0 is the health check before the first batch, so request 1 is the first inference. The
  // 30 seconds of the job are the upper end of their range and give 3000 steps.
  EXPECT_THAT(sidecar.requests()[1].body,
              HasSubstr(R"(/tts/synthesizer_models/TM:1","inference_text":"Cafe...","max_decoder_steps":3000,)"
                        R"("text_pipeline_type":"english_v1","use_default_mel_multiply_factor":false,)"
                        R"("maybe_custom_mel_multiply_factor":null,"output_audio_filename":"/)"));
  EXPECT_EQ(must(redis::Pool({.url = redis_url}).command("GET", "ttsInferenceExtraStatus:job_1")).text(), "done");
  // The query's alias gives the field its column.
  struct Event {
    std::string told;
  };
  auto event = must(Transactor(db).fetch_one<Event>(R"(
      SELECT CONCAT_WS(' ', event_type, maybe_target_user_token, maybe_target_entity_token) AS told
      FROM firehose_entries
      WHERE maybe_created_entity_token = ?)",
                                                    done.on_success_result_token));
  EXPECT_EQ(event.told, "tts_inference_completed user_ann TM:1");
  // Checked after the worker has stopped, so no job can still be using a temporary folder.
  EXPECT_TRUE(fs::is_empty(scratch.path()));
}

// With room for one model in the sidecar, each change of model must unload the other. The
// downloads lie outside the cache's file system, where a plain rename can't move a file into the
// cache.
TEST_F(SpeechSynthJob, UsesTheSettingsOfAVoiceAndUnloadsTheOtherModel) {
  let_the_sidecar_work();
  // A hash of two characters gets one folder, q, instead of three.
  must(models.upload_file("/user_uploaded_vocoders/q/q7.pt", "custom"));
  db.insert("vocoder_models", {{"token", "VM:1"}, {"vocoder_type", "hifigan"}, {"private_bucket_hash", "q7"}});
  add_voice("TM:2", {{"maybe_custom_vocoder_token", "VM:1"},
                     {"maybe_default_pretrained_vocoder", "waveglow"},
                     {"text_pipeline_type", "spanish_v2"},
                     {"maybe_custom_mel_multiply_factor", 1.5}});
  // This name isn't a pretrained vocoder type, so from_str fails in vocoder_type_of.
  add_voice("TM:odd", {{"maybe_default_pretrained_vocoder", "hifigan"}});
  // /dev/shm is usually on another file system than the cache.
  RunningProgram worker("speech_synth_job",
                        settings({{"SIDECAR_MAX_SYNTHESIZER_MODELS", "1"}, {"DOWNLOAD_TEMP_DIR", "/dev/shm"}}));
  finished(add_job());
  // The job fails while its request is being built, before the LFU cache is changed. TM:1
  // therefore remains the model that TM:2 replaces, and the sidecar sees four requests for five
  // jobs.
  EXPECT_EQ(finished(add_job({{"model_token", "TM:odd"}})).status, "attempt_failed");
  auto result = result_of(finished(add_job({{"model_token", "TM:2"}})));
  // The custom file fills the HiFi-GAN place even though this voice uses WaveGlow.
  EXPECT_EQ(published(result.details.public_bucket_wav_audio_path), "voice waveglow custom hifigan_superres");
  // This job has no user, so its result gets no number.
  EXPECT_FALSE(result.maybe_creator_synthetic_id);

  // The model's record is cached, but test requests read it again.
  must(Transactor(db).execute("UPDATE tts_models SET text_pipeline_type = 'unheard of', created_at = '2020-01-01'"));
  finished(add_job({{"model_token", "TM:2"}}));
  finished(add_job({{"model_token", "TM:2"}, {"raw_inference_text", "This is a test request. Hello"}}));

  auto asked = inferences();
  ASSERT_EQ(asked.size(), 4u);
  EXPECT_EQ(asked[1].vocoder_type, pretrained::VocoderType::WaveGlow);
  EXPECT_EQ(asked[1].maybe_custom_mel_multiply_factor, 1.5);
  // The first request for TM:2 evicts TM:1. The following one is for the same model and has
  // nothing to unload.
  EXPECT_EQ(asked[1].maybe_clear_synthesizer_checkpoint_path, asked[0].synthesizer_checkpoint_path);
  EXPECT_FALSE(asked[2].maybe_clear_synthesizer_checkpoint_path);
  // The row had already been changed, so this value comes from the cached record.
  EXPECT_EQ(asked[2].text_pipeline_type, TextPipelineType::SpanishV2);
  // The test request saw the new row. Its type is unknown, so the type was guessed from the
  // creation date in 2020.
  EXPECT_EQ(asked[3].text_pipeline_type, TextPipelineType::LegacyMurmela);
}

// Both folders vanish after the first job, so the second succeeds only if the worker creates them
// again and repeats the download. The model still counts as being in memory, but its missing file
// decides.
TEST_F(SpeechSynthJob, ReplacesItsFoldersIfTheSystemHasRemovedThem) {
  let_the_sidecar_work();
  auto downloads = scratch.path() / "downloads";
  fs::create_directory(downloads);
  RunningProgram worker("speech_synth_job", settings({{"DOWNLOAD_TEMP_DIR", downloads}}));
  for (int i = 0; i < 2; ++i) {
    EXPECT_EQ(finished(add_job()).status, "complete_success") << worker.log();
    fs::remove_all(downloads);
    fs::remove_all(cache.path());
  }
}

// Covers errors found before a job is claimed as well as those found while it is processed, and
// checks that one worker survives all of them in a row.
TEST_F(SpeechSynthJob, MarksEachFailureAndContinues) {
  let_the_sidecar_work();
  // Has two faults at once. The expected reason is the deletion, so that must be noticed before
  // the missing vocoder.
  add_voice("TM:deleted", {{"mod_deleted_at", "2001-01-01 00:00:00"}, {"maybe_custom_vocoder_token", "VM:none"}});
  add_voice("TM:withdrawn", {{"user_deleted_at", "2001-01-01 00:00:00"}});
  // The voice exists but its vocoder has no row. This is reported as a database error, so the job
  // may be tried again instead of being dead at once.
  add_voice("TM:broken", {{"maybe_custom_vocoder_token", "VM:none"}});
  add_voice("TM:fileless", {{"private_bucket_hash", "none"}});
  struct Case {
    Columns columns;
    std::string_view status, reason, internal_reason;
  };
  // The two "mute" cases differ only in the attempts already made: after 2 the job may be tried
  // once more, after 3 it is dead. Internal reasons are matched as parts of the stored text.
  std::vector<Case> cases = {
      {{{"model_token", "TM:none"}}, "dead", "model was not found", "model error: ModelNotFound"},
      {{{"model_token", "TM:deleted"}}, "dead", "model has been deleted", "model error: ModelDeleted"},
      {{{"model_token", "TM:withdrawn"}}, "dead", "model has been deleted", "model error: ModelDeleted"},
      {{{"model_token", "TM:broken"}},
       "attempt_failed",
       "unknown database error",
       R"(model error: DatabaseError { reason: "custom_vocoder_type field error" })"},
      {{{"model_token", "TM:fileless"}}, "attempt_failed", "failure processing job", "Other(File not found in bucket"},
      {{{"raw_inference_text", "mute"}, {"attempt_count", 2}},
       "attempt_failed",
       "failure processing job",
       "output.wav"},
      {{{"raw_inference_text", "mute"}, {"attempt_count", 3}}, "dead", "failure processing job", "Path doesn't exist"},
      {{{"uuid_idempotency_token", "abc/../../x"}}, "attempt_failed", "failure processing job", "idempotency token"},
  };
  RunningProgram worker("speech_synth_job", settings());
  // Only the last four cases reach process_single_job and count as failures in a row. The first
  // four end in handle_model_error, which doesn't count them.
  for (const auto& c : cases) {
    auto failed = finished(add_job(c.columns));
    EXPECT_EQ(failed.status, c.status) << c.internal_reason;
    EXPECT_EQ(failed.failure_reason, c.reason);
    EXPECT_THAT(failed.internal_debugging_failure_reason.value_or(""), HasSubstr(c.internal_reason));
  }

  // The success resets the count of failures in a row. Otherwise, the next two would make six, and the worker would
  // slow down.
  EXPECT_EQ(finished(add_job()).status, "complete_success");
  for (int i = 0; i < 2; ++i) finished(add_job({{"raw_inference_text", "mute"}}));
  EXPECT_THAT(worker.log(), testing::Not(HasSubstr("Slowing down")));
  // Two failures are already counted, so these four make six, the first number beyond the limit of
  // 5.
  for (int i = 0; i < 4; ++i) add_job({{"raw_inference_text", "mute"}});
  EXPECT_TRUE(worker.wait_for_log("Slowing down 5 seconds"));
  // The worker has just begun its pause, and a stop must still end it with code 0.
  EXPECT_EQ(worker.stop(), 0);
  EXPECT_TRUE(fs::is_empty(scratch.path()));
}

// Progress and events are extras: if both fail, the failures are logged and the job still
// completes.
TEST_F(SpeechSynthJob, StoresTheResultEvenIfProgressAndEventCannotBeWritten) {
  let_the_sidecar_work();
  auto redis = test_redis();
  auto user = generate_random_uuid(), url = test_redis_url();
  // This user may connect, ping and select a database but not write, so the worker starts normally
  // and fails only when it reports progress.
  must(redis.command("ACL", "SETUSER", user, "on", ">password", "+ping", "+select"));
  // Puts the credentials directly behind the scheme of the URL. The log is searched for them
  // below, since an error message could repeat the URL.
  url.insert(strlen("redis://"), user + ":password@");
  // Without its table, the event can't be inserted, while the job and its result are stored
  // elsewhere.
  must(Transactor(db).execute("RENAME TABLE firehose_entries TO elsewhere"));
  RunningProgram worker("speech_synth_job", settings({{"REDIS_FOR_JOB_PROGRESS", url}}));
  auto id = add_job();
  EXPECT_TRUE(worker.wait_for_log("complete success!")) << worker.log();
  worker.stop();
  must(Transactor(db).execute("RENAME TABLE elsewhere TO firehose_entries"));

  EXPECT_EQ(job(id).status, "complete_success");
  EXPECT_THAT(worker.log(), testing::AllOf(HasSubstr("Could not report job progress"), HasSubstr("error publishing"),
                                           testing::Not(HasSubstr("password"))));
}

TEST_F(SpeechSynthJob, ClaimsNoJobWhileTheSidecarIsUnhealthyOrTheModelIsCold) {
  // Atomic, because the test changes it while the sidecar's handler reads it in another thread.
  std::atomic<bool> is_healthy = false;
  sidecar.answer("GET", "/_status", [&](auto&) { return health(is_healthy); });
  auto id = add_job();
  {
    // A worker that is still waiting for a healthy sidecar must also stop cleanly.
    RunningProgram worker("speech_synth_job", settings());
    ASSERT_TRUE(worker.wait_for_log("UNHEALTHY")) << worker.log();
    EXPECT_EQ(worker.stop(), 0);
  }
  // One hour of permitted cold time keeps the model from being downloaded during the test, so the
  // job is skipped each time.
  RunningProgram worker("speech_synth_job", settings({{"DISK_MAX_COLD_DURATION_MILLIS", "3600000"}}));
  ASSERT_TRUE(worker.wait_for_log("UNHEALTHY"));
  is_healthy = true;
  ASSERT_TRUE(worker.wait_for_log("Skipping TTS due to cold cache: TM:1"));
  // Skipping happens before the claim, so it costs the job no attempt.
  EXPECT_EQ(job(id).attempt_count, 0);

  // If the model is on disk, only the limit for the sidecar's memory applies.
  sidecar.answer("POST", "/infer", speak);
  // The file must be written after the answer for /infer is set, because the worker may go on as
  // soon as it sees the file. Its content differs from the uploaded "voice", which proves that
  // nothing was downloaded over it.
  must(filesys::file_write_bytes(cache.path() / "tts/synthesizer_models/TM:1", "cached"));
  EXPECT_THAT(published(result_of(finished(id)).details.public_bucket_wav_audio_path), StartsWith("cached "));
}

// Two workers may list the same job, so the claim must check the status again. The open
// transaction plays the other worker.
TEST_F(SpeechSynthJob, IsNotDoneByAWorkerThatListedItBeforeAnotherClaimedIt) {
  let_the_sidecar_work();
  auto claimed = add_job(), next = add_job();
  auto other = must(db.pool().begin());
  // Until the commit, the worker still reads the old status and lists the job, but its own update
  // of the row has to wait for the lock.
  must(Transactor(other).execute("UPDATE speech_synth_jobs SET status = 'started' WHERE id = ?", claimed));
  RunningProgram worker("speech_synth_job", settings());
  // Without this wait, the commit could come before the worker lists its jobs, and the claim would
  // never be put to the test.
  wait_for_blocked_statement(db);
  must(other.commit());
  EXPECT_EQ(finished(next).status, "complete_success");
  // The single request belongs to the second job.
  EXPECT_THAT(inferences(), testing::SizeIs(1));
}

// Holds the sidecar's answer back so that the stop request surely arrives in the middle of a job,
// with two more jobs waiting in the queue.
TEST_F(SpeechSynthJob, FinishesOnlyTheCurrentJobBeforeItStops) {
  std::atomic<bool> may_answer = false;
  sidecar.answer("GET", "/_status", health(true));
  sidecar.answer("POST", "/infer", [&](const auto& request) {
    // The wait has a time limit, so a failed test can't block the handler forever.
    eventually([&] { return may_answer.load(); });
    return speak(request);
  });
  for (int i = 0; i < 3; ++i) add_job();
  RunningProgram worker("speech_synth_job", settings());
  ASSERT_TRUE(worker.wait_for_log("/infer")) << worker.log();
  worker.ask_to_stop();
  EXPECT_TRUE(worker.wait_for_log("Received shutdown signal."));

  // The answer is still held back, so a client that waits only 50 ms must report an error. Its
  // request is played later like any other, and /dev/null takes the files that speak writes for
  // it.
  TtsInferenceSidecarClient impatient{sidecar.url().substr(strlen("http://")), 50ms};
  EXPECT_FALSE(impatient.request_inference({.output_audio_filename = "/dev/null",
                                            .output_spectrogram_filename = "/dev/null",
                                            .output_metadata_filename = "/dev/null"}));
  may_answer = true;
  EXPECT_EQ(worker.wait(), 0);
  // Comparing the sorted statuses works whichever of the three jobs was taken first.
  auto jobs = must(Transactor(db).fetch_all<Job>("SELECT * FROM speech_synth_jobs ORDER BY status"));
  EXPECT_EQ(jobs[0].status + " " + jobs[1].status + " " + jobs[2].status, "complete_success pending pending");
}

// Asks the list queries directly. Most rows are traps that must not appear, and several have the
// highest priority so that they would come first if they did.
TEST_F(SpeechSynthJob, AreListedWhenTheyAreDueAndReadable) {
  // The failed attempt is due again and has the higher priority, so it must come before the
  // pending job.
  auto low = add_job(), high = add_job({{"priority_level", 5}, {"status", "attempt_failed"}});
  auto for_debugging = add_job({{"is_debug_request", true}});
  add_job({{"status", "started"}});
  add_job({{"retry_at", "2999-01-01 00:00:00"}});
  // Neither value is a visibility that can be read; the second differs from a real one only by its
  // blank. Such rows are left out and don't make the whole list fail.
  for (auto visibility : {"secret", "public "})
    add_job({{"priority_level", 9}, {"creator_set_visibility", visibility}});
  add_job({{"priority_level", 9}, {"status", "pending "}});  // can't be claimed, because of the blank
  auto ids = [](auto listed) {
    std::vector<uint64_t> found;
    for (const auto& job : must(listed)) found.push_back(job.id);
    return found;
  };
  // The limit of 2 is used up by the two good rows, which shows that the others take no place in
  // the batch.
  EXPECT_THAT(ids(list_available_speech_synth_jobs(db, 2, false, true)), ElementsAre(high, low));
  // Without sorting by priority, the test relies on no order.
  EXPECT_THAT(ids(list_available_speech_synth_jobs(db, 9, false, false)), testing::UnorderedElementsAre(high, low));
  // A debug worker gets debug requests only, and the other lists above don't contain them.
  EXPECT_THAT(ids(list_available_speech_synth_jobs(db, 9, true, true)), ElementsAre(for_debugging));
  // Here 5 is the minimum and 9 the limit. A job whose priority equals the minimum is included.
  EXPECT_THAT(ids(list_available_speech_synth_jobs_with_minimum_priority(db, 5, 9, false)), ElementsAre(high));
}

// One setting at a time is spoiled while the rest stay usable, so the expected message can be
// traced to it. The worker must end by itself with code 1. The path /dev/null exists but isn't a
// directory.
TEST_F(SpeechSynthJob, DoesNotStartWithAWrongSetting) {
  for (auto [name, value, said] : {std::tuple{"SIDECAR_MAX_SYNTHESIZER_MODELS", "0", "Capacity cannot be 0"},
                                   {"MAYBE_MINIMUM_PRIORITY", "256", "too large"},
                                   {"DOWNLOAD_TEMP_DIR", "/dev/null", "Path isn't a directory"},
                                   {"SEMIPERSISTENT_CACHE_DIR", "/dev/null", "Not a directory"},
                                   {"TTS_INFERENCE_SIDECAR_HOSTNAME", "host:port", "Error: "}}) {
    auto ended = run_program("speech_synth_job", settings({{name, value}}));
    EXPECT_EQ(ended.code, 1) << name;
    EXPECT_THAT(ended.error_output, HasSubstr(said));
  }
}

// The values lie on both sides of the limits, such as 19 and 20, 120 and 121, or 600 and 601.
// Among negative numbers only -1 is special; -2 gets the 1000 steps of other values out of range.
TEST(DecoderSteps, GrowWithTheLongestDuration) {
  std::pair<int32_t, uint32_t> cases[] = {{-2, 1000}, {-1, 12000},  {19, 1000},   {20, 3000},   {31, 6000},
                                          {60, 6000}, {120, 12000}, {121, 25000}, {600, 25000}, {601, 1000}};
  for (auto [seconds, steps] : cases) EXPECT_EQ(seconds_to_decoder_steps(seconds), steps) << seconds;
}
