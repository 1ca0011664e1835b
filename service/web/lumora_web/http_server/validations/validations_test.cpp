/*
 * Runs the validators on tables of inputs and compares the exact messages, so the order of the
 * checks inside a validator matters too. Most limits are tried on both sides, with the longest
 * accepted text next to one that is a byte longer. Nothing here needs a server or a database.
 */
#include <gtest/gtest.h>

#include "service/web/lumora_web/http_server/validations/accounts.h"
#include "service/web/lumora_web/http_server/validations/texts.h"

// Success becomes an empty text, so one table can hold accepted and rejected inputs.
static std::string message_of(const Result<void, InvalidInput>& result) { return result ? "" : result.error().message; }

TEST(Validations, Usernames) {
  // The limits lie between 2 and 3 and between 16 and 17 characters. The name with a line break
  // would pass if the pattern were merely searched for or its end matched before the break.
  const std::pair<std::string, std::string> cases[] = {
      {"ab", "username is too short"},
      {"abc", ""},
      {std::string(16, 'a'), ""},
      {std::string(17, 'a'), "username is too long"},
      {"a b", "invalid username characters"},
      {"abc\n", "invalid username characters"},
      {"M_ary", "Username can't start with 'm_'."},
      {"USER_1", "Username can't start with 'user_'."},
      {"mx_ary", ""},
  };
  for (const auto& [username, message] : cases) EXPECT_EQ(message_of(validate_username(username)), message) << username;
}

TEST(Validations, ReservedUsernames) {
  // "veo3", "min-nan", "Z" and "yoursite" contain none of the forbidden substrings, so they depend
  // on the list of whole names. "Z" also shows that case is ignored there.
  for (auto name : {"Admin", "xx_a-d_min_xx", "the-Moderator", "zentile_fan", "veo3", "min-nan", "Z", "yoursite"})
    EXPECT_TRUE(is_reserved_username(name)) << name;
  // "veo33" and "minnan" are close to listed names but not equal to them. The text with "#" and
  // the empty name guard against taking comments or blank lines of a list for names.
  for (auto name : {"adm1n", "veo33", "minnan", "# generative models", "", "ana"})
    EXPECT_FALSE(is_reserved_username(name)) << name;
}

TEST(Validations, Passwords) {
  EXPECT_EQ(message_of(validate_passwords("123456", "123456")), "");
  EXPECT_EQ(message_of(validate_passwords("12345", "12345")), "password is too short");
  // The blank at the end counts, as passwords are compared without trimming.
  EXPECT_EQ(message_of(validate_passwords("123456", "123456 ")), "passwords do not match");
}

TEST(Validations, ProfileFieldsAndTitles) {
  struct Case {
    // A plain function pointer, so the table takes only validators with the text as their single
    // parameter. validate_length() doesn't fit.
    Result<void, InvalidInput> (*validate)(std::string_view);
    // The text is owned, because many rows build it from a temporary string that a view would
    // outlive.
    std::string text, message;
  };
  // Two of these are two characters but six bytes, which shows that a cashapp name may contain
  // more than ASCII.
  const std::string euro = "€";  // three bytes
  // The cashapp rows show that the sign is free: "$" with 20 letters is accepted although it has
  // 21 bytes, while 21 letters without it are too long. The discord rows show that a number after
  // "#" needs four digits.
  const Case cases[] = {
      {validate_profile_website_url, "ab", "website url is too short"},
      {validate_profile_website_url, "a.b", ""},
      {validate_profile_website_url, std::string(201, 'a'), "website url is too long"},
      {validate_profile_website_url, "a.b\n", "website url invalid"},
      {validate_profile_website_url, " Java\tScript:alert(1)", "website url invalid"},
      {validate_profile_website_url, "data:text/html,x", "website url invalid"},
      {validate_profile_website_url, "database.example", ""},
      {validate_profile_github_username, "", "github username is too short"},
      {validate_profile_github_username, std::string(39, '-'), ""},
      {validate_profile_github_username, std::string(40, 'a'), "github username is too long"},
      {validate_profile_github_username, "a_b", "github username invalid"},
      {validate_profile_twitch_username, "abc", "twitch username is too short"},
      {validate_profile_twitch_username, std::string(26, 'a'), "twitch username is too long"},
      {validate_profile_cashapp_username, "$", "cashapp username is too short"},
      {validate_profile_cashapp_username, "$" + std::string(20, 'a'), ""},
      {validate_profile_cashapp_username, "$" + std::string(21, 'a'), "cashapp username is too long"},
      {validate_profile_cashapp_username, std::string(21, 'a'), "cashapp username is too long"},
      {validate_profile_cashapp_username, euro + euro, ""},
      {validate_profile_discord_username, "a", "discord username is too short"},
      {validate_profile_discord_username, "@ana b#1234", ""},
      {validate_profile_discord_username, "ana#123", "discord username invalid"},
      {validate_profile_twitter_username, "@abc", "twitter username is too short"},
      {validate_profile_twitter_username, "@abcd", ""},
      {validate_profile_twitter_username, "@" + std::string(15, 'a'), ""},
      {validate_profile_twitter_username, std::string(16, 'a'), "twitter username is too long"},
      {validate_model_title, "ab", "title is too short"},
      {validate_model_title, std::string(200, 'a'), ""},
      {validate_model_title, std::string(201, 'a'), "title is too long"},
  };
  // Each row calls its own validator, and the text is printed on failure to identify the row.
  for (const auto& [validate, text, message] : cases) EXPECT_EQ(message_of(validate(text)), message) << text;
}

TEST(Validations, IdempotencyTokens) {
  // One text of 36 characters with hyphens and one of 32 without.
  for (auto good : {"6f1d1c1e-3f0e-4a57-9d0b-0c2b8c5f1a2b", "abcdefghijklmnopqrstuvwxyzABCD12"})
    EXPECT_TRUE(validate_idempotency_token_format(good)) << good;
  // In order: nothing, 33 characters, 32 with a hyphen, a good token followed by a line break, and
  // 36 with underscores for hyphens.
  for (auto bad : {"", "abcdefghijklmnopqrstuvwxyzABCD123", "abcdefghijklmnopqrstuvwxyzABC-12",
                   "6f1d1c1e-3f0e-4a57-9d0b-0c2b8c5f1a2b\n", "6f1d1c1e_3f0e_4a57_9d0b_0c2b8c5f1a2b"})
    EXPECT_FALSE(validate_idempotency_token_format(bad)) << bad;
}
