#pragma once
#include "lib/decoders/decoders.h"

namespace decoders {

// `attempt` asks `may_go_on` now and then, as process::run does, and ends early at a "no". Then it may be called again.
// Fails when the client leaves meanwhile.
using MayGoOn = std::function<bool(const process::Usage&)>;
Result<void> run_within_bounds(Kind kind, const Bounds& bounds,
                               const std::function<void(const MayGoOn& may_go_on)>& attempt,
                               const process::Usage& expected = {});

}  // namespace decoders
