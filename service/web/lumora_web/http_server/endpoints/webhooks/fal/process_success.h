#pragma once
#include "api_clients/fal_client/fal_webhook.h"
#include "schema/database/mysql_queries/queries/generic_inference/find_jobs.h"
#include "service/web/lumora_web/http_server/endpoints/webhooks/job_reservation.h"

class ServerState;

// Stores the files that the payload names, and completes the job with the first one. If there is a model in several
// formats, stores only one format. If some files of a list, or further variants of a model, fail twice, skips them and
// sends an alert. If this function fails, the job stays as it is, the files that were stored remain, and the next
// delivery starts from the beginning.
Result<void, CommonWebError> handle_successful_fal_webhook(const ServerState& server,
                                                           const mysql_queries::FalJobDetails& job,
                                                           const WebhookSuccessData& data, JobReservation& reservation);
