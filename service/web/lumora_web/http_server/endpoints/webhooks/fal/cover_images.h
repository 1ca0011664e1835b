#pragma once
// Pictures that stand for models in the library.
#include "service/web/lumora_web/http_server/endpoints/webhooks/provider_results/store_result.h"

// Stores the picture as a hidden file and makes it the cover.
Result<void, CommonWebError> attach_cover_image(const ServerState& server, const mysql_queries::ProviderJobDetails& job,
                                                const MediaFileToken& media_file, const ResultFile& picture,
                                                MediaFileOriginProductCategory product_category);

// The first picture that the prompt refers to. Without one, or after a failure, there is no cover.
void try_to_attach_prompt_imageref_cover(const ServerState& server, const mysql_queries::ProviderJobDetails& job,
                                         const MediaFileToken& media_file);
