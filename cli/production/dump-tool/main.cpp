// Keeps the name of a tool that has nothing to do yet.
#include "lib/easyenv/init.h"
#include "lib/log/log.h"

int main() {
  init_all_with_default_logging();
  log_info("TODO...");
}
