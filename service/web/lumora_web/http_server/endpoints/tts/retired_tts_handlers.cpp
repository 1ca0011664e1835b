// The older voices are retired. These endpoints return fixed responses, which let old clients stop waiting.
#include "lib/json/naive_date_time.h"
#include "lib/text/text.h"
#include "service/web/lumora_web/http_server/answer.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"

namespace {

// ---- A user's voices and results ----

http::Response endpoint_removed() {
  // Both lists of a user's voices and results end here, so they give the same plain-text 410.
  return {.status = 410,
          .headers = {{"Content-Type", "text/plain; charset=utf-8"}},
          .body = "This endpoint has been removed."};
}

struct ListTtsInferenceResultsForUserQuery {
  std::optional<bool> sort_ascending;
  std::optional<uint16_t> limit;
  std::optional<std::string> cursor;
  std::optional<bool> cursor_is_reversed;
};

// The query goes unused, but as a parameter it is still parsed first: limit=5 gets the 410, while
// limit=abc is rejected with 400.
Result<http::Response, CommonWebError> list_user_tts_inference_results(Call&,
                                                                       Query<ListTtsInferenceResultsForUserQuery>) {
  return endpoint_removed();
}

// ---- The queue, which is always empty, and its jobs, which are dead at once ----

struct SpeechSynthQueueLengthResponse {
  bool success = true;
  uint64_t pending_job_count = 0;
  // Evaluated anew for each response object, so the reply carries the current time.
  NaiveDateTime cache_time = {utc_now()};
  // A million milliseconds is 1,000 seconds, so a client that obeys this asks again after almost
  // 17 minutes.
  uint64_t refresh_interval_millis = 1'000'000;
};

Result<SpeechSynthQueueLengthResponse, CommonWebError> get_pending_speech_synth_job_count(Call&) {
  return SpeechSynthQueueLengthResponse{};
}

struct InferTtsSuccessResponse {
  bool success = true;
  std::string inference_job_token = "synthetic_too_many_requests";  // requests for its status get 429
  std::string inference_job_token_type = "generic";
};

// Takes no request body, so a POST whose body isn't JSON succeeds as well.
Result<InferTtsSuccessResponse, CommonWebError> enqueue_infer_tts(Call&) { return InferTtsSuccessResponse{}; }

struct SpeechSynthJobStatusForResponse {
  // The status method fills in only job_token and the two times; the other defaults go out as they
  // stand here.
  std::string job_token, status = "dead";
  std::optional<std::string> maybe_extra_status_description = {};
  uint8_t attempt_count = 1;
  std::optional<std::string> maybe_result_token = {}, maybe_public_bucket_wav_audio_path = {};
  std::string model_token = "synthetic_model_token", tts_model_type = "tacotron2";
  std::string title = "Legacy TTS is retired", raw_inference_text = {};
  DateTime created_at, updated_at;
};

struct GetTtsInferenceStatusSuccessResponse {
  bool success = true;
  SpeechSynthJobStatusForResponse state;
};

Result<GetTtsInferenceStatusSuccessResponse, CommonWebError> get_speech_synth_job_status(Call&,
                                                                                         PathValue<std::string> token) {
  // Surrounding spaces don't matter but case does: " None " gives 404, while "none" is reported as
  // a dead job.
  if (trim(*token) == "None") return fail(CommonWebError::NotFound);
  // The clock is read once, so that created_at and updated_at are equal.
  auto now = utc_now();
  return GetTtsInferenceStatusSuccessResponse{.state = {.job_token = token, .created_at = now, .updated_at = now}};
}

}  // namespace

// With no query struct there is nothing to parse, so no parameter can turn this 410 into a 400.
http::Response list_user_tts_models_handler(Call&) { return endpoint_removed(); }
http::Response list_user_tts_inference_results_handler(Call& call) {
  return answer(call, list_user_tts_inference_results);
}
http::Response get_pending_speech_synth_job_count_handler(Call& call) {
  return answer(call, get_pending_speech_synth_job_count);
}
http::Response enqueue_infer_tts_handler(Call& call) { return answer(call, enqueue_infer_tts); }
http::Response get_speech_synth_job_status_handler(Call& call) { return answer(call, get_speech_synth_job_status); }
