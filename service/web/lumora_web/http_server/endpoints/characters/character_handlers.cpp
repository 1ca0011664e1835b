// Endpoints that show, list, edit and delete the characters for video prompts.
#include "api_clients/vezero_web_client/requests.h"
#include "lib/text/text.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/characters/characters.h"
#include "schema/database/mysql_queries/queries/media_files/get_media_files.h"
#include "schema/public/enums/models.h"
#include "service/web/lumora_web/http_server/common_responses/media_file_links.h"
#include "service/web/lumora_web/http_server/endpoints/characters/character_texts.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::CharacterRecord;
using mysql_queries::log_failure;

namespace {

// ---- Showing characters ----

struct CharacterDetails {
  CharacterToken token;
  std::vector<CommonModelType> models = {CommonModelType::Seedance2p0};
  std::string name;
  std::optional<std::string> maybe_description;
  std::optional<MediaLinks> maybe_avatar, maybe_full_image;
};

std::vector<CharacterDetails> describe(const ServerState& server, const std::vector<CharacterRecord>& characters,
                                       bool with_private_images) {
  std::vector<MediaFileToken> images;
  for (const auto& character : characters)
    for (const auto& image : {character.maybe_avatar_media_token, character.maybe_full_image_media_token})
      if (image) images.push_back(*image);
  // A failure is only logged, because characters can be used without their images.
  auto found = log_failure(LogLevel::Warn, "Failed to look up media files for characters",
                           mysql_queries::batch_get_media_files_by_tokens(server.mysql, images, false));
  std::map<MediaFileToken, MediaLinks> links;
  if (found)
    for (const auto& file : *found)
      if (with_private_images || file.creator_set_visibility != Visibility::Private)
        links.emplace(file.token, media_links_of(server.media_host, file.location, file.created_at));
  auto links_of = [&](const std::optional<MediaFileToken>& image) -> std::optional<MediaLinks> {
    auto place = image ? links.find(*image) : links.end();
    return place == links.end() ? std::nullopt : std::optional(place->second);
  };

  std::vector<CharacterDetails> all;
  for (const auto& character : characters)
    all.push_back({.token = character.token,
                   .name = character.character_name.value_or(""),
                   .maybe_description = character.maybe_description,
                   .maybe_avatar = links_of(character.maybe_avatar_media_token),
                   .maybe_full_image = links_of(character.maybe_full_image_media_token)});
  return all;
}

std::unexpected<CommonWebError> not_found(const CharacterToken& token) {
  log_warn("Character not found: {}", token);
  return fail(CommonWebError(CommonWebError::NotFound));
}

struct GetCharacterResponse {
  bool success = true;
  CharacterDetails character;
};

Result<GetCharacterResponse, CommonWebError> get_character(Call& call, PathToken<CharacterToken> token) {
  auto character = TRY(mysql_queries::get_character_by_token(call.server.mysql, token));
  if (!character) return not_found(token);
  auto viewer = find_viewer(call).value_or(std::nullopt);  // anyone may ask, even with an invalid cookie
  bool sees_private =
      viewer && (character->maybe_creator_user_token == viewer->user_token || sees_private_files(*viewer));
  return GetCharacterResponse{.character = describe(call.server, {*character}, sees_private).front()};
}

struct ListCharactersQuery {
  std::optional<uint64_t> cursor;
};

struct ListCharactersResponse {
  bool success = true;
  std::vector<CharacterDetails> characters;
  std::optional<uint64_t> next_cursor;
};

Result<ListCharactersResponse, CommonWebError> list_characters(Call& call, Query<ListCharactersQuery> query) {
  auto user = TRY(require_api_or_web_session(call));
  auto page = TRY(mysql_queries::list_active_characters_for_user(call.server.mysql, user.user_token, query->cursor));
  std::vector<CharacterRecord> characters;
  for (auto& row : page.rows) characters.push_back(std::move(row.character));
  return ListCharactersResponse{.characters = describe(call.server, characters, true),
                                .next_cursor = page.maybe_next_cursor};
}

// ---- Changes by the creator or a moderator ----

bool may_change(const AnySession& user, const std::optional<UserToken>& maybe_creator) {
  return maybe_creator == user.user_token || user.can_ban_users || user.user_role_slug == "admin";
}

Result<SimpleGenericJsonSuccess, CommonWebError> delete_character(Call& call, PathToken<CharacterToken> token) {
  auto user = TRY(require_api_or_web_session(call));
  auto character = TRY(mysql_queries::get_character_by_token_including_deleted(call.server.mysql, token));
  if (!character) return not_found(token);
  if (character->is_deleted) {
    log_info("Character {} is already deleted", *token);
    return SimpleGenericJsonSuccess{};
  }
  if (!may_change(user, character->maybe_creator_user_token)) {
    log_warn("User {} attempted to delete character {} owned by {}", user.user_token, *token,
             debug(character->maybe_creator_user_token));
    return fail(CommonWebError(CommonWebError::NotAuthorized));
  }
  TRY(mysql_queries::delete_character(call.server.mysql, token));
  log_info("Character {} deleted by user {}", *token, user.user_token);
  return SimpleGenericJsonSuccess{};
}

struct EditCharacterRequest {
  CharacterToken token;
  std::optional<std::string> updated_name, updated_description;
};

Result<void, CommonWebError> rename_at_partner(const VezeroWebClient& client, const std::string& id,
                                               const std::string& name, const std::string& description) {
  auto updated = update_character(client, id, name, description);
  if (!updated) {
    log_error("Error updating character on Vezero: {}", updated.error().debug());
    return fail(CommonWebError::from_error_with_message("Error Updating Vezero Character API", updated.error()));
  }
  log_info("Updated character {} on Vezero (name='{}')", id, name);
  return {};
}

Result<SimpleGenericJsonSuccess, CommonWebError> edit_character(Call& call, EditCharacterRequest request) {
  constexpr size_t longest_name = 50;  // bytes
  auto user = TRY(require_api_or_web_session(call));
  auto character = TRY(mysql_queries::get_character_by_token(call.server.mysql, request.token));
  if (!character) return not_found(request.token);
  if (!may_change(user, character->maybe_creator_user_token)) {
    log_warn("User {} tried to edit character {} they don't own.", user.user_token, request.token);
    return fail(CommonWebError(CommonWebError::NotFound));
  }

  mysql_queries::CharacterEdit edit{.maybe_new_name = trim_or_empty(request.updated_name),
                                    .changes_description = request.updated_description.has_value(),
                                    .maybe_description = trim_or_empty(request.updated_description)};
  TRY(check_description_length(edit.maybe_description));
  if (!edit.maybe_new_name && !edit.changes_description) return SimpleGenericJsonSuccess{};

  if (auto& name = edit.maybe_new_name) {
    // Only new names are truncated. Forms also send a name that hasn't changed, which may be longer.
    if (name != trim_or_empty(character->character_name)) name = std::string(truncate_bytes(*name, longest_name));
    const auto& description = edit.changes_description ? edit.maybe_description : character->maybe_description;
    if (character->vezero_character_id)
      TRY(rename_at_partner(call.server.vezero.client(VezeroAccount::Regular), *character->vezero_character_id, *name,
                            description.value_or("")));
  }
  TRY(mysql_queries::update_character_name_and_description(call.server.mysql, request.token, edit));
  log_info("Updated character {} in database", request.token);
  return SimpleGenericJsonSuccess{};
}

}  // namespace

http::Response get_character_handler(Call& call) { return answer(call, get_character); }
http::Response list_characters_handler(Call& call) { return answer(call, list_characters); }
http::Response delete_character_handler(Call& call) { return answer(call, delete_character); }
http::Response edit_character_handler(Call& call) { return answer(call, edit_character); }
