// Returns a voice as the voice site shows it, whether it is an older one or the model weight that has replaced it.
#include "lib/caching/redis_caching/redis_keys.h"
#include "lib/deprecated/tts_common/text_pipeline_type.h"
#include "lib/log/log.h"
#include "schema/database/mysql_queries/queries/tts/tts_models.h"
#include "service/web/lumora_web/http_server/common_responses/cover_images.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/http_server/web_utils/texts.h"
#include "service/web/lumora_web/state/cached_voice_list.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::ModelWeightForLegacyTtsInfo;
using mysql_queries::TtsModelRecord;

namespace {

// ---- Finding the voice ----

// The cache stores it as the JSON of this record.
struct TtsModelInfoMigrationWrapper : std::variant<TtsModelRecord, ModelWeightForLegacyTtsInfo> {
  using variant::variant;
  // One tag for each alternative, in the variant's order. Keep the two lists in step when adding
  // or moving an alternative.
  static constexpr auto tags = words("LegacyTts", "ModelWeight");
};
using MaybeVoice = std::optional<TtsModelInfoMigrationWrapper>;

// Chooses the table by feature flag. An empty optional means that the query worked but found no
// voice, while a failed query comes back as an error.
Result<MaybeVoice> get_tts_model_info_migration(const ServerState& server, const std::string& token,
                                                bool can_see_deleted) {
  if (!server.feature_flags.switch_tts_to_model_weights)
    return MaybeVoice(TRY(mysql_queries::get_tts_model_by_token(server.mysql, token, can_see_deleted)));
  // After the switch, old links must still work: a token that starts with "TM:" is looked up as
  // the older voice's token, and any other as the weight's own. Both queries share a signature, so
  // one call serves either.
  auto find = token.starts_with("TM:") ? mysql_queries::get_weight_for_legacy_tts_info_with_legacy_tts_token
                                       : mysql_queries::get_weight_for_legacy_tts_info;
  return MaybeVoice(TRY(find(server.mysql, token, can_see_deleted)));
}

// Reads through the cache. Voices that don't exist aren't stored, so asking for one again runs the
// query again.
Result<MaybeVoice> find_voice(const ServerState& server, const std::string& token, bool can_see_deleted) {
  // The key uses the token as requested, so a weight reached by its older token and by its own has
  // two entries. The edit and delete handlers drop this same key for the older voice they change.
  auto key = RedisCacheKeys::get_tts_model_for_info_migration_endpoint(token);
  // A hit is returned without asking the database, for staff too, so it may lag behind the stored
  // row until the entry expires or is dropped.
  if (auto cached = server.redis_cache.get_from_cache<MaybeVoice>(key)) return *std::move(cached);
  auto voice = TRY(get_tts_model_info_migration(server, token, can_see_deleted));
  // All callers share the cache, so it must not contain a deleted voice, which only staff may see.
  if (voice && !can_see_deleted) server.redis_cache.persist_to_cache(key, *voice);
  return voice;
}

// ---- Showing the voice ----

TtsModelRecord as_older_voice(TtsModelInfoMigrationWrapper voice) {
  // Older voices pass through untouched. With two alternatives, a null pointer here means that the
  // voice is a model weight, so the std::get below finds what it asks for.
  if (auto* older = std::get_if<TtsModelRecord>(&voice)) return std::move(*older);
  const auto& weight = std::get<ModelWeightForLegacyTtsInfo>(voice);
  // Fills an older record from a weight so that the rest of the code handles one type. The token
  // is the weight's own, so a client that asked with a "TM:" token gets a different one back.
  // Missing descriptions become empty and missing languages "en"; fields not named here, such as
  // locks and ratings, keep the record's defaults.
  return {.model_token = weight.title.token.text,
          .tts_model_type = TtsModelType::Tacotron2,
          .text_pipeline_type = weight.maybe_text_pipeline_type,
          .text_preprocessing_algorithm = "basic",
          .maybe_default_pretrained_vocoder = weight.maybe_default_pretrained_vocoder,
          .creator_user_token = weight.source.creator_user_token.text,
          .creator_username = weight.source.creator_username,
          .creator_display_name = weight.source.creator_display_name,
          .creator_gravatar_hash = weight.source.creator_gravatar_hash,
          .title = weight.title.title,
          .description_markdown = weight.title.maybe_description_markdown.value_or(""),
          .description_rendered_html = weight.title.maybe_description_rendered_html.value_or(""),
          .ietf_language_tag = weight.maybe_ietf_language_tag.value_or("en"),
          .ietf_primary_language_subtag = weight.maybe_ietf_primary_language_subtag.value_or("en"),
          .creator_set_visibility = weight.source.creator_set_visibility,
          .maybe_migration_new_model_weights_token = weight.title.token,
          .created_at = weight.times.created_at,
          .updated_at = weight.times.updated_at};
}

// Only the voice's creator and staff see the Spanish pipelines, and even they see the newer one under another name.
std::optional<TextPipelineType> shown_pipeline(const TtsModelRecord& voice,
                                               const std::optional<SessionUserRecord>& user) {
  using enum TextPipelineType;
  // A missing pipeline and a text that names no known pipeline both give nullopt, which is
  // returned as it is on the next line.
  auto pipeline = voice.text_pipeline_type.and_then(find_str<TextPipelineType>);
  if (!pipeline || pipeline == EnglishV1) return pipeline;
  // The creator is recognized by token, and staff by either of two permissions. Without a session
  // this is false.
  bool is_owner_or_staff = user && (user->user_token.text == voice.creator_user_token ||
                                    user->permissions.can_delete_other_users_tts_results ||
                                    user->permissions.can_edit_other_users_tts_models);
  // Hides which Spanish pipeline is in use. A stored SpanishV2 reads as LegacyMurmela to a visitor
  // and as LegacyMurmela2 to its creator, while EnglishV1 has already been returned unchanged to
  // both.
  if (!is_owner_or_staff) return LegacyMurmela;
  // The edit endpoint turns this name back into SpanishV2 when the form is saved, so the two
  // mappings must be changed together.
  return pipeline == SpanishV2 ? LegacyMurmela2 : pipeline;
}

// The JSON that clients receive for a voice. It has the same shape for older voices and weights,
// because both arrive here as a TtsModelRecord.
struct TtsModelInfo {
  std::string model_token;
  TtsModelType tts_model_type;
  std::optional<TextPipelineType> text_pipeline_type;
  // Guessed from the creation time alone, so it has a value even when text_pipeline_type is null.
  TextPipelineType text_pipeline_type_guess;
  std::string text_preprocessing_algorithm;
  json::Raw maybe_custom_vocoder = {};  // always null
  std::optional<pretrained::VocoderType> maybe_default_pretrained_vocoder;
  std::string creator_user_token, creator_username, creator_display_name, creator_gravatar_hash;
  uint8_t creator_default_avatar_index, creator_default_avatar_color_index;
  std::string title, description_markdown, description_rendered_html;
  std::string ietf_language_tag, ietf_primary_language_subtag;
  bool is_front_page_featured, is_twitch_featured;
  std::optional<std::string> maybe_suggested_unique_bot_command;
  UserRatingsStats user_ratings;
  Visibility creator_set_visibility;
  bool is_locked_from_use, is_locked_from_user_modification;
  std::optional<ModelWeightToken> maybe_migration_new_model_weights_token;
  std::optional<std::string> maybe_url_slug;
  DateTime created_at, updated_at;
  json::Raw maybe_moderator_fields = {};  // always null
};

// Copies the record and adds what isn't stored in it: the avatar, the pipeline guess and the URL
// slug. The viewer affects just the pipeline shown.
TtsModelInfo model_info(const TtsModelRecord& voice, const std::optional<SessionUserRecord>& user) {
  // Derived from the username, so a creator's default avatar needs no column of its own but
  // changes if the username does.
  auto avatar = default_avatar_from_username(voice.creator_username);
  return {.model_token = voice.model_token,
          .tts_model_type = voice.tts_model_type,
          .text_pipeline_type = shown_pipeline(voice, user),
          .text_pipeline_type_guess = guess_text_pipeline_heuristic(voice.created_at),
          .text_preprocessing_algorithm = voice.text_preprocessing_algorithm,
          .maybe_default_pretrained_vocoder = voice.maybe_default_pretrained_vocoder,
          .creator_user_token = voice.creator_user_token,
          .creator_username = voice.creator_username,
          .creator_display_name = voice.creator_display_name,
          .creator_gravatar_hash = voice.creator_gravatar_hash,
          .creator_default_avatar_index = avatar.image_index,
          .creator_default_avatar_color_index = avatar.color_index,
          .title = voice.title,
          .description_markdown = voice.description_markdown,
          .description_rendered_html = voice.description_rendered_html,
          .ietf_language_tag = voice.ietf_language_tag,
          .ietf_primary_language_subtag = voice.ietf_primary_language_subtag,
          .is_front_page_featured = voice.is_front_page_featured,
          .is_twitch_featured = voice.is_twitch_featured,
          .maybe_suggested_unique_bot_command = voice.maybe_suggested_unique_bot_command,
          .user_ratings = {voice.user_ratings_positive_count, voice.user_ratings_negative_count,
                           voice.user_ratings_total_count},
          .creator_set_visibility = voice.creator_set_visibility,
          .is_locked_from_use = voice.is_locked_from_use,
          .is_locked_from_user_modification = voice.is_locked_from_user_modification,
          .maybe_migration_new_model_weights_token = voice.maybe_migration_new_model_weights_token,
          .maybe_url_slug = title_to_url_slug(voice.title),
          .created_at = voice.created_at,
          .updated_at = voice.updated_at};
}

struct GetTtsModelSuccessResponse {
  bool success = true;
  TtsModelInfo model;
};

// Works without a login: a missing session leaves user empty, but an error while finding the
// session ends the request.
Result<GetTtsModelSuccessResponse, CommonWebError> get_tts_model(Call& call, PathValue<std::string> token) {
  auto user = TRY(find_user_session(call));
  // The user must be tested before the permission is read, as visitors have no session to
  // dereference. Visitors therefore look up voices without the deleted ones.
  auto voice = find_voice(call.server, token, user && user->permissions.can_delete_other_users_tts_models);
  if (!voice) {
    log_warn("query error: {}", voice.error().debug());
    return fail(voice.error());
  }
  // The outer Result was checked above; this tests the optional inside it, which is empty when no
  // voice has the token.
  if (!*voice) return fail(CommonWebError::NotFound);
  // The conversion has to come first, since model_info reads fields that a weight holds in other
  // places.
  return GetTtsModelSuccessResponse{.model = model_info(as_older_voice(**std::move(voice)), user)};
}

}  // namespace

http::Response get_tts_model_handler(Call& call) { return answer(call, get_tts_model); }
