#include <gmock/gmock.h>

#include "lib/random/random.h"
#include "service/web/lumora_web/testing/partner_site.h"
#include "tests/testing/support.h"

namespace {

using testing::HasSubstr, testing::Not;

class CharactersTest : public testing::Test {
 protected:
  CharactersTest() { server.state->media_host = {"https://cdn", false}; }

  void insert_character(std::string_view token, Columns columns = {}) {
    server.db.insert("characters", with_defaults(std::move(columns), {{"token", token},
                                                                      {"character_type", "vezero_seedance"},
                                                                      {"is_active", true},
                                                                      {"character_name", "Mia"},
                                                                      {"maybe_creator_user_token", ann}}));
  }
  std::string ask(std::string method, std::string path, const std::optional<UserToken>& caller, std::string body = {}) {
    auto response = server.ask(std::move(method), "/v1/" + path, caller ? server.signed_in(*caller) : http::Headers(),
                               std::move(body));
    return response.status == 200 ? response.body : fmt::format("{}", response.status);
  }
  std::string row(std::string_view token) {
    return must(Transactor(server.db).fetch_one<std::string>(R"(
        SELECT CONCAT_WS('|', IFNULL(character_name, 'NULL'), IFNULL(vezero_character_name, 'NULL'),
          IFNULL(maybe_description, 'NULL'))
        FROM characters WHERE token = ?)",
                                                             token));
  }

  TestServer server;
  const UserToken ann = make_user(server.db), ben = make_user(server.db);
  const UserToken moderator = make_user(server.db, {.role = "admin"});
};

struct PendingCharacter {
  std::string token, job_token;
};

const std::string success = R"({"success":true})";

TEST_F(CharactersTest, AreShownWithTheirImages) {
  make_media_file(server.db,
                  {{"public_bucket_directory_hash", "ab"},
                   {"maybe_public_bucket_extension", ".png"},
                   {"user_deleted_at", "2024-01-01"}},
                  MediaFileToken("m_avatar"));
  make_media_file(server.db, {{"public_bucket_directory_hash", "cd"}}, MediaFileToken("m_full"));
  insert_character("character_1", {{"maybe_description", "tall"},
                                   {"maybe_avatar_media_token", "m_avatar"},
                                   {"maybe_full_image_media_token", "m_full"}});
  insert_character("character_2", {{"is_active", false}, {"character_name", std::nullopt}});
  insert_character("character_3", {{"deleted_at", "2024-01-01"}});
  insert_character("character_4", {{"maybe_creator_user_token", ben}});

  EXPECT_THAT(ask("GET", "character/character_1", std::nullopt), HasSubstr(one_line(R"(
      {"success":true,"character":{"token":"character_1","models":["seedance_2p0"],"name":"Mia",
      "maybe_description":"tall","maybe_avatar":null,"maybe_full_image":{"cdn_url":"https://cdn/media/c/cd/)")));
  EXPECT_EQ(ask("GET", "character/character_2", std::nullopt), one_line(R"(
      {"success":true,"character":{"token":"character_2","models":["seedance_2p0"],"name":"",
      "maybe_description":null,"maybe_avatar":null,"maybe_full_image":null}})"));
  EXPECT_EQ(ask("GET", "character/character_3", std::nullopt), "404");

  must(Transactor(server.db).execute("UPDATE media_files SET creator_set_visibility = 'private'"));
  for (const auto& [viewer, sees_private] :
       {std::pair(std::optional<UserToken>(), false), {ben, false}, {ann, true}, {moderator, true}})
    EXPECT_EQ(ask("GET", "character/character_1", viewer).contains(R"("maybe_full_image":{"cdn_url")"), sees_private);

  auto listed = ask("GET", "characters/session", ann);
  EXPECT_THAT(listed, HasSubstr(R"({"success":true,"characters":[{"token":"character_1")"));
  EXPECT_THAT(listed, HasSubstr(R"("maybe_avatar":null,"maybe_full_image":{"cdn_url")"));
  EXPECT_THAT(listed, HasSubstr(R"(}],"next_cursor":null})"));
  EXPECT_THAT(listed, Not(HasSubstr(R"("token":"character_2")")));
  EXPECT_EQ(ask("GET", "characters/session", std::nullopt), "401");
}

TEST_F(CharactersTest, AreListedFiftyAtATime) {
  for (int i = 1; i <= 51; ++i) insert_character(fmt::format("character_{}", i));
  auto second = must(Transactor(server.db).fetch_one<std::string>(
      "SELECT CAST(id AS CHAR) FROM characters WHERE token = 'character_2'"));
  auto page = ask("GET", "characters/session", ann);
  EXPECT_THAT(page, HasSubstr(R"("next_cursor":)" + second));
  EXPECT_THAT(page, Not(HasSubstr(R"("character_1")")));
  page = ask("GET", "characters/session?cursor=" + second, ann);
  EXPECT_THAT(page, HasSubstr(R"("characters":[{"token":"character_1")"));
  EXPECT_THAT(page, HasSubstr(R"("next_cursor":null)"));
  EXPECT_THAT(ask("GET", "characters/session?cursor=18446744073709551615", ann),
              HasSubstr(R"("next_cursor":)" + second));
}

TEST_F(CharactersTest, AreDeletedByTheirCreatorOrAModerator) {
  insert_character("character_1");
  insert_character("character_2", {{"maybe_creator_user_token", std::nullopt}});
  const std::tuple<std::string, std::optional<UserToken>, std::string> cases[] = {
      {"character_1", std::nullopt, "401"}, {"character_1", ben, "401"},         {"character_1", ann, success},
      {"character_1", ben, success},  // deleted already
      {"character_2", ann, "401"},          {"character_2", moderator, success}, {"character_3", ann, "404"},
  };
  for (const auto& [token, caller, answer] : cases) {
    EXPECT_EQ(ask("DELETE", "character/" + token, caller), answer);
    EXPECT_EQ(ask("GET", "character/" + token, caller).contains(token), answer == "401");
  }
  EXPECT_EQ(ask("GET", "character/character_1", ann), "404");
}

TEST_F(CharactersTest, EditsChangeOnlyTheFieldsInTheRequest) {
  PartnerSite site(server);
  site.answer("POST", "/api/trpc/character.updateCharacter", PartnerSite::batch(R"({"success":true})"));
  site.answer("POST", "/api/trpc/character.updateCharacter", {.status = 401});
  const Columns made_by_partner{{"vezero_character_id", "7"}, {"vezero_character_name", "mia_7"}};
  const Columns without_partner, nameless{{"character_name", std::nullopt}};
  const std::string long_name(100, 'x');
  std::string umlauts;
  for (int i = 0; i < 500; ++i) umlauts += "ä";
  struct Case {
    Columns columns;
    std::string fields, outcome;  // the row: name, the partner's name, description
  };
  const Case cases[] = {
      {without_partner, "", "Mia|NULL|old"},
      {without_partner, R"(,"updated_name":"  ")", "Mia|NULL|old"},
      {without_partner, R"(,"updated_name":" Eva ")", "Eva|Eva|old"},
      {without_partner, R"(,"updated_name":")" + std::string(49, 'x') + R"(äy")",
       fmt::format("{0}|{0}|old", std::string(49, 'x'))},
      {{{"character_name", long_name + " "}},
       fmt::format(R"(,"updated_name":"{} ","updated_description":"new")", long_name),
       fmt::format("{0}|{0}|new", long_name)},
      {without_partner, R"(,"updated_description":"  ")", "Mia|Mia|NULL"},
      {nameless, R"(,"updated_description":" new ")", "||new"},
      {made_by_partner, R"(,"updated_name":"Eva","updated_description":"new")", "Eva|Eva|new"},
      {made_by_partner, R"(,"updated_description":"new")", "Mia|mia_7|new"},
      {without_partner, R"(,"updated_description":")" + umlauts + R"(")", "Mia|Mia|" + umlauts},
  };
  int count = 0;
  for (auto [columns, fields, outcome] : cases) {
    auto token = fmt::format("character_{}", ++count);
    columns.emplace_back("maybe_description", "old");
    insert_character(token, columns);
    auto body = fmt::format(R"({{"token":"{}"{}}})", token, fields);
    const auto before = row(token);
    EXPECT_EQ(ask("POST", "character/edit", ben, body), "404");
    EXPECT_EQ(ask("POST", "character/edit", std::nullopt, body), "401");
    EXPECT_EQ(row(token), before);
    EXPECT_EQ(ask("POST", "character/edit", count % 2 ? ann : moderator, body), success);
    EXPECT_EQ(row(token), outcome);
  }
  auto too_long =
      server.ask("POST", "/v1/character/edit", server.signed_in(ann),
                 R"({"token":"character_1","updated_name":"Eva","updated_description":")" + umlauts + "x\"}");
  EXPECT_EQ(too_long.status, 400);
  EXPECT_THAT(too_long.body, HasSubstr("Description exceeds maximum length of 500 characters."));
  EXPECT_EQ(row("character_1"), "Mia|NULL|old");

  ASSERT_EQ(site.requests().size(), 1);
  EXPECT_EQ(site.requests()[0].body, R"({"0":{"json":{"characterId":"7","name":"Eva","description":"new"}}})");
  insert_character("character_refused", made_by_partner);
  EXPECT_EQ(ask("POST", "character/edit", ann, R"({"token":"character_refused","updated_name":"Eva"})"), "500");
  EXPECT_EQ(row("character_refused"), "Mia|mia_7|NULL");
}

TEST_F(CharactersTest, ARenameKeepsChangesMadeWhileThePartnerResponds) {
  PartnerSite site(server);
  insert_character("character_1", {{"vezero_character_id", "7"}, {"maybe_description", "old"}});
  site.answer("POST", "/api/trpc/character.updateCharacter", [&](auto&) {
    EXPECT_EQ(ask("POST", "character/edit", ann, R"({"token":"character_1","updated_description":"new"})"), success);
    return PartnerSite::batch(R"({"success":true})");
  });
  EXPECT_EQ(ask("POST", "character/edit", ann, R"({"token":"character_1","updated_name":"Eva"})"), success);
  EXPECT_EQ(row("character_1"), "Eva|Eva|new");
  ASSERT_EQ(site.requests().size(), 1);
  EXPECT_EQ(site.requests()[0].body, R"({"0":{"json":{"characterId":"7","name":"Eva","description":"old"}}})");
}

TEST_F(CharactersTest, AreMadeByThePartnerSite) {
  PartnerSite site(server);
  site.make_media("mia", ".JPG");
  site.answer("POST", "/api/trpc/character.createCharacter", {.status = 500});
  site.answer("POST", "/api/trpc/character.createCharacter",
              PartnerSite::batch(R"({"id":1,"name":"mia_7","createdAt":"now","characterId":"c7"})"));
  const std::string name(254, 'x');
  auto request = [&](std::string_view image, std::string_view description) {
    return fmt::format(R"({{"uuid_idempotency_token":"{}","model":"seedance_2p0","image_media_token":"{}",)"
                       R"("character_name":"{}ä","character_description":"{}"}})",
                       generate_random_uuid(), image, name, description);
  };
  EXPECT_EQ(ask("POST", "character/create", std::nullopt, request("m_mia", "")), "401");
  EXPECT_EQ(ask("POST", "character/create", ann, request("m_eva", "")), "400");
  EXPECT_EQ(ask("POST", "character/create", ann, request("m_mia", std::string(501, 'x'))), "400");
  EXPECT_EQ(ask("POST", "character/create", ann, request("m_mia", "")), "500");

  auto body = request("m_mia", " tall ");
  auto created = ask("POST", "character/create", ann, body);
  EXPECT_EQ(ask("POST", "character/create", ann, body), "400");
  EXPECT_THAT(site.calls_of("signedUploadUrl").back().body, HasSubstr(R"(.jpg")"));
  EXPECT_EQ(site.calls_of("createCharacter").back().body,
            R"({"0":{"json":{"name":")" + name +
                R"(","description":"tall",)"
                R"("referenceImageUrls":["https://partner/copy/2"],"mode":"upload","isPublic":false}}})");
  auto [character, job] = must(Transactor(server.db).fetch_one<PendingCharacter>(R"(
      SELECT characters.token, job.token AS job_token
      FROM characters JOIN generic_inference_jobs AS job ON job.token = maybe_generic_inference_job_token
      WHERE NOT is_active AND vezero_character_id = 'c7' AND maybe_external_third_party_id = 'c7'
        AND job_type = 'seedance2pro_character' AND creator_set_visibility = 'hidden'
        AND job.maybe_creator_user_token = ? AND characters.maybe_creator_user_token = ?)",
                                                                                 ann, ann));
  EXPECT_EQ(created, R"({"success":true,"inference_job_token":")" + job + R"("})");
  EXPECT_EQ(row(character), name + "|mia_7|tall");
}

}  // namespace
