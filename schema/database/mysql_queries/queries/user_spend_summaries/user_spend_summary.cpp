/*
 * Reads and writes one row of user_spend_summaries with SQL that is built from the reflected
 * fields of UserSpendSummaryRecord, so a new field changes both statements. Both pass the field
 * names through column_of, because the record and the table name some columns differently.
 */
#include "schema/database/mysql_queries/queries/user_spend_summaries/user_spend_summaries.h"

namespace mysql_queries {

// The fields of the record are the only list of the table's columns.
static std::span<const reflect::Field> fields() { return reflect::type_of<UserSpendSummaryRecord>().fields; }

// Most columns that may be NULL have names without "maybe_", unlike their fields.
static std::string_view column_of(const reflect::Field& field) {
  // For example, maybe_days_since_last_payment becomes days_since_last_payment, while the two
  // names listed here keep their prefix in the table.
  constexpr std::string_view maybe = "maybe_";
  bool says_so = field.name == "maybe_subscription_interval" || field.name == "maybe_reengagement_score";
  return field.name.starts_with(maybe) && !says_so ? field.name.substr(maybe.size()) : field.name;
}

static void add_to(std::string& list, std::string_view entry) { (list += list.empty() ? "" : ", ") += entry; }

Result<std::optional<UserSpendSummaryRecord>, DatabaseError> get_user_spend_summary(
    Transactor db, PaymentsNamespace payments_namespace, const UserToken& user) {
  std::string columns;
  // The alias gives the column its field's name back, so that the result matches the record.
  for (const auto& field : fields()) add_to(columns, fmt::format("{} AS {}", column_of(field), field.name));
  return db.fetch_optional<UserSpendSummaryRecord>(
      fmt::format("SELECT {} FROM user_spend_summaries WHERE payments_namespace = ? AND user_token = ?", columns),
      payments_namespace, user);
}

Result<void, DatabaseError> upsert_user_spend_summary(Transactor db, const UserSpendSummaryRecord& summary) {
  std::string inserts, updates;
  mysql::Parameters values;
  for (const auto& field : fields()) {
    if (field.name == "created_at" || field.name == "updated_at") continue;
    add_to(inserts, fmt::format("{} = ?", column_of(field)));
    // VALUES() reuses the value from the insert, so each field is bound only once.
    add_to(updates, fmt::format("{0} = VALUES({0})", column_of(field)));
    // Finds the field inside the record by its offset. The values must be in the same order as the
    // placeholders in inserts.
    values.push_back(mysql::Parameter::of(field.type(), reinterpret_cast<const char*>(&summary) + field.offset));
  }
  TRY(db.execute(fmt::format("INSERT INTO user_spend_summaries SET {} ON DUPLICATE KEY UPDATE {}", inserts, updates),
                 std::move(values)));
  return {};
}

}  // namespace mysql_queries
