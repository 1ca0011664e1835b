/*
 * Parses the pruner's command line into CliArgs. Only the directory is required, and an option
 * that is absent leaves the default from the struct in place.
 */
#include "cli/production/model-cache-pruner/cli_args.h"

#include "lib/command_line/command_line.h"

CliArgs parse_cli_args(int argc, char** argv) {
  CliArgs args;
  CLI::App app("", "model-cache-pruner");
  app.set_version_flag("-V,--version", "model-cache-pruner 0.0.1");
  app.add_option("-d,--directory", args.directory)->type_name("DIRECTORY")->required();
  add_number_option(app, "-k,--keep", args.keep, "")->type_name("KEEP")->default_str(std::to_string(args.keep));
  app.add_flag("-c,--confirm", args.confirm);
  parse_or_exit(app, argc, argv);
  return args;
}
