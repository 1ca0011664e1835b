/*
 * Replaces a user's profile, either for its owner or for a caller who may edit the profiles of
 * others. The session comes first, then the profile is looked up by the name in the path, and both
 * together decide whether the caller is allowed and which of two queries stores the edit. Links
 * are cleaned by a table of rules, and the Markdown text is checked and rendered to HTML. Nothing
 * is written until all of these steps have succeeded, so a bad link also stops a change of the
 * text.
 */
#include "lib/deprecated/http_server_common/request.h"
#include "lib/log/log.h"
#include "lib/markdown/markdown.h"
#include "lib/text/slurs.h"
#include "lib/text/text.h"
#include "schema/database/mysql_queries/queries/users/user_profiles/user_profiles.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/http_server/validations/texts.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::ProfileLinks, mysql_queries::ProfileText;

namespace {

// Replaces the whole profile, so clients must send every value that is to stay. The only exception is the text, which
// stays if `profile_markdown` is missing. `display_name` and `patreon_username` are accepted, but ignored.
struct EditProfileRequest {
  std::optional<std::string> display_name, profile_markdown;
  std::optional<std::string> discord_username, twitter_username, twitch_username, patreon_username, github_username,
      cashapp_username, website_url;
  std::optional<Visibility> preferred_tts_result_visibility, preferred_w2l_result_visibility;
};

// Tells `clean_links` how to treat one link. The member pointer names the field, so a single loop
// can handle them all.
struct LinkRule {
  std::optional<std::string> ProfileLinks::* field;
  Result<void, InvalidInput> (*validate)(std::string_view text);
  char decoration = '\0';  // users may type it, but it isn't stored
};

// A new link needs a row here as well as an initializer in `clean_links`. Without the row, it
// would be stored untrimmed and unchecked.
constexpr LinkRule link_rules[] = {
    {&ProfileLinks::twitter_username, validate_profile_twitter_username, '@'},
    {&ProfileLinks::twitch_username, validate_profile_twitch_username},
    {&ProfileLinks::discord_username, validate_profile_discord_username},
    {&ProfileLinks::github_username, validate_profile_github_username},
    {&ProfileLinks::cashapp_username, validate_profile_cashapp_username, '$'},
    {&ProfileLinks::website_url, validate_profile_website_url},
};

Result<ProfileLinks, CommonWebError> clean_links(const EditProfileRequest& request) {
  ProfileLinks links{.discord_username = request.discord_username,
                     .twitter_username = request.twitter_username,
                     .twitch_username = request.twitch_username,
                     .github_username = request.github_username,
                     .cashapp_username = request.cashapp_username,
                     .website_url = request.website_url};
  for (const auto& [field, validate, decoration] : link_rules) {
    // A reference, so the trimming and erasing below change `links` itself.
    auto& link = links.*field;
    link = trim_or_empty(link);
    // An empty link isn't validated. It stays empty in the edit, which is how a user removes a
    // link.
    if (!link) continue;
    TRY(validate(*link));
    // Runs after the validation, so the validator sees the text as typed. "@foo" is stored as
    // "foo". All occurrences are erased, not just a leading one, and rules without a decoration
    // skip this step.
    if (decoration) std::erase(*link, decoration);
  }
  return links;
}

// An empty optional means that no text was sent and the stored one stays. An empty string is
// different: it gives a `ProfileText` and so replaces the stored text.
Result<std::optional<ProfileText>, CommonWebError> render(const std::optional<std::string>& markdown) {
  if (!markdown) return std::nullopt;
  if (contains_slurs(*markdown)) return fail(CommonWebError::bad_input("profile contains slurs"));
  std::string text(trim(*markdown));
  // Rendered from the trimmed text, so that the source and the HTML match. This must happen before
  // `text` is moved away.
  auto html = simple_markdown_to_html(text);
  return ProfileText{std::move(text), std::move(html)};
}

// Keeps two failures apart: the outer result tells whether the query worked, the inner optional
// whether such a user exists. Only the first is logged.
Result<UserToken, CommonWebError> find_profile(const mysql::Pool& mysql, const std::string& username) {
  auto profile = mysql_queries::get_user_profile_by_username(mysql, username);
  if (!profile) {
    log_warn("lookup error: {}", debug(profile.error()));
    return fail(CommonWebError(profile.error()));
  }
  if (!*profile) return fail(CommonWebError::NotFound);
  return (*profile)->profile.user_token;
}

Result<SimpleGenericJsonSuccess, CommonWebError> edit_profile(Call& call, PathValue<std::string> username,
                                                              EditProfileRequest request) {
  const auto& mysql = call.server.mysql;
  // Reads the session from the database. After a rename, the cached one may still have the old username, which another
  // user may have taken.
  auto caller = TRY(require_user_session_extended(call));
  auto user = TRY(find_profile(mysql, *username));
  // Callers with the permission to edit others still count as owners on their own profile, and
  // then take the owner's query below.
  bool is_owner = caller.username == *username && caller.user_token == user;
  if (!is_owner && !caller.permissions.can_edit_other_users_profiles) return fail(CommonWebError::NotAuthorized);

  auto links = TRY(clean_links(request));
  mysql_queries::ProfileEdit edit{.links = std::move(links)};
  edit.maybe_text = TRY(render(request.profile_markdown));
  // Only the owner's query receives the visibilities and the IP address, so a moderator's request
  // can't set them. A visibility that the owner leaves out becomes `Hidden`, as the request
  // replaces the whole profile.
  auto edited =
      is_owner ? mysql_queries::edit_user_profile_as_account_holder(
                     mysql, user, edit, request.preferred_tts_result_visibility.value_or(Visibility::Hidden),
                     request.preferred_w2l_result_visibility.value_or(Visibility::Hidden), get_request_ip(call.request))
               : mysql_queries::edit_user_profile_as_mod(mysql, user, edit);
  if (!edited) {
    log_warn("Profile edit DB error: {}", debug(edited.error()));
    return fail(CommonWebError(edited.error()));
  }
  call.server.session_checker.try_delete_session_cache(call.request);
  return SimpleGenericJsonSuccess{};
}

}  // namespace

http::Response edit_profile_handler(Call& call) { return answer(call, edit_profile); }
