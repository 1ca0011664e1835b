-- Credits, subscriptions and payments.

-- A user's credits in one product line. If a user has several wallets in a namespace, the one with the lowest id is the
-- primary wallet.
CREATE TABLE wallets (
  id               BIGINT UNSIGNED NOT NULL AUTO_INCREMENT,
  token            VARCHAR(32) NOT NULL,
  wallet_namespace VARCHAR(64) NOT NULL,  -- PaymentsNamespace
  owner_user_token VARCHAR(32) NOT NULL,
  banked_credits   BIGINT UNSIGNED NOT NULL DEFAULT 0,
  monthly_credits  BIGINT UNSIGNED NOT NULL DEFAULT 0,
  version          INT UNSIGNED NOT NULL DEFAULT 0,  -- raised with every balance change
  created_at       DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP,
  updated_at       DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP ON UPDATE CURRENT_TIMESTAMP,
  PRIMARY KEY (id),
  UNIQUE KEY token (token),
  KEY owner_user_token_wallet_namespace_id (owner_user_token, wallet_namespace, id)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

-- Every change of a wallet's credits.
CREATE TABLE wallet_ledger_entries (
  id                               BIGINT UNSIGNED NOT NULL AUTO_INCREMENT,
  token                            VARCHAR(32) NOT NULL,
  wallet_token                     VARCHAR(32) NOT NULL,
  entry_type                       VARCHAR(64) NOT NULL,  -- WalletLedgerEntryType
  maybe_entity_ref                 VARCHAR(255) NULL,  -- job, Stripe payment or refunded entry
  credits_delta                    BIGINT NOT NULL,
  banked_credits_before            BIGINT UNSIGNED NOT NULL,
  banked_credits_after             BIGINT UNSIGNED NOT NULL,
  monthly_credits_before           BIGINT UNSIGNED NOT NULL,
  monthly_credits_after            BIGINT UNSIGNED NOT NULL,
  is_refunded                      TINYINT(1) NOT NULL DEFAULT 0,
  maybe_linked_refund_ledger_token VARCHAR(32) NULL,
  created_at                       DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP,
  PRIMARY KEY (id),
  UNIQUE KEY token (token),
  KEY wallet_token_id (wallet_token, id),
  KEY maybe_entity_ref (maybe_entity_ref)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

-- Subscriptions bought through Stripe.
CREATE TABLE user_subscriptions (
  id                                BIGINT UNSIGNED NOT NULL AUTO_INCREMENT,
  token                             VARCHAR(32) NOT NULL,
  user_token                        VARCHAR(32) NOT NULL,
  subscription_namespace            VARCHAR(64) NOT NULL,  -- PaymentsNamespace
  subscription_product_slug         VARCHAR(64) NOT NULL,
  maybe_stripe_subscription_id      VARCHAR(255) NULL,
  maybe_stripe_customer_id          VARCHAR(255) NULL,
  maybe_stripe_product_id           VARCHAR(255) NULL,
  maybe_stripe_price_id             VARCHAR(255) NULL,
  maybe_stripe_recurring_interval   VARCHAR(64) NULL,  -- "day", "week", "month", "year"
  maybe_stripe_subscription_status  VARCHAR(64) NULL,  -- StripeSubscriptionStatus
  maybe_stripe_invoice_is_paid      TINYINT(1) NULL,
  maybe_stripe_is_production        TINYINT(1) NULL,
  maybe_stripe_billing_cycle_anchor DATETIME NULL,
  subscription_start_at             DATETIME NOT NULL,
  current_billing_period_start_at   DATETIME NOT NULL,
  current_billing_period_end_at     DATETIME NOT NULL,
  subscription_expires_at           DATETIME NOT NULL,
  maybe_cancel_at                   DATETIME NULL,
  maybe_canceled_at                 DATETIME NULL,
  version                           INT UNSIGNED NOT NULL DEFAULT 0,
  deleted_at                        DATETIME NULL,
  created_at                        DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP,
  updated_at                        DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP ON UPDATE CURRENT_TIMESTAMP,
  PRIMARY KEY (id),
  UNIQUE KEY token (token),
  UNIQUE KEY maybe_stripe_subscription_id (maybe_stripe_subscription_id),
  KEY user_token_subscription_namespace_id (user_token, subscription_namespace, id),
  KEY maybe_stripe_customer_id (maybe_stripe_customer_id)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

-- A user may have several customers; the oldest of a namespace counts.
CREATE TABLE user_stripe_customer_links (
  id                 BIGINT UNSIGNED NOT NULL AUTO_INCREMENT,
  user_token         VARCHAR(32) NOT NULL,
  payments_namespace VARCHAR(64) NOT NULL,  -- PaymentsNamespace
  stripe_customer_id VARCHAR(255) NOT NULL,
  updated_at         DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP ON UPDATE CURRENT_TIMESTAMP,
  PRIMARY KEY (id),
  UNIQUE KEY user_token_payments_namespace_stripe_customer_id (user_token, payments_namespace, stripe_customer_id)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

-- Stripe events that were handled already.
CREATE TABLE stripe_webhook_event_logs (
  id                           BIGINT UNSIGNED NOT NULL AUTO_INCREMENT,
  stripe_event_id              VARCHAR(255) NOT NULL,
  stripe_event_type            VARCHAR(255) NOT NULL,
  maybe_stripe_event_entity_id VARCHAR(255) NULL,
  maybe_stripe_customer_id     VARCHAR(255) NULL,
  stripe_event_created_at      DATETIME NOT NULL,  -- Stripe's time
  stripe_is_production         TINYINT(1) NOT NULL DEFAULT 0,
  maybe_user_token             VARCHAR(255) NULL,
  action_was_taken             TINYINT(1) NOT NULL DEFAULT 0,
  should_ignore_retry          TINYINT(1) NOT NULL DEFAULT 0,  -- else a second delivery is handled again
  created_at                   DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP,
  updated_at                   DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP ON UPDATE CURRENT_TIMESTAMP,
  PRIMARY KEY (id),
  UNIQUE KEY stripe_event_id (stripe_event_id)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

-- Payments, refunds and chargebacks, one row per payment, however often it is reported.
CREATE TABLE user_spend_events (
  id                              BIGINT UNSIGNED NOT NULL AUTO_INCREMENT,
  token                           VARCHAR(32) NOT NULL,
  payments_namespace              VARCHAR(64) NOT NULL,  -- PaymentsNamespace
  maybe_user_token                VARCHAR(32) NULL,
  event_type                      VARCHAR(64) NOT NULL,  -- PaymentEventType
  amount_usd_cents                BIGINT NOT NULL,  -- negative for money returned
  maybe_credits_granted           INT UNSIGNED NULL,
  maybe_user_subscription_token   VARCHAR(32) NULL,
  maybe_wallet_ledger_entry_token VARCHAR(32) NULL,
  payment_source                  VARCHAR(64) NOT NULL,  -- PaymentSource
  source_object_id                VARCHAR(255) NULL,  -- payment intent or invoice
  maybe_stripe_customer_id        VARCHAR(255) NULL,
  maybe_stripe_invoice_id         VARCHAR(255) NULL,
  maybe_stripe_payment_intent_id  VARCHAR(255) NULL,
  maybe_stripe_charge_id          VARCHAR(255) NULL,
  maybe_stripe_event_id           VARCHAR(255) NULL,
  is_production                   TINYINT(1) NOT NULL DEFAULT 0,
  payment_occurred_at             DATETIME NOT NULL,
  created_at                      DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP,
  PRIMARY KEY (id),
  UNIQUE KEY token (token),
  UNIQUE KEY payment_source_source_object_id (payment_source, source_object_id),
  KEY payment_occurred_at_id (payment_occurred_at, id),
  KEY namespace_is_production_maybe_user_token_payment_occurred_at
    (payments_namespace, is_production, maybe_user_token, payment_occurred_at)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

-- The payments of each user per day (UTC).
CREATE TABLE user_daily_spends (
  user_token                   VARCHAR(32) NOT NULL,
  payments_namespace           VARCHAR(64) NOT NULL,  -- PaymentsNamespace
  spend_date                   DATE NOT NULL,
  subscription_spend_usd_cents BIGINT UNSIGNED NOT NULL DEFAULT 0,
  credits_spend_usd_cents      BIGINT UNSIGNED NOT NULL DEFAULT 0,
  gross_spend_usd_cents        BIGINT UNSIGNED NOT NULL DEFAULT 0,
  refund_usd_cents             BIGINT UNSIGNED NOT NULL DEFAULT 0,
  net_spend_usd_cents          BIGINT NOT NULL DEFAULT 0,
  payment_count                INT UNSIGNED NOT NULL DEFAULT 0,
  credits_granted              BIGINT UNSIGNED NOT NULL DEFAULT 0,
  created_at                   DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP,
  updated_at                   DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP ON UPDATE CURRENT_TIMESTAMP,
  PRIMARY KEY (user_token, payments_namespace, spend_date)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;

-- Sums and scores, calculated from user_spend_events.
CREATE TABLE user_spend_summaries (
  id                                    BIGINT UNSIGNED NOT NULL AUTO_INCREMENT,
  payments_namespace                    VARCHAR(64) NOT NULL,  -- PaymentsNamespace
  user_token                            VARCHAR(32) NOT NULL,
  lifetime_gross_spend_usd_cents        BIGINT UNSIGNED NOT NULL DEFAULT 0,
  lifetime_subscription_spend_usd_cents BIGINT UNSIGNED NOT NULL DEFAULT 0,
  lifetime_credits_spend_usd_cents      BIGINT UNSIGNED NOT NULL DEFAULT 0,
  lifetime_refund_usd_cents             BIGINT UNSIGNED NOT NULL DEFAULT 0,
  lifetime_net_spend_usd_cents          BIGINT UNSIGNED NOT NULL DEFAULT 0,
  lifetime_payment_count                INT UNSIGNED NOT NULL DEFAULT 0,
  lifetime_refund_count                 INT UNSIGNED NOT NULL DEFAULT 0,
  first_payment_at                      DATETIME NULL,
  first_spend_usd_cents                 BIGINT UNSIGNED NOT NULL DEFAULT 0,
  last_payment_at                       DATETIME NULL,
  last_spend_usd_cents                  BIGINT UNSIGNED NOT NULL DEFAULT 0,
  days_since_first_payment              INT UNSIGNED NULL,
  days_since_last_payment               INT UNSIGNED NULL,
  net_spend_7d_usd_cents                BIGINT NOT NULL DEFAULT 0,
  net_spend_prev_7d_usd_cents           BIGINT NOT NULL DEFAULT 0,
  net_spend_14d_usd_cents               BIGINT NOT NULL DEFAULT 0,
  net_spend_prev_14d_usd_cents          BIGINT NOT NULL DEFAULT 0,
  net_spend_30d_usd_cents               BIGINT NOT NULL DEFAULT 0,
  net_spend_prev_30d_usd_cents          BIGINT NOT NULL DEFAULT 0,
  net_spend_60d_usd_cents               BIGINT NOT NULL DEFAULT 0,
  net_spend_90d_usd_cents               BIGINT NOT NULL DEFAULT 0,
  net_spend_this_year_usd_cents         BIGINT NOT NULL DEFAULT 0,
  avg_weekly_net_spend_4w_usd_cents     BIGINT NOT NULL DEFAULT 0,
  avg_weekly_net_spend_12w_usd_cents    BIGINT NOT NULL DEFAULT 0,
  active_weeks_in_last_4                TINYINT UNSIGNED NOT NULL DEFAULT 0,
  active_weeks_in_last_8                TINYINT UNSIGNED NOT NULL DEFAULT 0,
  active_weeks_in_last_12               TINYINT UNSIGNED NOT NULL DEFAULT 0,
  active_weeks_in_last_24               TINYINT UNSIGNED NOT NULL DEFAULT 0,
  active_weeks_in_last_52               TINYINT UNSIGNED NOT NULL DEFAULT 0,
  consecutive_active_weeks              INT UNSIGNED NOT NULL DEFAULT 0,
  consecutive_inactive_weeks            INT UNSIGNED NOT NULL DEFAULT 0,
  weeks_since_last_spend                INT UNSIGNED NULL,
  is_active_subscriber                  TINYINT(1) NOT NULL DEFAULT 0,
  maybe_subscription_interval           VARCHAR(64) NULL,  -- "day", "week", "month", "year"
  maybe_reengagement_score              INT UNSIGNED NULL,  -- 0 to 1000
  created_at                            DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP,
  updated_at                            DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP ON UPDATE CURRENT_TIMESTAMP,
  PRIMARY KEY (id),
  UNIQUE KEY payments_namespace_user_token (payments_namespace, user_token),
  KEY payments_namespace_maybe_reengagement_score (payments_namespace, maybe_reengagement_score)
) ENGINE = InnoDB DEFAULT CHARSET = utf8mb4 COLLATE = utf8mb4_bin;
