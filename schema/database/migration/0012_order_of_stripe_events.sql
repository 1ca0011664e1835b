-- Stripe delivers events late and in any order, so each row records the newest event that it reflects. A row from
-- before this column accepts any event.
ALTER TABLE user_subscriptions
  ADD COLUMN maybe_stripe_event_created_at DATETIME NULL  -- Stripe's time of the newest event that the row follows
  AFTER maybe_canceled_at;
