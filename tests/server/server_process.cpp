#include "tests/server/server_process.h"

ServerProcess::ServerProcess(const Settings& settings)
    : RunningProgram("lumora_web", settings), address_(listening_address()) {}
