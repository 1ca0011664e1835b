/*
 * Builds the names of Redis keys by putting a fixed prefix before a token or a user name. The
 * functions only join texts: they neither contact Redis nor check the token. Distinct prefixes
 * keep apart the values that belong to one token. The structs at the end describe the progress
 * that is kept under a style transfer's key.
 */
#pragma once
#include <string>
#include <vector>

// Keys for RedisTtlCache, which adds its own prefix.
struct RedisCacheKeys {
  // For the token "abc" the key in Redis is "_c:ses_user:abc", since RedisTtlCache::cache_key adds
  // "_c:". The light record below has an entry of its own, so deleting one leaves the other.
  static std::string session_record_user(const std::string& session_token) { return "ses_user:" + session_token; }
  static std::string session_record_light(const std::string& session_token) { return "ses_light:" + session_token; }
  static std::string get_tts_model_endpoint(const std::string& model_token) { return "get_tts_model:" + model_token; }
  static std::string get_tts_model_for_info_migration_endpoint(const std::string& model_token) {
    return "get_tts_inf1:" + model_token;
  }
};

// Keys for direct use. The server shares most of them with workers.
struct RedisKeys {
  static std::string user_profile(const std::string& username) { return "cache:userProfile:" + username; }
  // Where workers build the same text, changing a prefix on one side only would make the two look
  // under different keys.
  static std::string generic_inference_keepalive(const std::string& job_token) {
    return "genericInferenceKeepAlive:" + job_token;
  }
  static std::string generic_inference_extra_status_info(const std::string& job_token) {
    return "genericInferenceExtraStatus:" + job_token;
  }
  static std::string generic_download_extra_status_info(const std::string& job_token) {
    return "genericDownloadExtraStatus:" + job_token;
  }
  static std::string tts_download_extra_status_info(const std::string& job_token) {
    return "ttsDownloadExtraStatus:" + job_token;
  }
  static std::string tts_inference_extra_status_info(const std::string& job_token) {
    return "ttsInferenceExtraStatus:" + job_token;
  }
  static std::string w2l_download_extra_status_info(const std::string& job_token) {
    return "w2lDownloadExtraStatus:" + job_token;
  }
  static std::string w2l_inference_extra_status_info(const std::string& job_token) {
    return "w2lInferenceExtraStatus:" + job_token;
  }
};

// The key of a style transfer's progress. The worker stores an InferenceProgressDetailsResponse there, as JSON.
struct StyleTransferProgressKey {
  // A type of its own lets a function ask for this key instead of just any string.
  std::string text;
  static StyleTransferProgressKey new_for_job_id(const std::string& job_token) {
    return {"progress:style_transfer:" + job_token};
  }
};
struct InferenceStageDetails {
  uint32_t stage_progress, expected_frame_count;
  bool stage_complete;
  std::vector<std::string> frames;  // URLs
};
struct InferenceProgressDetailsResponse {
  uint32_t expected_stages, currently_active_stage, per_stage_frame_count;
  std::vector<InferenceStageDetails> stages;
};
