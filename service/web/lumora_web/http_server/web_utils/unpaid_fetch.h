#pragma once
#include "lib/runtime/usage_by_address.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"

// Limits the downloads for orders that are not paid yet, by client address. Third parties determine how long these
// downloads take, and the client may have disconnected. The download counts until the returned entry is destroyed. Call
// this before you spend the idempotency token, so that a client that gets 429 can send the same order again later.
Result<runtime::UsageByAddress::Entry, CommonWebError> begin_unpaid_fetch();
