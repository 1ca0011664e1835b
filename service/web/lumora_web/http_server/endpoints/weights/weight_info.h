/*
 * Declares the parts that several weight responses have in common, each with a function that fills
 * it from a retrieved row.
 */
#pragma once
// Groups of fields that responses about model weights share.
#include "schema/database/mysql_queries/queries/model_weights/model_weights.h"
#include "service/web/lumora_web/http_server/common_responses/media_file_info.h"
#include "service/web/lumora_web/http_server/common_responses/user_details.h"

using mysql_queries::RetrievedModelWeight;

UserDetailsLight weight_creator(const RetrievedModelWeight& weight);
uint32_t weight_usage_count(const RetrievedModelWeight& weight);  // clients can't handle more than UINT32_MAX

struct WeightCover {
  LegacyCoverImageDetails cover_image;
  // Repeats the path held inside cover_image, as a key of its own.
  std::optional<std::string> maybe_cover_image_public_bucket_path;
};
WeightCover weight_cover(const RetrievedModelWeight& weight, const MediaHost& host);

// When flattened into a response, these member names become its JSON keys.
struct WeightFile {
  uint64_t file_size_bytes;
  std::string file_checksum_sha2;
};
WeightFile weight_file(const RetrievedModelWeight& weight);
