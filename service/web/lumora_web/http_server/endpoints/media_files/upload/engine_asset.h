#pragma once
// Reads from upload forms how the engine of the 3D editor uses a file.
#include "lib/text/text.h"
#include "service/web/lumora_web/http_server/endpoints/media_files/upload/uploaded_file.h"

// Expressions always have the same animation type.
template <class AssetForm>
std::optional<MediaFileAnimationType> animation_type_of(const AssetForm& form) {
  if (form.engine_category == MediaFileEngineCategory::Expression) return MediaFileAnimationType::ArKit;
  return form.maybe_animation_type;
}

template <class AssetForm>
void describe_asset(const AssetForm& form, mysql_queries::InsertMediaFileGenericArgs& row) {
  row.maybe_engine_category = form.engine_category;
  row.maybe_animation_type = animation_type_of(form);
  row.maybe_duration_millis = form.maybe_duration_millis;
  row.maybe_title = trim_or_empty(form.maybe_title);
}
