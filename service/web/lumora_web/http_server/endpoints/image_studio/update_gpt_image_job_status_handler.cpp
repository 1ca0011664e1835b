// Stores the images of an image studio job, which the client that ran the job sends. It needs no session, only the
// job's token.
#include <deque>
#include <fstream>

#include "lib/encoding/base64.h"
#include "lib/files/images/image_info.h"
#include "lib/runtime/client.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/generic_inference/job_status.h"
#include "schema/database/mysql_queries/queries/generic_inference/mark_jobs.h"
#include "service/media_storage/media_storage.h"
#include "service/web/lumora_web/http_server/answer.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::log_failure;

namespace {

enum class UpdatedJobStatus : uint8_t { Started, CompleteSuccess, CompleteFailure, AttemptFailed, Dead };
constexpr auto words_of(UpdatedJobStatus) {
  return words("started", "complete_success", "complete_failure", "attempt_failed", "dead");
}

struct UpdateGptImageJobStatusRequest {
  InferenceJobToken job_token;
  UpdatedJobStatus job_status;                     // only a success is recorded
  std::optional<std::vector<std::string>> images;  // in base64
};

// Keeps the images' base64 texts in a file. Hundreds of reports may wait for the decoder, and must not fill the memory.
class TextsOnDisk {
 public:
  static Result<TextsOnDisk> write(std::vector<std::string> texts) {
    return runtime::offload([&]() -> Result<TextsOnDisk> {
      TextsOnDisk written(TRY(TemporaryFile::create()));
      for (const auto& text : texts) TRY(written.file_.append(text));
      for (const auto& text : texts) written.sizes_.push_back(text.size());
      return written;
    });
  }

  std::optional<std::string> next() {
    if (sizes_.empty()) return std::nullopt;
    std::string text(sizes_.front(), '\0');
    sizes_.pop_front();
    runtime::offload([&] { reader_.read(text.data(), static_cast<std::streamsize>(text.size())); });
    return text;
  }

 private:
  explicit TextsOnDisk(TemporaryFile file) : file_(std::move(file)), reader_(file_.path(), std::ios::binary) {}
  TemporaryFile file_;
  std::ifstream reader_;
  std::deque<size_t> sizes_;
};

Result<TemporaryFile> write_image(std::string_view base64) {
  auto bytes = base64_decode(base64);
  if (!bytes) return fail("invalid base64");
  return TemporaryFile::create(*bytes);
}

Result<void> store_image(const ServerState& server, const mysql_queries::GenericInferenceJobStatus& job,
                         const TemporaryFile& file, DecodingBudget& budget) {
  auto [type, width, height] = TRY(ImageInfo::decode_image_from_file(file.path(), budget));
  const auto& creator = job.user_details;
  MediaFileToStore image{.file = file.path(),
                         .prefix = "image_",
                         .extension = extension_with_period(type.file_extension.value_or(FileExtension::Png)),
                         .row = {.media_type = type.mime_type == "image/jpeg" ? MediaFileType::Jpg : MediaFileType::Png,
                                 .origin_category = MediaFileOriginCategory::Inference,
                                 .media_class = MediaFileClass::Image,
                                 .origin_product_category = MediaFileOriginProductCategory::ImageStudio,
                                 .maybe_source_job_token = job.job_token,
                                 .maybe_mime_type = std::string(type.mime_type),
                                 .maybe_frame_width = width,
                                 .maybe_frame_height = height,
                                 .maybe_creator_user_token = creator.maybe_creator_user_token,
                                 .maybe_creator_anonymous_visitor_token = creator.maybe_creator_anonymous_visitor_token,
                                 .creator_ip_address = creator.creator_ip_address}};
  TRY(store_media_file(server.mysql, server.public_bucket, std::move(image)));
  return {};
}

Result<void> store_images(const ServerState& server, const mysql_queries::GenericInferenceJobStatus& job,
                          std::vector<std::string> images) {
  auto texts = TRY(TextsOnDisk::write(std::move(images)));
  DecodingBudget budget;
  while (auto text = texts.next()) {
    auto file = TRY(write_image(*std::exchange(text, {})));
    TRY(store_image(server, job, file, budget));
  }
  return {};
}

Result<SimpleGenericJsonSuccess, CommonWebError> update_job_status(Call& call, UpdateGptImageJobStatusRequest request) {
  const auto& token = request.job_token;
  auto job = TRY(log_failure(LogLevel::Error, "tts job query error",
                             mysql_queries::get_inference_job_status(call.server.mysql, token)));
  if (!job) return fail(CommonWebError::NotFound);
  if (job->status == JobStatusPlus::CompleteSuccess) return SimpleGenericJsonSuccess{};
  runtime::ignore_disconnect();  // the client may disconnect without waiting for the response to its report

  auto stored = store_images(call.server, *job, std::move(request.images).value_or(std::vector<std::string>{}));
  if (!stored) {
    log_error("Error uploading image: {}", stored.error().debug());
    return fail(stored.error());
  }
  log_info("Updating job record for job: {}", token);
  if (request.job_status == UpdatedJobStatus::CompleteSuccess) {
    log_info("Matched job status complete_success");
    TRY(log_failure(
        LogLevel::Error, "Error updating job: error with query",
        mysql_queries::mark_generic_inference_job_successfully_done_by_token(call.server.mysql, token, {})));
  }
  log_info("Job record updated for job: {}", token);
  return SimpleGenericJsonSuccess{};
}

}  // namespace

http::Response update_gpt_image_job_status_handler(Call& call) { return answer(call, update_job_status); }
