/*
 * Makes up usernames and mail addresses from random draws. A username joins an adjective and a
 * noun in one of five styles and ends in a number, while an address only varies in its number.
 * Nothing here checks whether a result is already in use; repetition is merely unlikely.
 */
#include "lib/random/usernames.h"

#include "lib/random/random.h"

// Words in both lists need at least five letters, all lower-case ASCII. The shortest username then
// has 5 + 5 + 7 = 17 characters, and a shorter word could bring it down to sixteen.
static constexpr std::string_view adjectives[] = {
    "amber",   "autumn",   "breezy",    "bright",    "bronze",  "bubbly",  "candid",  "cheery",   "chilly", "classy",
    "clever",  "cosmic",   "crafty",    "crimson",   "curious", "dapper",  "daring",  "dazzling", "dreamy", "eager",
    "earnest", "fearless", "festive",   "fluffy",    "frosty",  "gentle",  "gifted",  "glossy",   "golden", "graceful",
    "happy",   "hidden",   "humble",    "jolly",     "joyful",  "kindly",  "lively",  "lucky",    "lunar",  "mellow",
    "merry",   "mighty",   "mystic",    "nimble",    "noble",   "patient", "placid",  "playful",  "polite", "purple",
    "quick",   "quiet",    "radiant",   "rapid",     "rustic",  "scarlet", "serene",  "silent",   "silver", "sleepy",
    "smiling", "snowy",    "solar",     "sparkly",   "speedy",  "steady",  "stellar", "sunny",    "swift",  "tranquil",
    "velvet",  "vivid",    "wandering", "whimsical", "witty",   "zesty",
};
static constexpr std::string_view nouns[] = {
    "acorn",    "albatross", "alpaca",    "antelope", "badger",   "beacon",   "beaver",   "bison",   "blossom",
    "bobcat",   "breeze",    "canyon",    "caribou",  "cheetah",  "chipmunk", "comet",    "condor",  "cricket",
    "crystal",  "dolphin",   "dragonfly", "falcon",   "ferret",   "firefly",  "flamingo", "galaxy",  "gazelle",
    "giraffe",  "glacier",   "hamster",   "harbor",   "hedgehog", "heron",    "horizon",  "iguana",  "jaguar",
    "kestrel",  "koala",     "lantern",   "lemur",    "leopard",  "lobster",  "magpie",   "mammoth", "maple",
    "marmot",   "meadow",    "meteor",    "mongoose", "nebula",   "ocelot",   "octopus",  "orchard", "orchid",
    "osprey",   "otter",     "panda",     "panther",  "parrot",   "pelican",  "penguin",  "pepper",  "phoenix",
    "planet",   "puffin",    "quokka",    "rabbit",   "raccoon",  "raven",    "river",    "rocket",  "salmon",
    "seahorse", "sparrow",   "squirrel",  "starfish", "summit",   "tiger",    "toucan",   "turtle",  "walrus",
    "willow",   "wombat",
};

static std::string pick(std::span<const std::string_view> words, bool capitalised) {
  std::string word(words[random_below(words.size())]);
  // Subtracts 32, which turns 'a' (97) into 'A' (65). This is only right for a lower-case ASCII
  // letter.
  if (capitalised) word[0] -= 'a' - 'A';
  return word;
}

// Two words of at least five letters and seven digits are longer than the sixteen characters that users may choose. So
// no user can have taken such a name already.
std::string generate_random_username() {
  struct Style {
    bool first_capital, second_capital;
    std::string_view between;
  };
  // In order, these give SunnyOtter, sunnyOtter, sunny_otter, Sunny_Otter and sunnyotter, each
  // equally likely.
  static constexpr Style styles[] = {
      {true, true, ""}, {false, true, ""}, {false, false, "_"}, {true, true, "_"}, {false, false, ""}};
  const Style& style = styles[random_below(std::size(styles))];
  // The sum lies between 1,000,000 and 9,999,999, so it has seven digits without any padding.
  return fmt::format("{}{}{}{}", pick(adjectives, style.first_capital), style.between,
                     pick(nouns, style.second_capital), 1'000'000 + random_below(9'000'000));
}

// A domain that never exists, so that mail to such an address reaches no one.
static constexpr std::string_view placeholder_mail_domain = "accounts.invalid";

std::string generate_random_synthetic_email() {
  // The number ranges from 0 to 4,294,967,294 and isn't padded, so the length of the address
  // varies.
  return fmt::format("synthetic.email.{}@{}", random_below(4'294'967'295), placeholder_mail_domain);
}
