/*
 * Checks the typed getters against real environment variables. Most tests set one shared variable
 * through set() and read it back, so they can't run in parallel within a process. The tables put
 * strict and lenient getters side by side, since they differ in whether a bad value is an error or
 * gives the default.
 */
#include "lib/easyenv/env.h"

#include <gtest/gtest.h>

#include "lib/easyenv/repository_root.h"
#include "tests/testing/support.h"

using namespace std::chrono_literals;

static constexpr auto name = "EASYENV_TEST";

// Sets or unsets the variable until the next call.
static void set(std::optional<std::string_view> value) {
  // Static, so that the setting outlives this function. emplace() destroys the previous
  // SetEnvironment before it creates the next one, so two never overlap.
  static std::optional<SetEnvironment> variable;
  variable.emplace(name, std::optional<std::string>(value));
}

template <class T>
static std::optional<T> read_number(std::optional<std::string_view> text) {
  set(text);
  // The default is 7, so a 7 in the table below means that the variable counted as unset.
  auto number = get_env_num<T>(name, 7);
  if (!number) {
    // Rejected values must fail as a ParseError, not for another reason.
    EXPECT_EQ(number.error().display(), "\"EnvError::ParseError\"");
    return std::nullopt;
  }
  return *number;
}

TEST(EasyEnv, NumbersAreReadInFullOrRejected) {
  struct Case {
    std::optional<std::string_view> text;
    std::optional<uint8_t> small;
    std::optional<uint64_t> large;
    std::optional<int64_t> with_sign;
  };
  constexpr auto rejected = std::nullopt;
  // Covers signs, blanks, fractions and the limits of each type. "256" is one too many for uint8_t
  // but fits the others, and 18446744073709551615 is the largest uint64_t, so the next number fits
  // none.
  for (auto& [text, small, large, with_sign] : std::vector<Case>{
           {std::nullopt, 7, 7, 7},
           {"42", 42, 42, 42},
           {"+42", 42, 42, 42},
           {"-7", rejected, rejected, -7},
           {"-0", rejected, rejected, 0},
           {"", rejected, rejected, rejected},
           {"+", rejected, rejected, rejected},
           {"+-7", rejected, rejected, rejected},
           {" 7", rejected, rejected, rejected},
           {"4.2", rejected, rejected, rejected},
           {"256", rejected, 256, 256},
           {"18446744073709551615", rejected, 18446744073709551615u, rejected},
           {"18446744073709551616", rejected, rejected, rejected},
           {"-9223372036854775808", rejected, rejected, std::numeric_limits<int64_t>::min()},
           {"\xff", 7, 7, 7},  // not UTF-8: as if unset
       }) {
    // Names the row in failure messages, which would otherwise show only the numbers.
    SCOPED_TRACE(text.value_or("(unset)"));
    EXPECT_EQ(read_number<uint8_t>(text), small);
    EXPECT_EQ(read_number<uint64_t>(text), large);
    EXPECT_EQ(read_number<int64_t>(text), with_sign);
  }
}

TEST(EasyEnv, BooleansAreReadStrictlyOrWithADefault) {
  struct Case {
    std::string_view text;
    std::optional<bool> strict;
    bool or_default_true;
  };
  // The lenient default is true, so only the rows that expect false prove that a value was read.
  // "FALSE" is read leniently but rejected strictly, and "False" falls back to true.
  for (auto& [text, strict, or_default_true] : std::vector<Case>{{"true", true, true},
                                                                 {"false", false, false},
                                                                 {"TRUE", std::nullopt, true},
                                                                 {"FALSE", std::nullopt, false},
                                                                 {"False", std::nullopt, true},
                                                                 {"0", std::nullopt, true}}) {
    SCOPED_TRACE(text);
    set(text);
    auto number = get_env_num<bool>(name, true);
    EXPECT_EQ(number ? std::optional(*number) : std::nullopt, strict);
    EXPECT_EQ(get_env_bool_or_default(name, true), or_default_true);
  }
}

TEST(EasyEnv, StringsStayUnchangedAndAMissingOneIsNamed) {
  set(" x ");
  // The name EASYENV_TEST has none of the endings that cause trimming, so the blanks stay.
  EXPECT_EQ(get_env_string_required(name), " x ");
  set("");
  // An empty value is set, so it must win over nullopt and over the default.
  EXPECT_EQ(get_env_string_optional(name), "");
  EXPECT_EQ(get_env_string_or_default(name, "default"), "");
  set(std::nullopt);
  EXPECT_EQ(get_env_string_optional(name), std::nullopt);
  EXPECT_EQ(get_env_string_or_default(name, "default"), "default");
  auto missing = get_env_string_required(name);
  ASSERT_FALSE(missing);
  EXPECT_TRUE(missing.error().display().starts_with(
      "\nEnvError::RequiredNotPresent: the following environment variable was not present:\n\n"));
  EXPECT_TRUE(missing.error().display().contains("---> \"EASYENV_TEST\"\n"));
}

TEST(EasyEnv, BlanksAroundAddressesKeysAndNamesOfBucketsAreIgnored) {
  auto value_of = [](const char* setting, const char* text) {
    // Must live until the value has been read, so both happen in this function.
    SetEnvironment variable(setting, text);
    return get_env_string_required(setting).value();
  };
  for (auto setting : {"FAL_WEBHOOK_URL", "VEZERO_CUSTOM_CDN_HOST", "HTTP_BIND_ADDRESS", "SMTP_RELAY", "GROK_API_KEY",
                       "ACCESS_KEY", "INTERNAL_API_KEYS", "PRIVATE_BUCKET_NAME", "REDIS_FOR_JOB_PROGRESS"}) {
    // Only the outer blanks go; the one between a and b stays.
    EXPECT_EQ(value_of(setting, "\t a b \r"), "a b") << setting;
    // A value of blanks only becomes empty, not unset, so the required getter still succeeds.
    EXPECT_EQ(value_of(setting, " "), "") << setting;
  }
  // Secrets and free text may start or end with blanks on purpose. SORT_KEY_SECRET contains
  // "_KEY", but not at its end.
  for (auto setting : {"COOKIE_SIGNING_SECRET", "SORT_KEY_SECRET", "SMTP_PASSWORD", "SEEDANCE2PRO_COOKIES",
                       "MURMELA_EMAIL_SENDER", "FF_STATUS_ALERT_CUSTOM_MESSAGE"})
    EXPECT_EQ(value_of(setting, "\t a b \r"), "\t a b \r") << setting;
}

TEST(EasyEnv, SecondsFallBackToTheirDefaultAndMillisecondsDoNot) {
  set("90");
  EXPECT_EQ(get_env_duration_seconds_or_default(name, 5s), 90s);
  // The same text "90" is taken as milliseconds here and as seconds above.
  EXPECT_EQ(get_env_millis(name, 5), 90ms);
  // A fraction, a negative number, an empty text and a number too large for uint64_t.
  for (auto text : {"1.5", "-1", "", "99999999999999999999"}) {
    set(text);
    EXPECT_EQ(get_env_duration_seconds_or_default(name, 5s), 5s) << text;
    EXPECT_FALSE(get_env_millis(name, 5)) << text;
  }
}

TEST(EasyEnv, PathsMayContainTheRootOfTheCheckout) {
  set("%lumora_root%/docs");
  // Needs a working directory inside a checkout; elsewhere value() throws and the test fails.
  EXPECT_EQ(get_env_pathbuf_optional(name), find_repository_root().value() / "docs");
  EXPECT_TRUE(std::filesystem::exists(*get_env_pathbuf_optional(name)));
  set("/tmp/pause");
  EXPECT_EQ(get_env_pathbuf_optional(name), "/tmp/pause");
}
