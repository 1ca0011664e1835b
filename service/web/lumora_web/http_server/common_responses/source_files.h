#pragma once
// Responses name the files from which a result was made, such as the photo of an animated portrait.
#include "schema/database/mysql_queries/queries/media_files/get_media_files.h"
#include "service/web/lumora_web/http_server/answer.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"

struct SourceFile {
  MediaFileToken token;
  mysql_queries::MediaFileCreatorTokens result_creator;
  std::function<void()> hide;  // removes the token from the response
};

// Hides the private and deleted files. Only staff, and those who created the file or the result, may know them. Runs
// one query for all files.
Result<void, CommonWebError> hide_private_sources(const Call& call, const std::vector<SourceFile>& sources);
Result<void, CommonWebError> hide_private_sources(const Call& call, std::span<mysql_queries::MediaFile> results);
