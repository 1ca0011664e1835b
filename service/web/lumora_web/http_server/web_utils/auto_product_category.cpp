/*
 * Translates a filter into stored categories, by a case of its own for three products and by equal
 * spelling for the rest.
 */
#include "service/web/lumora_web/http_server/web_utils/auto_product_category.h"

std::set<MediaFileOriginProductCategory> expand_to_db_product_categories(AutoProductCategory category) {
  using enum MediaFileOriginProductCategory;
  switch (category) {
    case AutoProductCategory::Voice: return {Tts, ZsVoice, VoiceConversion};
    case AutoProductCategory::Lipsync: return {FaceAnimator};
    case AutoProductCategory::LivePortrait: return {FaceMirror};
    // A new value needs its own case or a stored category with the same word, because the result
    // is dereferenced directly.
    default: return {*find_str<MediaFileOriginProductCategory>(to_str(category))};  // the others have the same name
  }
}
