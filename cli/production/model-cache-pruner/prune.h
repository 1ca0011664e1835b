#pragma once
#include "cli/production/model-cache-pruner/cli_args.h"

// Makes one pass over the folder. Skips files and folders that can't be read or removed.
void prune(const CliArgs& args);
