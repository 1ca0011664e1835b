#pragma once
#include "api_clients/stripe_client/stripe_client.h"
#include "cli/production/backfill-tool/args.h"
#include "lib/mysql/mysql.h"

// Stores a spend event for each credit pack and subscription invoice that was paid to the creative tool, and writes a
// report of those whose payer can't be found. Existing events don't change, so you can repeat a run that failed.
Result<void> backfill_user_spend_events(const BackfillUserSpendEventsArgs& args, const mysql::Pool& read_pool,
                                        const mysql::Pool& write_pool, const stripe::StripeApi& stripe);
