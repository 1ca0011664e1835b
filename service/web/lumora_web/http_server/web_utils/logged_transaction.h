#pragma once
#include "lib/log/log.h"
#include "lib/mysql/mysql.h"

// The log lines for failures to begin or commit a transaction.
struct TransactionFailures {
  LogLevel level = LogLevel::Warn;
  std::string_view begin = "Failed to begin transaction", commit = "Failed to commit transaction";
};
inline constexpr TransactionFailures transaction_errors{LogLevel::Error, "Error starting MySQL transaction",
                                                        "Error committing transaction"};

// Like Pool::transaction(), but logs if the transaction can't begin or commit. The body logs its own failures.
template <class Body>
auto logged_transaction(const mysql::Pool& mysql, const Body& body, TransactionFailures failures = transaction_errors,
                        const char* file = __builtin_FILE()) {
  std::optional<std::string_view> step = failures.begin;
  auto result = mysql.transaction([&](mysql::Transaction& transaction) {
    auto done = body(transaction);
    step = done ? std::optional(failures.commit) : std::nullopt;
    return done;
  });
  if (!result && step) {
    auto error = result.error().debug();
    logging::write_formatted(failures.level, file, "{}: {}", fmt::make_format_args(*step, error));
  }
  return result;
}
