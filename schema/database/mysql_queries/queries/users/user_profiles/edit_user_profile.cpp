/*
 * Builds the update of a user's profile for two kinds of editor. Both go through edit_profile,
 * which writes the text and links, and the account holder's variant appends assignments of its own
 * with their values. The finished list goes to update_user.
 */
#include "schema/database/mysql_queries/queries/users/user/update/update_user.h"
#include "schema/database/mysql_queries/queries/users/user_profiles/user_profiles.h"

namespace mysql_queries {

// The values are bound after those for the text and links, so they must be in the order of the
// placeholders in more_assignments.
template <class... Values>
static Result<void, DatabaseError> edit_profile(Transactor db, const UserToken& user, const ProfileEdit& edit,
                                                std::string_view more_assignments, const Values&... values) {
  const auto& [text, links] = edit;
  // An absent text binds NULL, and COALESCE then keeps the stored column. Links are assigned
  // directly, so NULL clears them. The extra assignments follow the last placeholder without a
  // separator, so they must be empty or begin with a comma.
  auto assignments = fmt::format(R"(
        profile_markdown = COALESCE(?, profile_markdown),
        profile_rendered_html = COALESCE(?, profile_rendered_html),
        discord_username = ?,
        twitter_username = ?,
        twitch_username = ?,
        github_username = ?,
        cashapp_username = ?,
        website_url = ?{})",
                                 more_assignments);
  return update_user(db, user, assignments, text ? std::optional(text->markdown) : std::nullopt,
                     text ? std::optional(text->rendered_html) : std::nullopt, links.discord_username,
                     links.twitter_username, links.twitch_username, links.github_username, links.cashapp_username,
                     links.website_url, values...);
}

Result<void, DatabaseError> edit_user_profile_as_mod(Transactor db, const UserToken& user, const ProfileEdit& edit) {
  // A moderator's edit leaves the user's visibility settings and last IP address as they are.
  return edit_profile(db, user, edit, "");
}

Result<void, DatabaseError> edit_user_profile_as_account_holder(Transactor db, const UserToken& user,
                                                                const ProfileEdit& edit, Visibility tts_results,
                                                                Visibility w2l_results, std::string_view ip_address) {
  return edit_profile(db, user, edit, R"(,
        preferred_tts_result_visibility = ?,
        preferred_w2l_result_visibility = ?,
        ip_address_last_update = ?)",
                      tts_results, w2l_results, ip_address);
}

}  // namespace mysql_queries
