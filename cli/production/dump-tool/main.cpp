// A placeholder for a tool that does nothing yet.
#include "lib/easyenv/init.h"
#include "lib/log/log.h"

int main() {
  init_all_with_default_logging();
  log_info("TODO...");
}
