// Endpoints that change the older voices and their results. Creators and moderators may use them.
#include "lib/caching/redis_caching/redis_keys.h"
#include "lib/deprecated/http_server_common/request.h"
#include "lib/deprecated/tts_common/text_pipeline_type.h"
#include "lib/language_tags/language_tag.h"
#include "lib/markdown/markdown.h"
#include "lib/text/slurs.h"
#include "lib/text/text.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/tts/tts_models.h"
#include "schema/database/mysql_queries/queries/tts/tts_results.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/http_server/validations/texts.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::log_failure;
using mysql_queries::TtsModelRecord;
using SimpleResult = Result<SimpleGenericJsonSuccess, CommonWebError>;

namespace {

// Logs the refused action with the user's token and builds the error for the caller to return. The
// to_do words go to the log, while the client gets a plain NotAuthorized.
std::unexpected<CommonWebError> refuse(const SessionUserRecord& user, std::string_view to_do) {
  log_warn("user is not allowed to {}: {}", to_do, user.user_token);
  return fail(CommonWebError(CommonWebError::NotAuthorized));
}

bool is_creator(const SessionUserRecord& user, const TtsModelRecord& voice) {
  return voice.creator_user_token == user.user_token.text;
}

// Either lock is enough to stop a creator from editing or deleting their own voice. Callers test
// the moderator permission first, so these locks do not bind moderators.
bool is_locked(const TtsModelRecord& voice) {
  return voice.is_locked_from_user_modification || voice.is_locked_from_use;
}

// If this fails, the change becomes visible when the cached voice expires.
void forget_cached(const ServerState& server, const TtsModelRecord& voice) {
  // A voice is cached under two keys, both built from its token. The voice page reads the info
  // migration one, so dropping just the other would leave an old copy in view.
  for (auto key : {RedisCacheKeys::get_tts_model_endpoint, RedisCacheKeys::get_tts_model_for_info_migration_endpoint})
    server.redis_cache.delete_from_cache(key(voice.model_token));
}

// ---- Editing a voice ----

// Clients send all fields of their form, so most of those that are missing are reset to their default.

struct EditTtsModelRequest {
  // A missing title, description or pipeline reaches the update as nullopt, whereas a missing
  // language tag is replaced with US English in new_details.
  std::optional<std::string> title, description_markdown, creator_set_visibility;
  std::optional<TextPipelineType> text_pipeline_type;
  std::optional<std::string> maybe_custom_vocoder_token;
  std::optional<pretrained::VocoderType> maybe_default_pretrained_vocoder;
  std::optional<std::string> ietf_language_tag;
  // Only for moderators:
  std::optional<bool> is_public_listing_approved, is_locked_from_user_modification, is_locked_from_use;
  std::optional<std::string> maybe_mod_comments;
  std::optional<bool> is_front_page_featured, is_twitch_featured;
  std::optional<std::string> maybe_suggested_unique_bot_command;
  std::optional<bool> use_default_m_factor;
  std::optional<double> maybe_custom_m_factor;
};

// Loads the voice and checks, in this order, that it exists, that the user may edit it and that it
// isn't locked. A database error is logged but answered with NotFound, just like an unknown token.
Result<TtsModelRecord, CommonWebError> find_voice_to_edit(const Call& call, const SessionUserRecord& user,
                                                          std::string_view token) {
  // The permission to delete other users' voices decides whether a deleted voice can be found
  // here. The permission to edit them is separate and is tested further down.
  bool can_see_deleted = user.permissions.can_delete_other_users_tts_models;
  auto found = log_failure(LogLevel::Warn, "error looking up model",
                           mysql_queries::get_tts_model_by_token(call.server.mysql, token, can_see_deleted));
  if (found && !*found) log_warn("could not find model");
  if (!found || !*found) return fail(CommonWebError::NotFound);
  // The first dereference opens the Result and the second the optional inside it; both were
  // checked just above.
  auto voice = **std::move(found);
  log_info("Found model: {}", voice.model_token);
  // This must come before the creator and lock checks, because moderators may edit voices of
  // others and locked ones.
  if (user.permissions.can_edit_other_users_tts_models) return voice;
  if (!is_creator(user, voice)) return refuse(user, "edit model");
  if (is_locked(voice)) return fail(CommonWebError::NotAuthorized);
  return voice;
}

// Clients know the newer Spanish pipeline by another name.
std::string stored_pipeline(TextPipelineType shown) {
  // Reverses the renaming done by shown_pipeline when a voice is displayed: LegacyMurmela2 is
  // saved as SpanishV2, and other values are saved unchanged. Without it, loading a form and
  // saving it again would change the pipeline.
  return std::string(to_str(shown == TextPipelineType::LegacyMurmela2 ? TextPipelineType::SpanishV2 : shown));
}

// Checks and converts the creator's part of the form without touching the database, so bad input
// is refused before anything is written.
Result<mysql_queries::TtsModelDetails, CommonWebError> new_details(const EditTtsModelRequest& request) {
  const auto &title = request.title, &description = request.description_markdown;
  if (title && contains_slurs(*title)) return fail(CommonWebError::bad_input("title contains slurs"));
  if (description && contains_slurs(*description)) return fail(CommonWebError::bad_input("description contains slurs"));
  // A missing tag and one that can't be canonicalized end the same way, as "en-US" with primary
  // language "en". An unknown tag is therefore not an error.
  auto language =
      request.ietf_language_tag.and_then(get_canonicalized_language_tag_for_model).value_or(LanguageTag{"en-US", "en"});
  auto visibility = TRY(read_record_visibility(request.creator_set_visibility));
  auto trimmed = [](const std::string& text) { return std::string(trim(text)); };
  // The HTML is made from the same trimmed text that is stored as markdown, so the two columns
  // stay in step. Both have to be written together.
  auto rendered = [](const std::string& text) { return simple_markdown_to_html(trim(text)); };
  return mysql_queries::TtsModelDetails{.maybe_default_pretrained_vocoder = request.maybe_default_pretrained_vocoder,
                                        .title = title.transform(trimmed),
                                        .description_markdown = description.transform(trimmed),
                                        .description_rendered_html = description.transform(rendered),
                                        .maybe_custom_vocoder_token = request.maybe_custom_vocoder_token,
                                        .text_pipeline_type = request.text_pipeline_type.transform(stored_pipeline),
                                        .ietf_language_tag = language.text,
                                        .ietf_primary_language_subtag = language.primary_language,
                                        .creator_set_visibility = visibility};
}

// Returns the command with which people in a chat choose the voice, or nullopt if it isn't a single word.
std::optional<std::string> bot_command(const std::optional<std::string>& typed) {
  // Trimming and lowercasing come before the check, so " Hello1 " becomes "hello1" and passes,
  // while "my voice" fails because of the space inside it.
  auto command = trim_or_empty(typed).transform(to_lower);
  bool is_word = command && command->find_first_not_of("abcdefghijklmnopqrstuvwxyz0123456789") == std::string::npos;
  return is_word ? command : std::nullopt;
}

// Writes the moderators' part of the form. Missing flags become false: a moderator who sends just
// a new title also clears the approval, both locks and both featured flags. It takes the caller's
// Transactor so that it can join a transaction that is already open.
Result<void, DatabaseError> update_mod_details(Transactor db, std::string_view token, const UserToken& moderator,
                                               const EditTtsModelRequest& request) {
  mysql_queries::TtsModelModeratorDetails details{
      .is_public_listing_approved = request.is_public_listing_approved.value_or(false),
      .is_locked_from_user_modification = request.is_locked_from_user_modification.value_or(false),
      .is_locked_from_use = request.is_locked_from_use.value_or(false),
      .maybe_mod_comments = request.maybe_mod_comments,
      .is_front_page_featured = request.is_front_page_featured.value_or(false),
      .is_twitch_featured = request.is_twitch_featured.value_or(false),
      .maybe_suggested_unique_bot_command = bot_command(request.maybe_suggested_unique_bot_command),
      .use_default_mel_multiply_factor = request.use_default_m_factor.value_or(false),
      .maybe_custom_mel_multiply_factor = request.maybe_custom_m_factor};
  return log_failure(LogLevel::Warn, "Update TTS model (mod details) DB error",
                     mysql_queries::edit_tts_model_moderator_details(db, token, details, moderator));
}

// Session, voice and input are settled first, each ending the request on failure. The writes then
// run in one transaction, and the cache is cleared last.
SimpleResult edit_tts_model(Call& call, PathValue<std::string> token, EditTtsModelRequest request) {
  const ServerState& server = call.server;
  if (server.feature_flags.switch_tts_to_model_weights) {
    log_warn("Migration to model_weights for tts. Cannot edit old model.");
    return fail(
        CommonWebError::server_error_with_message("TTS migrated to model_weights; legacy edit endpoint disabled"));
  }
  auto user = TRY(require_user_session_even_if_banned(call));
  auto voice = TRY(find_voice_to_edit(call, user, *token));
  auto details = TRY(new_details(request));
  // The callback captures locals by reference, which is fine because the transaction runs before
  // they go out of scope. An error returned from either update becomes the result of the callback.
  auto save = [&](mysql::Transaction& db) -> Result<void, DatabaseError> {
    // Being the creator wins over being a moderator: a moderator who edits their own voice is
    // recorded with an IP address, and one who edits another's voice with their user token.
    TRY(is_creator(user, voice)
            ? mysql_queries::edit_tts_model_details(db, *token, details, get_request_ip(call.request))
            : mysql_queries::edit_tts_model_details_as_mod(db, *token, details, user.user_token));
    // Moderator fields sent by anyone else are ignored without an error, so ordinary creators can
    // send the same form.
    if (!user.permissions.can_edit_other_users_tts_models) return {};
    return update_mod_details(db, *token, user.user_token, request);
  };
  TRY(log_failure(LogLevel::Warn, "Update TTS model DB error", server.mysql.transaction(save)));
  // Must follow the committed transaction. If the keys were dropped earlier, a request in between
  // could read the old row and cache it again.
  forget_cached(server, voice);
  return SimpleGenericJsonSuccess{};
}

// ---- Deleting a voice, which can be undone ----

struct DeleteTtsModelRequest {
  bool set_delete;
  // Missing counts as true, so a moderator who deletes their own voice acts as a moderator unless
  // the client sends false.
  std::optional<bool> as_mod;  // only matters if a moderator is also the creator
};

// Sets or clears the deleted mark, depending on set_delete; both directions pass the same checks.
SimpleResult delete_tts_model(Call& call, PathValue<std::string> token, DeleteTtsModelRequest request) {
  if (call.server.feature_flags.switch_tts_to_model_weights) {
    log_warn("Migration to model_weights for tts. Cannot delete old model.");
    return fail(CommonWebError::server_error_with_message("uncaught server error"));
  }
  const auto& db = call.server.mysql;
  auto user = TRY(require_user_session_even_if_banned(call));
  // The same permission lets a user act on others' voices, skip the locks and look up voices that
  // are already deleted, which is needed to restore one.
  bool by_moderator = user.permissions.can_delete_other_users_tts_models;
  auto voice =
      TRY(log_failure(LogLevel::Warn, "query error", mysql_queries::get_tts_model_by_token(db, *token, by_moderator)));
  if (!voice) return fail(CommonWebError::NotFound);
  if (!by_moderator && !is_creator(user, *voice)) return refuse(user, "delete models");
  if (!by_moderator && is_locked(*voice)) return refuse(user, "delete models (locked)");

  // For a moderator this is true on another's voice whatever the request says, and on their own
  // voice unless as_mod is false. For other users it is false even if they send as_mod as true.
  bool as_mod = by_moderator && (!is_creator(user, *voice) || request.as_mod.value_or(true));
  auto saved = as_mod ? mysql_queries::set_tts_model_deleted_as_mod(db, *token, request.set_delete, user.user_token)
                      : mysql_queries::set_tts_model_deleted_as_user(db, *token, request.set_delete,
                                                                     get_request_ip(call.request));
  TRY(log_failure(LogLevel::Warn, "Delete tts model DB error", std::move(saved)));
  // Needed after restoring as well as after deleting, since the cached copy would otherwise
  // outlive the change.
  forget_cached(call.server, *voice);
  return SimpleGenericJsonSuccess{};
}

// ---- The visibility of a result ----

struct EditTtsResultRequest {
  std::optional<std::string> creator_set_visibility;
};

// Changes nothing but the visibility. Unlike voices, results have no lock check here and no cached
// copy to drop.
SimpleResult edit_tts_inference_result(Call& call, PathValue<std::string> token, EditTtsResultRequest request) {
  const auto& db = call.server.mysql;
  auto user = TRY(require_user_session_even_if_banned(call));
  bool can_see_deleted = user.permissions.can_delete_other_users_tts_results;
  auto result = TRY(log_failure(LogLevel::Warn, "query error",
                                mysql_queries::select_tts_result_by_token(db, *token, can_see_deleted)));
  if (!result) return fail(CommonWebError::NotFound);
  // A result without a creator token compares unequal to every user, so it can be changed by
  // moderators alone.
  bool by_creator = result->maybe_creator_user_token == user.user_token;
  // Either permission is enough to change another user's result, but the lookup above considers
  // deleted results just for those with the delete permission.
  bool by_moderator = can_see_deleted || user.permissions.can_edit_other_users_tts_models;
  if (!by_creator && !by_moderator) return refuse(user, "edit result");

  auto visibility = TRY(read_record_visibility(request.creator_set_visibility));
  // The creator's path is preferred even for moderators, the opposite of the default when deleting
  // a voice.
  auto saved = by_creator
                   ? mysql_queries::edit_tts_result_as_creator(db, *token, visibility, get_request_ip(call.request))
                   : mysql_queries::edit_tts_result_as_mod(db, *token, visibility, user.user_token);
  TRY(log_failure(LogLevel::Error, "Update TTS result DB error", std::move(saved)));
  return SimpleGenericJsonSuccess{};
}

}  // namespace

http::Response edit_tts_model_handler(Call& call) { return answer(call, edit_tts_model); }
http::Response delete_tts_model_handler(Call& call) { return answer(call, delete_tts_model); }
http::Response edit_tts_inference_result_handler(Call& call) { return answer(call, edit_tts_inference_result); }
