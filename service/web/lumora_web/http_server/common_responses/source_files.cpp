/*
 * Removes references to private or deleted source files from responses, unless the viewer may see
 * them. The second overload gathers the sources of media file results, each with a callback that
 * clears the field in the result, and the first decides which callbacks to run. So results are
 * changed in place, and must stay alive until the callbacks have run.
 */
#include "service/web/lumora_web/http_server/common_responses/source_files.h"

#include "schema/database/mysql_queries/strip_trailing_spaces.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::MediaFileCreatorTokens;

Result<void, CommonWebError> hide_private_sources(const Call& call, const std::vector<SourceFile>& sources) {
  std::vector<MediaFileToken> tokens;
  for (const auto& source : sources) tokens.push_back(source.token);
  std::map<MediaFileToken, MediaFileCreatorTokens> creators;
  for (auto& file : TRY(mysql_queries::find_private_or_deleted_files(call.server.mysql, tokens)))
    creators.emplace(std::move(file.token), std::move(file.creator));
  if (creators.empty()) return {};

  auto user = find_viewer(call).value_or(std::nullopt);  // some endpoints accept invalid cookies, too
  if (user && sees_private_files(*user)) return {};
  auto visitor = call.server.visitor_cookies.get_avt_token_from_request(call.request);
  auto is_caller = [&](const MediaFileCreatorTokens& creator) {
    const auto& [creator_user, creator_visitor] = creator;
    // A file with a user as its creator is matched by account alone, even if the visitor cookie
    // fits. Two absent values don't match.
    return creator_user ? user && user->user_token == creator_user : visitor && visitor == creator_visitor;
  };
  for (const auto& source : sources) {
    // The database ignores trailing blanks, so a source token may have some that the key in
    // creators lacks.
    auto creator = creators.find(MediaFileToken(mysql_queries::strip_trailing_spaces(source.token.text)));
    // Whoever made the result keeps seeing its source, even if the source belongs to somebody
    // else.
    if (creator != creators.end() && !is_caller(creator->second) && !is_caller(source.result_creator)) source.hide();
  }
  return {};
}

Result<void, CommonWebError> hide_private_sources(const Call& call, std::span<mysql_queries::MediaFile> results) {
  std::vector<SourceFile> sources;
  for (auto& result : results) {
    MediaFileCreatorTokens creator{result.creator.maybe_creator_user_token,
                                   result.maybe_creator_anonymous_visitor_token};
    auto add = [&](const std::optional<MediaFileToken>& source, auto& shown) {
      if (source) sources.push_back({*source, creator, [&shown] { shown.reset(); }});
    };
    add(result.maybe_scene_source_media_file_token, result.maybe_scene_source_media_file_token);
    auto& info = result.extra_media_file_info;
    // Either source can hide the whole info. If both do, the second reset() changes nothing.
    if (auto* portrait = info ? std::get_if<mysql_queries::LivePortraitVideoExtraInfo>(&*info) : nullptr) {
      add(portrait->p, info);
      add(portrait->d, info);
    }
  }
  return hide_private_sources(call, sources);
}
