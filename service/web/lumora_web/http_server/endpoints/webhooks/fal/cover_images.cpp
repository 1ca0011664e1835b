#include "service/web/lumora_web/http_server/endpoints/webhooks/fal/cover_images.h"

#include "lib/log/log.h"
#include "schema/database/mysql_queries/queries/media_files/edit_media_file.h"
#include "schema/database/mysql_queries/queries/prompt_context_items/prompt_context_items.h"
#include "service/web/lumora_web/state/server_state.h"

Result<void, CommonWebError> attach_cover_image(const ServerState& server, const mysql_queries::ProviderJobDetails& job,
                                                const MediaFileToken& media_file, DownloadedFile picture,
                                                MediaFileOriginProductCategory product_category) {
  auto row = result_row(job);
  row.maybe_source_job_token.reset();  // it isn't a result of the job
  row.is_intermediate_system_file = true;
  row.creator_set_visibility = Visibility::Hidden;
  row.origin_product_category = product_category;
  auto cover = TRY(store_result(server, cover_result, std::move(picture), std::move(row)));
  auto set = mysql_queries::set_media_file_cover_image(server.mysql, media_file, cover);
  if (!set) log_warn("Failed to set cover image on media file {}: {}", media_file, set.error().display());
  return {};
}

void try_to_attach_prompt_imageref_cover(const ServerState& server, const mysql_queries::ProviderJobDetails& job,
                                         const MediaFileToken& media_file) {
  if (!job.maybe_prompt_token)
    return log_info("No prompt token on job {}; skipping imageref cover fallback for {}", job.job_token, media_file);
  const auto& prompt = *job.maybe_prompt_token;

  auto image = mysql_queries::get_first_imageref_for_prompt(server.mysql, prompt);
  if (!image)
    return log_warn("Failed to look up imageref for prompt {} (cover fallback for {}): {}", prompt, media_file,
                    image.error().display());
  if (!*image) return log_info("No imageref on prompt {}; {} gets no cover image", prompt, media_file);

  auto set = mysql_queries::set_media_file_cover_image(server.mysql, media_file, *image);
  if (set) log_info("Attached prompt imageref {} as cover image of {}", **image, media_file);
  else log_warn("Failed to set imageref {} as cover image on {}: {}", **image, media_file, set.error().display());
}
