/*
 * Cleans a list of token texts, loads their jobs with one batch query, records the keepalives and
 * then builds the payloads away from the calling thread of control.
 */
#include "service/web/lumora_web/http_server/endpoints/jobs/poll_jobs.h"

#include "lib/runtime/runtime.h"
#include "lib/text/text.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "service/web/lumora_web/http_server/web_utils/job_keepalives.h"
#include "service/web/lumora_web/state/server_state.h"

Result<std::vector<JobStatusPayload>, CommonWebError> poll_jobs(const ServerState& server,
                                                                const std::vector<std::string>& tokens,
                                                                LogLevel level_of_failure) {
  std::vector<InferenceJobToken> wanted;
  // The texts " A ", "" and "None" leave just A. Duplicates are passed on to the query.
  for (const auto& given : tokens)
    if (auto token = trim(given); !token.empty() && token != "None") wanted.emplace_back(std::string(token));
  auto jobs = TRY(mysql_queries::log_failure(level_of_failure, "Batch job query error",
                                             mysql_queries::batch_get_inference_job_status(server.mysql, wanted)));
  write_job_keepalives(server.redis, jobs_requiring_keepalive(jobs));

  // The lambda refers to the local jobs and to server, so it must finish before this function
  // returns.
  return runtime::offload([&] {  // offloaded because it parses their arguments
    std::vector<JobStatusPayload> states;
    for (const auto& job : jobs) states.push_back(job_status_payload(job, server.media_host));
    return states;
  });
}
