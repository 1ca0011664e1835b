#pragma once
#include "api_clients/stripe_client/stripe_client.h"
#include "cli/production/backfill-tool/args.h"
#include "lib/mysql/mysql.h"

// Writes a spend event for each credit pack and subscription invoice that was paid to the creative tool, and a report
// of those whose payer can't be found. What is there stays as it is, so a run that failed can simply be repeated.
Result<void> backfill_user_spend_events(const BackfillUserSpendEventsArgs& args, const mysql::Pool& read_pool,
                                        const mysql::Pool& write_pool, const stripe::StripeApi& stripe);
