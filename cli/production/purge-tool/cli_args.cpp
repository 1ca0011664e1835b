/*
 * Turns the command line into Args, and builds the list of actions in the help from the variants
 * of the enum.
 */
#include "cli/production/purge-tool/cli_args.h"

#include "lib/command_line/command_line.h"
#include "lib/text/text.h"

static std::string help_for_actions() {
  // The action's value is the index, so these texts must stay in the order of the enumerators,
  // with one for each.
  constexpr auto helps = words("Delete all anonymous user images", "Delete files for a particular user",
                               "Migrate old media file enum values");
  std::string text = "Actions:";
  // The longest name has 32 characters, so a width of 34 leaves two spaces.
  for (auto action : all_variants<Action>()) text += fmt::format("\n  {:34}{}", action, helps[size_t(action)]);
  return text;
}

Args parse_cli_args(int argc, char** argv) {
  Args args;
  CLI::App app("", "purge-tool");
  add_word_option(app, "--action", args.action, "the primary action to take")->type_name("action")->required();
  auto take_username = [&](const std::string& name) { args.username = trim(name); };
  app.add_option_function<std::string>("--username", take_username, "optional username")->type_name("username");
  app.footer(help_for_actions());
  parse_or_exit(app, argc, argv);
  return args;
}
