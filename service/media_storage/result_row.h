#pragma once
#include "schema/database/mysql_queries/queries/media_files/insert_media_file.h"

// Returns the columns that a result inherits from its job, such as its creator and its prompt. They always name us as
// the provider, because any other provider would replace the origin category "inference".
template <class Job>
mysql_queries::InsertMediaFileGenericArgs result_row(const Job& job) {
  return {.origin_category = MediaFileOriginCategory::Inference,
          .maybe_generation_provider = GenerationProvider::Zentile,
          .maybe_source_job_token = job.job_token,
          .maybe_prompt_token = job.maybe_prompt_token,
          .maybe_creator_user_token = job.maybe_creator_user_token,
          .maybe_creator_anonymous_visitor_token = job.maybe_creator_anonymous_visitor_token,
          .creator_ip_address = job.creator_ip_address,
          .platform_type = job.maybe_platform_type};
}
