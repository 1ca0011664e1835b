#pragma once
#include "lib/log/log.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"
#include "service/web/lumora_web/http_server/common_responses/job_status.h"

class ServerState;

// Returns the status of these jobs and keeps them alive. Skips unknown tokens, empty texts and "None".
Result<std::vector<JobStatusPayload>, CommonWebError> poll_jobs(const ServerState& server,
                                                                const std::vector<std::string>& tokens,
                                                                LogLevel level_of_failure);
