// Endpoints for one model weight. Anyone may view it unless it is private. Its creator and moderators may change it.
#include "lib/language_tags/language_tag.h"
#include "lib/markdown/markdown.h"
#include "lib/text/slurs.h"
#include "lib/text/text.h"
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/media_files/get_media_files.h"
#include "service/web/lumora_web/http_server/endpoints/weights/weight_info.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/http_server/web_utils/texts.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::log_failure;
using SimpleResult = Result<SimpleGenericJsonSuccess, CommonWebError>;

namespace {

// ---- What all of them share ----

// Log messages for a lookup that fails, and for one that finds nothing.
struct LookupTexts {
  // These texts only reach the log. The cover endpoint passes its own pair, and the other callers
  // keep these defaults.
  std::string_view failed = "Error looking up weight", found_nothing = "Weight not found";
};

// Only moderators find deleted weights. Admins count as moderators here only if they can ban users.
Result<RetrievedModelWeight, CommonWebError> find_weight(const Call& call, const ModelWeightToken& token,
                                                         const std::optional<SessionUserRecord>& user,
                                                         LookupTexts texts = {}) {
  // The test for a session comes first because a signed-out visitor has no record to read
  // permissions from. Such a visitor simply gets false.
  bool can_see_deleted = user && user->permissions.can_ban_users;
  // The query result has two layers: TRY takes off a database error and leaves an optional, so a
  // failed query and a missing row end in different replies. A deleted weight looks to anyone but
  // a moderator just like one that never existed.
  auto weight = TRY(log_failure(LogLevel::Warn, texts.failed,
                                mysql_queries::get_weight_by_token(call.server.mysql, token, can_see_deleted)));
  if (weight) return *std::move(weight);
  log_warn("{}: {}", texts.found_nothing, token);
  return fail(CommonWebError::NotFound);
}

bool is_creator(const SessionUserRecord& user, const RetrievedModelWeight& weight) {
  return weight.source.creator_user_token == user.user_token;
}

// Needs a weight that find_weight has already returned, since the right depends on who created it.
// The words in to_do go to the log, while the client only learns that it is not authorized.
Result<void, CommonWebError> require_right(const SessionUserRecord& user, const RetrievedModelWeight& weight,
                                           std::string_view to_do) {
  if (is_creator(user, weight) || user.permissions.can_ban_users) return {};
  log_warn("user is not allowed to {}: {}", to_do, user.user_token);
  return fail(CommonWebError::NotAuthorized);
}

// ---- Reading ----

struct GetWeightResponse {
  // The order of these members is the order of the keys in the JSON, and a test compares the whole
  // body, so moving a member changes the response.
  bool success = true;
  ModelWeightToken weight_token;
  std::string title;
  WeightsType weight_type;
  WeightsCategory weight_category;
  std::string description_markdown, description_rendered_html;
  std::optional<std::string> maybe_ietf_language_tag, maybe_ietf_primary_language_subtag;
  UserDetailsLight creator;
  Visibility creator_set_visibility;
  // Flattened puts file_size_bytes and file_checksum_sha2 straight into the outer object, with no
  // "file" key around them. The cover below works the same way.
  reflect::Flattened<WeightFile> file;
  std::optional<std::string> maybe_url_slug;
  reflect::Flattened<WeightCover> cover;
  bool is_featured;
  SimpleEntityStats stats;
  uint32_t usage_count, version;
  DateTime created_at, updated_at;
};

// A session is optional here, unlike in the handlers that change a weight. The lookup comes before
// the check for privacy, so a signed-out visitor gets 404 for a deleted weight and 401 for a
// private one.
Result<GetWeightResponse, CommonWebError> get_weight(Call& call, PathToken<ModelWeightToken> token) {
  auto user = TRY(find_user_session(call));
  auto weight = TRY(find_weight(call, token, user));
  // Only Private closes a weight. A hidden one is still returned to whoever asks for it by token.
  if (weight.source.creator_set_visibility == Visibility::Private) {
    if (!user) {
      log_warn("not logged in");
      return fail(CommonWebError::NotAuthorized);
    }
    TRY(require_right(*user, weight, "view this weight"));
  }
  // Designated initializers must follow the order of the members in the struct. Leaving out
  // success keeps its default of true.
  return GetWeightResponse{.weight_token = weight.title.token,
                           .title = weight.title.title,
                           .weight_type = weight.title.weights_type,
                           .weight_category = weight.title.weights_category,
                           .description_markdown = weight.title.maybe_description_markdown.value_or(""),
                           .description_rendered_html = weight.title.maybe_description_rendered_html.value_or(""),
                           .maybe_ietf_language_tag = weight.maybe_ietf_language_tag,
                           .maybe_ietf_primary_language_subtag = weight.maybe_ietf_primary_language_subtag,
                           .creator = weight_creator(weight),
                           .creator_set_visibility = weight.source.creator_set_visibility,
                           .file = weight_file(weight),
                           .maybe_url_slug = title_to_url_slug(weight.title.title),
                           .cover = weight_cover(weight, call.server.media_host),
                           .is_featured = weight.is_featured,
                           .stats = entity_stats(weight.stats),
                           .usage_count = weight_usage_count(weight),
                           .version = weight.times.version,
                           .created_at = weight.times.created_at,
                           .updated_at = weight.times.updated_at};
}

// ---- Editing ----

struct UpdateWeightRequest {
  // An absent field leaves the stored value alone. This differs from a field that is present but
  // blank, such as a cover token of " ", which clears the cover.
  std::optional<std::string> title, description_markdown;
  std::optional<MediaFileToken> cover_image_media_file_token;
  std::optional<std::string> language_tag;
  std::optional<Visibility> visibility;
};

// Returns nullopt for a blank token, which removes the cover.
Result<std::optional<MediaFileToken>, CommonWebError> checked_cover_image(const Call& call,
                                                                          std::optional<MediaFileToken> token,
                                                                          CommonWebError when_missing,
                                                                          std::string when_no_image) {
  // Returning nullopt here is a success, not a failure. The cover endpoint also gets here when its
  // request has null for the token.
  if (!empty_media_file_token_to_null(token)) return std::nullopt;
  auto file = TRY(log_failure(LogLevel::Warn, "Error looking up media file",
                              mysql_queries::get_media_file(call.server.mysql, *token, false)));
  // The caller picks the error: an edit answers 400 for an unknown media file, but the cover
  // endpoint answers 404.
  if (!file) {
    log_warn("Media file not found: {}", *token);
    return fail(std::move(when_missing));
  }
  if (!can_be_cover_image(file->media_type)) return fail(CommonWebError::bad_input(std::move(when_no_image)));
  return file->token;
}

// A type must be in this list before an edit may set its language. RvcV2 is accepted, while an
// SDXL weight gets 400 for a tag such as "en".
bool has_language(WeightsType type) {
  using enum WeightsType;
  constexpr WeightsType voices[] = {HifiganTt2, RvcV2, SoVitsSvc, Tt2, VallE, GptSoVits};
  return std::ranges::count(voices, type) > 0;
}

// Collects the changes without writing anything, so a refusal at a late field also drops the
// earlier ones. The first bad field decides the message: a title with a slur together with a
// missing cover image reports the title.
Result<mysql_queries::ModelWeightChanges, CommonWebError> checked_changes(const Call& call, WeightsType type,
                                                                          const UpdateWeightRequest& request) {
  mysql_queries::ModelWeightChanges changes{.visibility = request.visibility};
  if (request.title) {
    if (contains_slurs(*request.title)) return fail(CommonWebError::bad_input("Title contains slurs"));
    changes.title = trim(*request.title);
  }
  if (request.cover_image_media_file_token) {
    auto when_missing = CommonWebError::bad_input("Media file does not exist");
    // The value is optional twice over. emplace marks the cover as changed even if the checked
    // token is nullopt, which is how a blank token sets the column to null instead of leaving it
    // untouched.
    changes.cover_image.emplace(TRY(
        checked_cover_image(call, request.cover_image_media_file_token, when_missing, "Media file is the wrong type")));
  }
  if (const auto& description = request.description_markdown) {
    if (contains_slurs(*description)) return fail(CommonWebError::bad_input("Description contains slurs"));
    // The Markdown and its HTML must change together and come from the same trimmed text, because
    // get_weight returns both as stored and renders nothing itself.
    changes.description_markdown = trim(*description);
    changes.description_rendered_html = simple_markdown_to_html(trim(*description));
  }
  if (!request.language_tag) return changes;
  if (!has_language(type)) return fail(CommonWebError::bad_input("Language tag is not applicable to this model type"));
  // A tag without a canonical form is left out of the changes and not refused. For example, "tlh"
  // sent along with a new cover saves the cover and keeps the old language.
  if (auto language = get_canonicalized_language_tag_for_model(trim(*request.language_tag))) {
    // Both columns come from one parsed tag, so they stay in agreement: " PT-br " gives "pt-BR"
    // here and "pt" below.
    changes.ietf_language_tag = language->text;
    changes.ietf_primary_language_subtag = language->primary_language;
  }
  return changes;
}

// Rights are checked before the contents of the request, so a stranger gets 401 whatever the body
// says. The type that decides about languages is taken from the stored weight, never from the
// request.
SimpleResult update_weight(Call& call, PathToken<ModelWeightToken> token, UpdateWeightRequest request) {
  auto user = TRY(require_user_session_extended(call));
  auto weight = TRY(find_weight(call, token, user));
  TRY(require_right(user, weight, "edit this weight"));
  auto changes = TRY(checked_changes(call, weight.title.weights_type, request));
  auto updated = mysql_queries::update_weights(call.server.mysql, token, changes);
  if (updated) return SimpleGenericJsonSuccess{};
  log_warn("Update Weight DB error: {}", updated.error().debug());
  return fail(updated.error());
}

struct SetModelWeightCoverImageRequest {
  // Null or blank removes the cover. In UpdateWeightRequest, by contrast, a missing token means no
  // change.
  std::optional<MediaFileToken> cover_image_media_file_token;
};

SimpleResult set_model_weight_cover_image(Call& call, PathToken<ModelWeightToken> token,
                                          SetModelWeightCoverImageRequest request) {
  auto user = TRY(require_user_session_even_if_banned(call));
  auto weight = TRY(find_weight(call, token, user, {"Error looking up model_weights ", "Model weight not found"}));
  TRY(require_right(user, weight, "edit this media_file"));
  // The result may be nullopt, and it goes to the query as it is, to clear the column.
  auto cover_image = TRY(checked_cover_image(call, request.cover_image_media_file_token, CommonWebError::NotFound,
                                             "Invalid media file token."));
  TRY(log_failure(LogLevel::Warn, "Update MediaFile DB error",
                  mysql_queries::set_model_weight_cover_image(call.server.mysql, token, cover_image)));
  return SimpleGenericJsonSuccess{};
}

// ---- Deletion, which only moderators can undo, because the creator no longer finds the weight ----

struct DeleteWeightRequest {
  // False asks for the weight to be restored.
  bool set_delete;
  bool as_mod;  // only matters if a moderator is also the creator
};

// Picks one of four queries and checks no rights itself, so require_right has to come first.
// Deletions by a creator and by a moderator are recorded in separate columns, and one weight can
// carry both marks.
Result<void, DatabaseError> set_deleted(Transactor db, const SessionUserRecord& user,
                                        const RetrievedModelWeight& weight, const DeleteWeightRequest& request) {
  const auto& token = weight.title.token;
  bool by_moderator = user.permissions.can_ban_users;
  // A creator who is no moderator gets here only with a weight that is not deleted, as find_weight
  // returns no other. The moderator's query clears both marks.
  if (!request.set_delete)
    return by_moderator ? mysql_queries::undelete_weights_as_mod(db, token)
                        : mysql_queries::undelete_weights_as_user(db, token);
  // A moderator deleting someone else's weight acts as moderator even if as_mod is false. For the
  // moderator's own weight, as_mod true sets the moderator's mark and false sets the creator's.
  // For everyone else as_mod has no effect.
  if (by_moderator && (request.as_mod || !is_creator(user, weight)))
    return mysql_queries::delete_weights_as_mod(db, token);
  return mysql_queries::delete_weights_as_user(db, token);
}

SimpleResult delete_weight(Call& call, PathToken<ModelWeightToken> token, DeleteWeightRequest request) {
  auto user = TRY(require_user_session_even_if_banned(call));
  auto weight = TRY(find_weight(call, token, user));
  TRY(require_right(user, weight, "delete this weight"));
  TRY(log_failure(LogLevel::Warn, "Update weight mod approval status DB error",
                  set_deleted(call.server.mysql, user, weight, request)));
  return SimpleGenericJsonSuccess{};
}

}  // namespace

// These four functions are all that other source files can link to, since everything above sits in
// the unnamed namespace.
http::Response get_weight_handler(Call& call) { return answer(call, get_weight); }
http::Response update_weight_handler(Call& call) { return answer(call, update_weight); }
http::Response set_model_weight_cover_image_handler(Call& call) { return answer(call, set_model_weight_cover_image); }
http::Response delete_weight_handler(Call& call) { return answer(call, delete_weight); }
