#include "lib/text/text.h"
#include "service/web/lumora_web/http_server/deprecated_endpoints/legacy_job.h"
#include "service/web/lumora_web/http_server/validations/texts.h"

namespace {

constexpr LegacyJobKind gpt_sovits_download{
    .access = LegacyJobAccess::SignedIn,
    .limiter_of_users = &RedisRateLimiters::model_upload,
    .job_type = InferenceJobType::GptSoVits,
    .inference_category = InferenceCategory::DeprecatedField,
    .category_of_arguments = mysql_queries::InferenceCategoryAbbreviated::GptSovits,
    .product_category = InferenceJobProductCategory::DownloadGptSoVits,
};

struct EnqueueGptSovitsModelDownloadRequest {
  std::string uuid_idempotency_token, download_url;
  std::optional<std::string> maybe_title, maybe_description;
  std::optional<MediaFileToken> maybe_cover_image_media_file_token;
  std::optional<Visibility> creator_set_visibility;
};

struct EnqueueGptSovitsModelDownloadSuccessResponse {
  bool success = true;
  InferenceJobToken job_token;
};

Result<EnqueueGptSovitsModelDownloadSuccessResponse, CommonWebError> enqueue_gptsovits_model_download(
    Call& call, EnqueueGptSovitsModelDownloadRequest request) {
  auto visibility = request.creator_set_visibility.value_or(Visibility::Public);
  auto job = TRY(begin_legacy_job(call, gpt_sovits_download, request.uuid_idempotency_token, visibility));
  job.row.maybe_download_url = trim(request.download_url);
  job.row.maybe_cover_image_media_file_token = request.maybe_cover_image_media_file_token;
  mysql_queries::GptSovitsPayload payload{.cv = visibility};
  payload.ti = trim_or_empty(request.maybe_title);
  payload.de = trim_or_empty(request.maybe_description);

  TRY(validate_idempotency_token_format(request.uuid_idempotency_token));
  if (payload.ti) TRY(validate_model_title(*payload.ti));
  TRY(validate_model_download_url(*job.row.maybe_download_url));
  auto enqueued = TRY(enqueue_legacy_job(call, job, payload));
  return EnqueueGptSovitsModelDownloadSuccessResponse{.job_token = enqueued.inference_job_token};
}

}  // namespace

http::Response enqueue_gptsovits_model_download_handler(Call& call) {
  return answer(call, enqueue_gptsovits_model_download);
}
