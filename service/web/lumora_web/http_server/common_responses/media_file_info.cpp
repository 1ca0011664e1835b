/*
 * Writes the JSON object of a media file from a database row, with the fields that a list of names
 * selects. The constructor resolves each name once, first among the values computed from a row and
 * then among the row's columns, and keeps either a writer function or a byte offset. After that,
 * the method of() only walks these fields in order, without any lookup by name. The constructor
 * also records the type of each field in a registry shared by all row types.
 */
#include "service/web/lumora_web/http_server/common_responses/media_file_info.h"

#include "lib/log/log.h"
#include "schema/database/mysql_queries/queries/folders/folder_media_files.h"
#include "service/web/lumora_web/http_server/common_responses/user_details.h"

using namespace mysql_queries;
using bucket_paths::MediaFileBucketPath;

// ---- values made from a row ----

static MaybeCoverPath cover_path(const MediaFileCoverImage& cover) {
  return cover_path(cover.maybe_file_cover_image_public_bucket_hash, cover.maybe_file_cover_image_public_bucket_prefix,
                    cover.maybe_file_cover_image_public_bucket_extension);
}

static std::optional<UserDetailsLight> user_details(const MediaFileCreator& creator) {
  return UserDetailsLight::from_optional_db_fields(creator.maybe_creator_user_token, creator.maybe_creator_username,
                                                   creator.maybe_creator_display_name,
                                                   creator.maybe_creator_gravatar_hash);
}

// Missing counts are reported as zero, not as null.
SimpleEntityStats entity_stats(const MediaFileStats& stats) {
  return {stats.maybe_ratings_positive_count.value_or(0), stats.maybe_bookmark_count.value_or(0)};
}

namespace {

std::optional<std::string> engine_extension(MediaFileType type) {
  switch (type) {
    case MediaFileType::Bvh: return ".bvh";
    case MediaFileType::Glb: return ".glb";
    case MediaFileType::Gltf: return ".gltf";
    case MediaFileType::SceneRon: return ".scn.ron";
    default: return std::nullopt;
  }
}

struct MediaFileModelDetails {
  MediaFileOriginModelType model_type;
  // A model with neither token nor title is shown by its type alone, so both of these can be left
  // out.
  reflect::OmitEmpty<std::string> token, title;
};

struct MediaFileOriginDetails {
  MediaFileOriginCategory origin_category;
  MediaFileOriginProductCategory product_category;
  std::optional<MediaFileModelDetails> maybe_model;
};

MediaFileOriginDetails origin_details(const MediaFileListItem& file) {
  MediaFileOriginDetails origin{file.origin_category, file.origin_product_category, {}};
  bool has_token = file.maybe_origin_model_token.has_value(), has_title = file.maybe_origin_model_title.has_value();
  // The token and the title must be both present or both missing. If only one is there, the
  // response names no model at all, not even its type.
  if (file.maybe_origin_model_type && has_token == has_title) {
    origin.maybe_model.emplace(*file.maybe_origin_model_type);
    if (has_token) origin.maybe_model->token = *file.maybe_origin_model_token;
    if (has_title) origin.maybe_model->title = *file.maybe_origin_model_title;
  }
  return origin;
}

struct GetMediaFileModelInfo {
  ModelWeightToken weight_token;
  WeightsType weight_type;
  WeightsCategory weight_category;
  std::string title;
  std::optional<std::string> maybe_cover_image_public_bucket_path;
  std::optional<UserDetailsLight> maybe_weight_creator;
};

// The token decides whether there is a model. Once it is present, the other columns get fallbacks,
// because the response's type, category and title can't be null.
std::optional<GetMediaFileModelInfo> model_info(const MediaFileModelWeight& weight) {
  if (!weight.maybe_model_weights_token) return std::nullopt;
  auto cover =
      cover_path(weight.maybe_model_cover_image_public_bucket_hash, weight.maybe_model_cover_image_public_bucket_prefix,
                 weight.maybe_model_cover_image_public_bucket_extension);
  return GetMediaFileModelInfo{
      .weight_token = *weight.maybe_model_weights_token,
      .weight_type = weight.maybe_model_weights_type.value_or(WeightsType::Tt2),
      .weight_category = weight.maybe_model_weights_category.value_or(WeightsCategory::TextToSpeech),
      .title = weight.maybe_model_weights_title.value_or("model"),
      .maybe_cover_image_public_bucket_path = cover ? std::optional(cover->full_object_path()) : std::nullopt,
      .maybe_weight_creator = UserDetailsLight::from_optional_db_fields(
          weight.maybe_model_weight_creator_user_token, weight.maybe_model_weight_creator_username,
          weight.maybe_model_weight_creator_display_name, weight.maybe_model_weight_creator_gravatar_hash)};
}

struct MediaFileLivePortraitDetails {
  MediaFileToken source_media_file_token, face_driver_media_file_token;
};

// Yields nullopt if the info is absent, belongs to another kind of file, or lacks one of the two
// tokens.
std::optional<MediaFileLivePortraitDetails> live_portrait_details(const IfReadable<MediaFileExtraInfo>& info) {
  auto* portrait = info ? std::get_if<LivePortraitVideoExtraInfo>(&*info) : nullptr;
  if (!portrait || !portrait->p || !portrait->d) return std::nullopt;
  return MediaFileLivePortraitDetails{*portrait->p, *portrait->d};
}

std::optional<StyleTransferName> style_name(const IfReadable<PromptInnerPayload>& prompt_args) {
  return prompt_args && prompt_args->style_name ? to_style_name(*prompt_args->style_name) : std::nullopt;
}

struct GetMediaFileModeratorFields {
  std::optional<MediaFileToken> maybe_style_transfer_source_media_file_token;
};

}  // namespace

// ---- the names of these values ----

template <class Row>
struct MediaFileInfo<Row>::Shown {
  // The file, host and view are only borrowed, so this must not outlive the call of of() that
  // builds it. The type of the file follows from media_file_of, since some rows wrap the file in a
  // larger record.
  const std::remove_cvref_t<decltype(media_file_of(std::declval<Row>()))>& file;
  const MediaHost& host;
  const MediaFileView& view;
  // Worked out once per row because several fields need it.
  std::string path;
};

// Maps each name to the type of its value and a function that writes it. A part after a slash
// selects a variant: "cover_image/compact" is written under the key "cover_image". The constexpr
// conditions register a name only for rows that have the columns it needs.
template <class Row>
auto MediaFileInfo<Row>::made_from_row() -> std::map<std::string_view, Value> {
  std::map<std::string_view, Value> all;
  // Only the type of the lambda is used: Make() creates a new one inside the writer, which
  // therefore captures nothing itself. This works just for lambdas without captures, so one that
  // captures a variable won't compile here.
  auto add = [&]<class Make>(std::string_view name, Make) {
    all[name] = {&reflect::type_of<std::invoke_result_t<Make, const Shown&>>,
                 [](const Shown& shown, json::Writer& json) { json.value(Make()(shown)); }};
  };

  add("public_bucket_path", [](const Shown& shown) { return shown.path; });
  add("public_bucket_url", [](const Shown& shown) { return shown.host.url(shown.path); });
  add("media_links", [](const Shown& shown) {
    // The row's own thumbnail data is the fallback for when the view brings none.
    VideoThumbnailInfo of_row{shown.file.created_at, shown.file.location.maybe_thumbnail_version};
    return MediaLinks::from_rooted_path(shown.host, shown.path, shown.view.maybe_thumbnail_info.value_or(of_row));
  });
  add("cover_image", [](const Shown& shown) {
    return LegacyCoverImageDetails::from_maybe_media_path(shown.host, cover_path(shown.file.cover_image),
                                                          default_cover(shown.file.token));
  });
  // Gives the placeholder without looking at the cover columns, even if the file has a cover.
  add("cover_image/default",
      [](const Shown& shown) { return LegacyCoverImageDetails{.default_cover = default_cover(shown.file.token)}; });
  add("cover_image/compact", [](const Shown& shown) {
    return MediaFileCoverImageDetails{
        CoverImageLinks::from_maybe_media_path(shown.host, cover_path(shown.file.cover_image)),
        default_cover(shown.file.token)};
  });
  add("maybe_engine_extension", [](const Shown& shown) { return engine_extension(shown.file.media_type); });
  // The same value is offered under two keys, so that each response can choose its name for the
  // creator.
  if constexpr (requires(const Shown& shown) { shown.file.creator; })
    for (auto name : {"maybe_creator", "maybe_creator_user"})
      add(name, [](const Shown& shown) { return user_details(shown.file.creator); });
  if constexpr (requires(const Shown& shown) { shown.file.stats; })
    add("stats", [](const Shown& shown) { return entity_stats(shown.file.stats); });
  if constexpr (requires(const Shown& shown) { shown.file.maybe_origin_model_title; })
    add("origin", [](const Shown& shown) { return origin_details(shown.file); });
  if constexpr (requires(const Shown& shown) { shown.file.maybe_prompt_args; }) {
    add("maybe_style_name", [](const Shown& shown) { return style_name(shown.file.maybe_prompt_args); });
    add("used_face_detailer", [](const Shown& shown) {
      return shown.file.maybe_prompt_args && shown.file.maybe_prompt_args->face_detailer.value_or(false);
    });
    add("used_upscaler", [](const Shown& shown) {
      return shown.file.maybe_prompt_args && shown.file.maybe_prompt_args->used_upscaler.value_or(false);
    });
  }
  if constexpr (requires(const Shown& shown) { shown.file.maybe_project_type; })
    add("project_type", [](const Shown& shown) { return shown.file.maybe_project_type; });
  if constexpr (requires(const Shown& shown) { shown.file.maybe_origin_filename; })
    add("maybe_original_filename", [](const Shown& shown) { return shown.file.maybe_origin_filename; });
  // These need columns or settings that only the response for a full MediaFile row offers, so list
  // rows can't select them.
  if constexpr (std::same_as<Row, MediaFile>) {
    add("maybe_model_weight_info", [](const Shown& shown) { return model_info(shown.file.model_weight); });
    add("maybe_live_portrait_details",
        [](const Shown& shown) { return live_portrait_details(shown.file.extra_media_file_info); });
    // A path supplied by the view, in place of the row's own location, is what marks a file as
    // emulated.
    add("is_emulated_media_file", [](const Shown& shown) { return shown.view.maybe_older_result_path.has_value(); });
    add("maybe_moderator_fields", [](const Shown& shown) {
      GetMediaFileModeratorFields fields{shown.file.maybe_style_transfer_source_media_file_token};
      // The field stays in the object for all viewers, but its value is empty unless the view is a
      // moderator's.
      return shown.view.by_moderator ? std::optional(fields) : std::nullopt;
    });
  }
  return all;
}

// Finds a column of the record, or of a record inside it, and adds its position to `offset`.
static const reflect::Field* find_column(const reflect::Type& record, std::string_view name, size_t& offset) {
  // Searches depth first, so the first match in declaration order wins, even one inside a nested
  // record that precedes a later outer column. Offsets add up on the way: a record at 40 with the
  // column at 8 gives 48.
  for (const reflect::Field& field : record.fields) {
    size_t start = offset;
    offset += field.offset;
    if (field.name == name) return &field;
    if (field.type().kind == reflect::Kind::Record)
      if (auto* found = find_column(field.type(), name, offset)) return found;
    // Takes back this field's offset before trying the next; after a failed search the caller's
    // offset is unchanged.
    offset = start;
  }
  return nullptr;
}

std::multimap<std::string, MediaFileFields>& fields_of_media_files() {
  // Being local, the map is created on first use, so objects constructed during static
  // initialization elsewhere can already register. A multimap accepts the same row and names
  // twice, and its iterators stay valid as entries are added, which types_ relies on.
  static std::multimap<std::string, MediaFileFields> all;
  return all;
}

template <class Row>
MediaFileInfo<Row>::MediaFileInfo(std::string_view names)
    : types_(fields_of_media_files().emplace(fmt::format("{} {}", reflect::type_of<Row>().name, names),
                                             MediaFileFields())) {
  // Built once per row type, then shared by all objects of that type.
  static const auto made = made_from_row();
  std::istringstream in{std::string(names)};
  for (std::string name; in >> name;) {
    auto key = name.substr(0, name.find('/'));
    // Punctuation is stored with the key: the first becomes {"token": and the next ,"stats": for
    // example. The list must therefore hold at least one name, as nothing else writes the opening
    // brace.
    Field field{.key = fmt::format("{}\"{}\":", fields_.empty() ? '{' : ',', key)};
    // A computed value takes precedence over a column of the same name. Only the column search
    // sets the offset.
    if (auto found = made.find(name); found != made.end()) {
      field.value = found->second;
    } else if (auto* column = find_column(reflect::type_of<Row>(), name, field.offset)) {
      field.value.type = column->type;
    } else {
      // A misspelled name, or one that this row type lacks, ends the process at construction
      // instead of silently dropping a field from responses.
      log_error("Media file responses have no field named {}", name);
      std::abort();
    }
    types_->second.emplace(key, field.value.type);
    fields_.push_back(std::move(field));
  }
}

template <class Row>
MediaFileDetails MediaFileInfo<Row>::of(const Row& row, const MediaHost& host, const MediaFileView& view) const {
  const auto& file = media_file_of(row);
  // An older result path from the view replaces the row's location for every field that is built
  // from the path.
  Shown shown{file, host, view, view.maybe_older_result_path.value_or(file.location.bucket_path().full_object_path())};
  MediaFileDetails info{{""}};
  json::Writer json(info.text);
  for (const Field& field : fields_) {
    json.raw(field.key);
    // Computed fields have a writer. Columns have none and are read at their offset from the start
    // of the row, not of the file inside it, because find_column began at the row's type.
    if (field.value.write) field.value.write(shown, json);
    else json::write_to(info.text, field.value.type(), reinterpret_cast<const char*>(&row) + field.offset);
  }
  json.raw("}");
  return info;
}

// The members are defined in this source file, so each row type used elsewhere needs its
// instantiation here, or linking fails.
template class MediaFileInfo<MediaFile>;
template class MediaFileInfo<MediaFileListItem>;
template class MediaFileInfo<SessionMediaFileListItem>;
template class MediaFileInfo<MediaFileListRow>;
template class MediaFileInfo<FolderMediaFileRow>;
template class MediaFileInfo<BatchMediaFile>;
template class MediaFileInfo<JobMediaFileRecord>;
