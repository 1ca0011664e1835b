#pragma once
#include "lib/runtime/usage_by_address.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"

// What is fetched for an order that nobody has paid yet takes as long as others like, though its sender may have left.
// It counts for his address until the entry ends. To be asked before the idempotency token is spent: who gets 429 may
// send the same order later.
Result<runtime::UsageByAddress::Entry, CommonWebError> begin_unpaid_fetch();
