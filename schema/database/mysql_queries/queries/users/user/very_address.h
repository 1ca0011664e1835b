#pragma once
#include <string_view>

namespace mysql_queries {

// Whether an account has this very address, given in lower case. The column's collation also takes an address with an
// invisible character or with full-width letters for the same, though somebody else may own that.
constexpr std::string_view has_very_address = "LOWER(email_address) COLLATE utf8mb4_bin = ?";

}  // namespace mysql_queries
