#pragma once
// The arguments of an e-mail job besides the e-mail's category, stored as JSON in the job's row.
#include "lib/reflect/type.h"

namespace mysql_queries {

struct EmailJobPasswordResetArgs {
  reflect::OmitEmpty<std::string> reset_key;  // for the mail's link
  static constexpr reflect::Spelling spellings[] = {{"reset_key", "k"}};
};

using EmailJobWelcomeArgs = std::monostate;

struct PolymorphicMailDispatchJobArgs : std::variant<EmailJobWelcomeArgs, EmailJobPasswordResetArgs> {
  using variant::variant;
  static constexpr auto tags = words("W", "Pr");
};

struct MailDispatchJobArgs {
  reflect::OmitEmpty<PolymorphicMailDispatchJobArgs> args;
  static constexpr reflect::Spelling spellings[] = {{"args", "a"}};
};

}  // namespace mysql_queries
