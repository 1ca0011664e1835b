/*
 * Turns the text of a filter into a set of enum values. Words must match exactly: others, such as
 * Image with a capital, are skipped without an error, so a list with no known word ends up as no
 * filter. Media types and engine categories are taken word for word, while classes and products
 * need a further step.
 */
#pragma once
// The filters of media lists. Clients send each as a comma-separated list. An empty set means no filter.
#include "schema/public/enums/media_files.h"
#include "service/web/lumora_web/http_server/web_utils/auto_product_category.h"
#include "service/web/lumora_web/http_server/web_utils/comma_list.h"

inline std::set<MediaFileType> get_scoped_media_types(const std::optional<std::string>& list) {
  return words_in_comma_list<MediaFileType>(list);
}

inline std::set<MediaFileEngineCategory> get_scoped_engine_categories(const std::optional<std::string>& list) {
  return words_in_comma_list<MediaFileEngineCategory>(list);
}

inline std::set<MediaFileClass> get_scoped_media_classes(const std::optional<std::string>& list) {
  auto classes = words_in_comma_list<MediaFileClass>(list);
  // The class unknown on its own counts as no filter, but it's kept beside others: unknown,video
  // gives both classes.
  return classes == std::set{MediaFileClass::Unknown} ? std::set<MediaFileClass>() : classes;
}

inline std::set<MediaFileOriginProductCategory> get_scoped_product_categories(const std::optional<std::string>& list) {
  std::set<MediaFileOriginProductCategory> categories;
  // One product can stand for several stored categories, and the set drops repeats: voice,tts
  // gives Tts, ZsVoice and VoiceConversion.
  for (auto product : words_in_comma_list<AutoProductCategory>(list))
    categories.merge(expand_to_db_product_categories(product));
  return categories;
}
