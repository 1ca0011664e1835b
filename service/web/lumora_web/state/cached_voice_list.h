#pragma once
// The list of all voices of the voice site. Every visitor requests it.
#include "lib/caching/single_item_ttl_cache.h"
#include "lib/mysql/mysql.h"
#include "schema/public/enums/accounts.h"
#include "schema/public/enums/model_weights.h"

struct UserRatingsStats {
  uint32_t positive_count = 0, negative_count = 0, total_count = 0;
};

struct TtsModelRecordForResponse {
  std::string model_token;
  TtsModelType tts_model_type = TtsModelType::Tacotron2;  // always this value, whatever is stored
  std::string creator_user_token, creator_username, creator_display_name, creator_gravatar_hash;
  std::string title, ietf_language_tag, ietf_primary_language_subtag;
  bool is_front_page_featured = false;
  bool is_twitch_featured = false;  // this and the next field are no longer filled
  std::optional<std::string> maybe_suggested_unique_bot_command = {};
  Visibility creator_set_visibility;
  UserRatingsStats user_ratings = {};
  std::vector<std::string> category_tokens = {};
  DateTime created_at, updated_at;
};

class VoiceListCache {
 public:
  using Voices = std::shared_ptr<const std::vector<TtsModelRecordForResponse>>;

  explicit VoiceListCache(std::chrono::seconds lifetime)
      : cache_(SingleItemTtlCache<Voices>::create_with_duration(lifetime)) {}

  // Returns the voices of all visibilities, in the natural order of their titles. They are either the older voices, or
  // the model weights that replace them.
  Result<Voices, DatabaseError> get(Transactor db, bool from_model_weights) const;

 private:
  SingleItemTtlCache<Voices> cache_;
};
