#pragma once
#include "lib/decoders/decoders.h"

namespace decoders {

using MayGoOn = std::function<bool(const process::Usage&)>;
// Calls `attempt` while holding a permit, possibly several times. Like process::run(), `attempt` must call `may_go_on`
// regularly and end early if that returns false. Fails if the client disconnects in the meantime.
Result<void> run_within_bounds(Kind kind, const Bounds& bounds,
                               const std::function<void(const MayGoOn& may_go_on)>& attempt,
                               const process::Usage& expected = {});

}  // namespace decoders
