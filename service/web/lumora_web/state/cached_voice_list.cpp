/*
 * Builds the list of voices on a cache miss and shares the finished list with later callers.
 * VoiceListCache::get calls build_list, which reads the voices and their categories, sorts the
 * voices by title and converts each into a response record. The list is held by a shared pointer
 * to const data, so a hit copies a pointer and not the records, and no caller can change what
 * others see.
 */
#include "service/web/lumora_web/state/cached_voice_list.h"

#include "lib/natural_order/natural_order.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/tts/tts_models.h"

using mysql_queries::TtsModelForListMigrationWrapper;
using StoredVoices = std::vector<TtsModelForListMigrationWrapper>;

static Result<StoredVoices, DatabaseError> read_voices(Transactor db, bool from_model_weights) {
  // The two queries return different row types. Moving the rows into one variant type lets the
  // rest of the code handle both alike.
  auto wrap = [](auto rows) { return StoredVoices(std::move_iterator(rows.begin()), std::move_iterator(rows.end())); };
  if (from_model_weights) return wrap(TRY(mysql_queries::list_model_weights_for_text_to_speech(db)));
  return wrap(TRY(mysql_queries::list_tts_models(db)));
}

static TtsModelRecordForResponse list_item(const TtsModelForListMigrationWrapper& voice) {
  // This is instantiated for both row types, so a field read here must exist in each of them.
  auto of_either = [&](const auto& row) {
    return TtsModelRecordForResponse{.model_token = voice.token(),
                                     .creator_user_token = fmt::to_string(row.creator_user_token),
                                     .creator_username = row.creator_username,
                                     .creator_display_name = row.creator_display_name,
                                     .creator_gravatar_hash = row.creator_gravatar_hash,
                                     .title = row.title,
                                     .ietf_language_tag = row.ietf_language_tag,
                                     .ietf_primary_language_subtag = row.ietf_primary_language_subtag,
                                     .creator_set_visibility = row.creator_set_visibility,
                                     .created_at = row.created_at,
                                     .updated_at = row.updated_at};
  };
  auto item = std::visit(of_either, voice);
  // Only the older voices have these values. For model weights, the item keeps its defaults: not
  // featured, and ratings of 0.
  if (auto* older = std::get_if<mysql_queries::TtsModelRecordForList>(&voice)) {
    item.is_front_page_featured = older->is_front_page_featured;
    item.user_ratings = {older->user_ratings_positive_count, older->user_ratings_negative_count,
                         older->user_ratings_total_count};
  }
  return item;
}

static Result<VoiceListCache::Voices, DatabaseError> build_list(Transactor db, bool from_model_weights) {
  auto voices = TRY(read_voices(db, from_model_weights));
  auto categories = TRY(mysql_queries::fetch_and_build_tts_model_category_map(db));
  auto items = std::make_shared<std::vector<TtsModelRecordForResponse>>();
  // The lambda refers to local variables, so it must have finished before this function returns.
  runtime::offload(runtime::Effort::Long, [&] {
    // Voices with equal titles keep the order of the query.
    std::ranges::stable_sort(voices, [](auto& a, auto& b) { return natural_order(a.title(), b.title()) < 0; });
    for (const auto& voice : voices) {
      const auto& its_categories = categories[voice.token()];
      items->emplace_back(list_item(voice)).category_tokens.assign(its_categories.begin(), its_categories.end());
    }
  });
  return items;
}

Result<VoiceListCache::Voices, DatabaseError> VoiceListCache::get(Transactor db, bool from_model_weights) const {
  if (auto cached = cache_.grab_copy_without_bump_if_unexpired()) {
    log_info("Serving TTS models from cache");
    return *std::move(cached);
  }
  log_info("Populating TTS models from database");
  // On failure, TRY returns before anything is stored, so the next call queries the database
  // again.
  auto voices =
      TRY(mysql_queries::log_failure(LogLevel::Error, "Error querying database", build_list(db, from_model_weights)));
  cache_.store_copy(voices);
  return voices;
}
