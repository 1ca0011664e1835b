#pragma once
// Jobs for the worker that downloads models from other sites.
#include "lib/mysql/mysql.h"
#include "schema/database/mysql_queries/errors.h"
#include "schema/public/enums/accounts.h"
#include "schema/public/enums/jobs.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

struct NewGenericDownloadJob {
  DownloadJobToken token = DownloadJobToken::generate();
  std::string uuid_idempotency_token;
  GenericDownloadType download_type;
  std::string download_url;
  std::string title;
  UserToken creator_user_token;
  std::string creator_ip_address;
  Visibility creator_set_visibility;
};
// Returns the new row's id.
Result<uint64_t, DatabaseQueryError> insert_generic_download_job(Transactor db, const NewGenericDownloadJob& job);
// Returns the job that the user created with this idempotency token.
Result<std::optional<DownloadJobToken>, DatabaseError> find_generic_download_job_by_idempotency_token(
    Transactor db, const UserToken& creator, std::string_view uuid_idempotency_token);

struct GenericDownloadJobStatus {
  DownloadJobToken job_token;
  std::string status;
  int32_t attempt_count;
  std::optional<std::string> maybe_downloaded_entity_token;
  std::optional<std::string> maybe_downloaded_entity_type;
  DateTime created_at;
  DateTime updated_at;
};
Result<std::optional<GenericDownloadJobStatus>, DatabaseError> get_generic_download_job_status(
    Transactor db, const DownloadJobToken& job);

}  // namespace mysql_queries
