#include "service/web/lumora_web/http_server/endpoints/webhooks/fal/process_success.h"

#include "lib/ffmpeg_utils/saturated.h"
#include "lib/log/log.h"
#include "schema/database/mysql_queries/queries/generic_inference/mark_jobs.h"
#include "service/web/lumora_web/http_server/endpoints/webhooks/fal/cover_images.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::FalJobDetails;

namespace {

// The file that represents one entry of the payload, and the batch to which its files belong if there are several.
struct Stored {
  MediaFileToken token;
  std::optional<BatchGenerationToken> batch = {};
};
using StoredOrError = Result<Stored, CommonWebError>;

struct ListKind {
  const ResultKind& kind;
  std::string_view one, many, remaining, place_of_url;
};
constexpr ListKind image_list{image_result, "image", "images", "images", "image payload"};
constexpr ListKind result_file_list{mesh_result, "result file", "result files", "files", "result file"};

Result<ResultFile, CommonWebError> downloadable(const FalFile& file, std::string_view place_of_url) {
  if (file.url) return ResultFile{*file.url, file.content_type, file.file_name};
  log_warn("No `url` in {}", place_of_url);
  return fail(CommonWebError::server_error_with_message(fmt::format("no `url` in {}", place_of_url)));
}

class FalDelivery {
 public:
  FalDelivery(const ServerState& server, const FalJobDetails& job, JobReservation& reservation)
      : server_(server), job_(job), reservation_(reservation) {}

  StoredOrError image(const FalFile& file) const { return single(image_result, file, "image payload"); }
  StoredOrError video(const FalFile& file) const { return single(video_result, file, "video payload"); }
  StoredOrError audio(const FalFile& file) const { return single(audio_result, file, "audio payload"); }
  StoredOrError list(const ListKind& kind, const std::vector<FalFile>& files) const;
  StoredOrError glb(const FalFile& primary, const ExtractedContents& contents) const;
  StoredOrError mesh(const FalFile& file, const std::optional<FalFile>& preprocessed_image) const;
  StoredOrError obj(const FalFile& file) const;

 private:
  Download download(const FalFile& file, const ResultKind& kind, std::string_view place_of_url) const {
    TRY(reservation_.begin_downloading());
    return download_result(kind, TRY(downloadable(file, place_of_url)));
  }
  std::optional<Download> download_cover(const std::optional<FalFile>& picture, std::string_view label) const {
    return picture.transform(
        [&](const FalFile& file) { return download(file, cover_result, fmt::format("{} payload", label)); });
  }
  StoredOrError single(const ResultKind& kind, const FalFile& file, std::string_view place_of_url) const {
    return store(kind, file, download(file, kind, place_of_url));
  }
  StoredOrError store(const ResultKind& kind, const FalFile& file, Download download,
                      const std::optional<BatchGenerationToken>& batch = {}) const;
  void page(std::string title, std::string_view description, const CommonWebError& error) const;
  void attach_cover(const MediaFileToken& model, std::optional<Download> picture, std::string_view label,
                    MediaFileOriginProductCategory product_category) const;

  const ServerState& server_;
  const FalJobDetails& job_;
  JobReservation& reservation_;
};

uint64_t to_millis(double seconds) { return ffmpeg_utils::saturated<uint64_t>(seconds * 1000); }

StoredOrError FalDelivery::store(const ResultKind& kind, const FalFile& file, Download download,
                                 const std::optional<BatchGenerationToken>& batch) const {
  auto downloaded = TRY(std::move(download));
  TRY(reservation_.begin_storing());
  auto row = result_row(job_);
  row.maybe_batch_token = batch;
  if (kind.media_class == MediaFileClass::Audio) row.maybe_duration_millis = file.duration.transform(to_millis);
  auto token = TRY(store_result(server_, kind, std::move(downloaded), std::move(row)));
  return Stored{std::move(token), batch};
}

// Stores as many files as possible. Fails only if none could be stored, so that fal delivers them again.
StoredOrError FalDelivery::list(const ListKind& kind, const std::vector<FalFile>& files) const {
  std::optional<BatchGenerationToken> batch;
  if (files.size() > 1) batch = BatchGenerationToken::generate();
  std::optional<Stored> first;
  std::optional<CommonWebError> last_error;
  auto download_one = [&](const FalFile& file) { return download(file, kind.kind, kind.place_of_url); };
  auto is_stored = [&](const FalFile& file, Download download) {
    auto stored = store(kind.kind, file, std::move(download), batch);
    if (!stored) {
      last_error = stored.error();
      return false;
    }
    if (!first) first = *std::move(stored);
    return true;
  };
  std::vector<Download> downloads;
  for (const FalFile& file : files) downloads.push_back(download_one(file));
  std::vector<FalFile> failed;
  for (size_t i = 0; i < files.size(); ++i) {
    log_info("Uploading {} {} of {}: {}", kind.one, i + 1, files.size(), debug(files[i].url));
    if (!is_stored(files[i], std::move(downloads[i]))) failed.push_back(files[i]);
  }
  if (!first && last_error) return fail(*last_error);
  if (!first)
    return fail(CommonWebError::server_error_with_message(fmt::format("none of the {} could be processed", kind.many)));
  // Tries again, because the job ends now and fal won't deliver these files again. There may be room for them now that
  // the others are no longer in the temporary folder.
  std::erase_if(failed, [&](const FalFile& file) { return is_stored(file, download_one(file)); });
  TRY(reservation_.begin_storing());  // fails if another delivery has stored everything meanwhile
  if (!failed.empty())
    page(fmt::format("Failure to download all {} from FAL webhook: {} out of {} succeeded", kind.many,
                     files.size() - failed.size(), files.size()),
         fmt::format("We uploaded all of the {} we could and marked the job as a success, but the user may need "
                     "assistance with the remaining {} and/or reimbursement.",
                     kind.many, kind.remaining),
         *last_error);
  return *std::move(first);
}

void FalDelivery::page(std::string title, std::string_view description, const CommonWebError& error) const {
  server_.pager.enqueue_page({.title = std::move(title),
                              .description = fmt::format("{}\n**Internal Job Token**: {}\n**Fal ID**: {}\n",
                                                         description, job_.job_token, job_.external_third_party_id),
                              .error = Error(error),
                              .urgency = NotificationUrgency::Medium});
}

void FalDelivery::attach_cover(const MediaFileToken& model, std::optional<Download> picture, std::string_view label,
                               MediaFileOriginProductCategory product_category) const {
  if (!picture) return try_to_attach_prompt_imageref_cover(server_, job_, model);
  auto attach = [&]() -> Result<void, CommonWebError> {
    return attach_cover_image(server_, job_, model, TRY(*std::move(picture)), product_category);
  };
  auto attached = attach();
  if (!attached) log_warn("Could not attach {} as cover image to media file: {}", label, attached.error().display());
}

// Returns the other models of the set, each once, with the names that alerts use for them.
std::vector<std::pair<std::string_view, FalFile>> secondary_glbs(const FalFile& primary,
                                                                 const ExtractedContents& contents) {
  auto urls = contents.model_urls.value_or(FalModelUrls{});
  std::pair<std::string_view, std::optional<FalFile>> candidates[] = {{"model_glb_pbr", contents.model_glb_pbr},
                                                                      {"model_urls.glb", urls.glb},
                                                                      {"model_urls.base_model", urls.base_model},
                                                                      {"model_urls.pbr_model", urls.pbr_model}};
  std::set<std::optional<std::string>> known{primary.url};
  std::vector<std::pair<std::string_view, FalFile>> secondary;
  for (auto& [name, file] : candidates) {
    if (!file) continue;
    if (!file->url) log_warn("No `url` in {} payload; skipping", name);
    else if (known.insert(file->url).second) secondary.emplace_back(name, *std::move(file));
  }
  return secondary;
}

StoredOrError FalDelivery::glb(const FalFile& primary, const ExtractedContents& contents) const {
  auto secondary = secondary_glbs(primary, contents);
  std::optional<BatchGenerationToken> batch;
  if (!secondary.empty()) batch = BatchGenerationToken::generate();

  constexpr std::string_view cover_label = "thumbnail";
  auto primary_download = TRY(download(primary, mesh_result, "model glb payload"));
  std::vector<Download> downloads;
  for (const auto& [name, file] : secondary) downloads.push_back(download(file, mesh_result, name));
  auto cover = download_cover(contents.thumbnail ? contents.thumbnail : contents.rendered_image, cover_label);

  auto model = TRY(store(mesh_result, primary, std::move(primary_download), batch));
  for (size_t i = 0; i < secondary.size(); ++i) {
    const auto& [name, file] = secondary[i];
    auto stored = store(mesh_result, file, std::move(downloads[i]), batch);
    // fal won't deliver it again.
    if (!stored) stored = store(mesh_result, file, download(file, mesh_result, name), batch);
    if (stored) continue;
    TRY(reservation_.begin_storing());  // fails if another delivery has stored everything meanwhile
    log_warn("Failed to upload {} GLB variant: {}", name, stored.error().display());
    page(fmt::format("Failure to download {} GLB variant from FAL webhook", name),
         fmt::format("We uploaded the primary GLB and marked the job as a success, but the {} variant failed and the "
                     "user may need assistance.",
                     name),
         stored.error());
  }
  attach_cover(model.token, std::move(cover), cover_label, MediaFileOriginProductCategory::Unknown);
  return model;
}

StoredOrError FalDelivery::mesh(const FalFile& file, const std::optional<FalFile>& preprocessed_image) const {
  constexpr std::string_view cover_label = "preprocessed image";
  auto model_download = TRY(download(file, mesh_result, "model mesh payload"));
  auto cover = download_cover(preprocessed_image, cover_label);
  auto model = TRY(store(mesh_result, file, std::move(model_download)));
  attach_cover(model.token, std::move(cover), cover_label, MediaFileOriginProductCategory::WorldGen);
  return model;
}

StoredOrError FalDelivery::obj(const FalFile& file) const {
  auto model = TRY(single(mesh_result, file, "model obj payload"));
  try_to_attach_prompt_imageref_cover(server_, job_, model.token);
  return model;
}

// The first file and the first batch represent the whole delivery.
Result<std::optional<Stored>, CommonWebError> store_contents(const FalDelivery& delivery, const FalJobDetails& job,
                                                             const ExtractedContents& contents) {
  std::optional<Stored> result;
  auto take = [&](std::string_view name, const auto& entry, auto store) -> Result<bool, CommonWebError> {
    if (!entry) return false;
    log_info("Handling {} payload for request_id {} / job {}", name, job.external_third_party_id, job.job_token);
    auto stored = TRY(store(*entry));
    if (!result) result = std::move(stored);
    else if (!result->batch) result->batch = std::move(stored.batch);
    return true;
  };
  using File = const FalFile&;
  using Files = const std::vector<FalFile>&;
  TRY(take("image", contents.image, [&](File file) { return delivery.image(file); }));
  TRY(take("images", contents.images, [&](Files files) { return delivery.list(image_list, files); }));
  TRY(take("video", contents.video, [&](File file) { return delivery.video(file); }));
  TRY(take("audio", contents.audio, [&](File file) { return delivery.audio(file); }));

  // Stores at most one of these, because they are the same model in different formats.
  auto glb = contents.model_glb ? contents.model_glb : contents.model_urls.value_or(FalModelUrls{}).glb;
  TRY(take("model_glb", glb, [&](File file) { return delivery.glb(file, contents); })) ||
      TRY(take("model_mesh", contents.model_mesh,
               [&](File file) { return delivery.mesh(file, contents.preprocessed_image); })) ||
      TRY(take("model_obj", contents.model_obj, [&](File file) { return delivery.obj(file); })) ||
      TRY(take("result_files", contents.result_files,
               [&](Files files) { return delivery.list(result_file_list, files); }));
  return result;
}

}  // namespace

Result<void, CommonWebError> handle_successful_fal_webhook(const ServerState& server, const FalJobDetails& job,
                                                           const WebhookSuccessData& data,
                                                           JobReservation& reservation) {
  const auto& request_id = job.external_third_party_id;
  log_info("Fal webhook job record for request_id {}: {}", request_id, debug(job));
  FalDelivery delivery(server, job, reservation);
  auto result = TRY(store_contents(delivery, job, data.contents.value_or(ExtractedContents{})));
  if (!result) {
    log_warn("No media token found in payload for request_id {} / job {}", request_id, job.job_token);
    return {};
  }
  log_info("Media file token for request_id {}: {}", request_id, result->token);
  auto marked = mysql_queries::mark_fal_generic_inference_job_successfully_done(server.mysql, job.job_token,
                                                                                result->token, result->batch);
  if (marked) return {};
  log_warn("Error marking job as successfully done for request_id {}: {}", request_id, marked.error().display());
  return fail(CommonWebError(marked.error()));
}
