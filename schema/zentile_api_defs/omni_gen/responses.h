#pragma once
#include "lib/reflect/type.h"
#include "schema/public/tokens/tokens.h"

// The price of a generation, for every kind of media.
struct OmniGenCostResponse {
  bool success = true;
  std::optional<uint64_t> cost_in_credits;
  std::optional<uint64_t> cost_in_usd_cents;
  bool is_free = false;
  bool is_unlimited = false;
  bool is_rate_limited = false;
  bool has_watermark = false;
  std::optional<bool> failures_are_refunded;
};

// The response to an order for videos, audio, meshes or splats.
struct OmniGenGenerateResponse {
  bool success = true;
  InferenceJobToken inference_job_token;  // the first of all_job_tokens
  std::vector<InferenceJobToken> all_job_tokens;
};

struct OmniGenImageGenerateResponse {
  bool success = true;
  InferenceJobToken inference_job_token;
};

// The response to an order whose idempotency token the caller has already used for a job. Without that job, it would be
// the usual error.
struct OmniGenRepeatedOrderResponse {
  bool success = false;
  uint16_t error_code = 400;
  std::string error_code_str = "Bad Request";
  std::string message;
  InferenceJobToken inference_job_token;
};
