#pragma once
// Cover images for models in the library.
#include "service/web/lumora_web/http_server/endpoints/webhooks/provider_results/store_result.h"

// Stores the image as a hidden file and sets it as the cover.
Result<void, CommonWebError> attach_cover_image(const ServerState& server, const mysql_queries::ProviderJobDetails& job,
                                                const MediaFileToken& media_file, DownloadedFile picture,
                                                MediaFileOriginProductCategory product_category);

// Uses the first image to which the prompt refers, and which isn't private, as the cover. If there is none, or if this
// fails, there is no cover.
void try_to_attach_prompt_imageref_cover(const ServerState& server, const mysql_queries::ProviderJobDetails& job,
                                         const MediaFileToken& media_file);
