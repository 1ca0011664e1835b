/*
 * Counts running downloads in one table for the whole process, and answers TooManyRequests when
 * the table refuses another entry.
 */
#include "service/web/lumora_web/http_server/web_utils/unpaid_fetch.h"

Result<runtime::UsageByAddress::Entry, CommonWebError> begin_unpaid_fetch() {
  static auto& of_all = *new runtime::UsageByAddress(2000);  // never destroyed, because downloads may outlast main()
  runtime::UsageByAddress::Entry entry(of_all);
  if (!entry.set(1)) return fail(CommonWebError(CommonWebError::TooManyRequests));
  return entry;
}
