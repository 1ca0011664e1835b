#pragma once
#include "cli/production/model-cache-pruner/cli_args.h"

// One pass over the tree. What can't be read or removed doesn't end it.
void prune(const CliArgs& args);
