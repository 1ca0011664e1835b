// Vocoders are public, whatever visibility their creators chose. Staff see more details, and deleted vocoders, too.
#include "schema/database/mysql_queries/log_failure.h"
#include "schema/database/mysql_queries/queries/vocoder/vocoder_models.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::log_failure;

namespace {

// A caller without a session counts as a member of the public, which gives false. An error in the
// lookup is passed on instead, so a session that can't be read fails even these public requests.
Result<bool, CommonWebError> is_asked_by_staff(const Call& call) {
  auto user = TRY(find_user_session(call));
  return user && user->permissions.can_ban_users;
}

struct VocoderCreator {
  std::string creator_user_token, creator_username, creator_display_name, creator_gravatar_hash;

  // Takes any row with these four fields, so the single vocoder and the list share it. The values
  // are assigned by position and all end up as strings, so the compiler wouldn't notice if two of
  // them were swapped.
  static VocoderCreator of(const auto& row) {
    return {row.creator_user_token, row.creator_username, row.creator_display_name, row.creator_gravatar_hash};
  }
};

struct VocoderListItemModFields {
  bool is_mod_disabled_from_public_use, is_mod_disabled_from_author_use, is_mod_author_editing_locked;
  std::optional<DateTime> user_deleted_at, mod_deleted_at;

  static VocoderListItemModFields of(const auto& row) {
    // Also filled by position: three flags, then two dates, in the order of the fields above. Keep
    // both orders the same, since a swap within either group would still compile.
    return {row.is_mod_disabled_from_public_use, row.is_mod_disabled_from_author_use, row.is_mod_author_editing_locked,
            row.user_deleted_at, row.mod_deleted_at};
  }
};

// Adds the creator's ban and IP addresses to the fields that staff see in the list. Only
// get_vocoder returns them. The shared part is flattened, so clients find all of these fields on
// one level.
struct VocoderModFields {
  bool creator_is_banned;
  std::string creator_ip_address_creation, creator_ip_address_last_update;
  reflect::Flattened<VocoderListItemModFields> state;
};

struct Vocoder {
  std::string vocoder_token;
  VocoderType vocoder_type;
  std::string title, description_markdown, description_rendered_html;
  bool is_staff_recommended;
  reflect::Flattened<VocoderCreator> creator;
  Visibility creator_set_visibility;
  DateTime created_at, updated_at;
  // Stays empty for the public, and OmitEmpty then leaves it out of the JSON. A field that only
  // staff may see belongs in there, not next to the others.
  reflect::OmitEmpty<VocoderModFields> moderator_fields;
};

struct GetVocoderSuccessResponse {
  bool success = true;
  Vocoder vocoder;
};

Result<GetVocoderSuccessResponse, CommonWebError> get_vocoder(Call& call, PathValue<std::string> token) {
  bool is_staff = TRY(is_asked_by_staff(call));
  // The query is told whether staff are asking, as that decides whether a deleted vocoder may be
  // found. If there is no row, the answer is 404, without saying why.
  auto row = TRY(log_failure(LogLevel::Warn, "query error",
                             mysql_queries::get_vocoder_model_by_token(call.server.mysql, *token, is_staff)));
  if (!row) return fail(CommonWebError::NotFound);
  Vocoder vocoder{.vocoder_token = row->vocoder_token,
                  .vocoder_type = row->vocoder_type,
                  .title = row->title,
                  .description_markdown = row->description_markdown,
                  .description_rendered_html = row->description_rendered_html,
                  .is_staff_recommended = row->is_staff_recommended,
                  .creator = VocoderCreator::of(*row),
                  .creator_set_visibility = row->creator_set_visibility,
                  .created_at = row->created_at,
                  .updated_at = row->updated_at};
  // The only place that copies the IP addresses into the response, so this condition is what keeps
  // them from the public.
  if (is_staff)
    vocoder.moderator_fields =
        VocoderModFields{row->creator_is_banned, row->creator_ip_address_creation, row->creator_ip_address_last_update,
                         VocoderListItemModFields::of(*row)};
  return GetVocoderSuccessResponse{.vocoder = std::move(vocoder)};
}

// A shorter form of Vocoder for the list: it has no description and no visibility, and its
// moderator fields lack the ban and the IP addresses.
struct VocoderListItem {
  std::string vocoder_token;
  VocoderType vocoder_type;
  std::string title;
  bool is_staff_recommended;
  reflect::Flattened<VocoderCreator> creator;
  DateTime created_at, updated_at;
  reflect::OmitEmpty<VocoderListItemModFields> moderator_fields;
};

struct ListVocodersSuccessResponse {
  bool success = true;
  std::vector<VocoderListItem> vocoders;
};

// Unlike get_vocoder, this doesn't tell the query who is asking, so everyone gets the same
// vocoders. For staff only the moderator fields are added.
Result<ListVocodersSuccessResponse, CommonWebError> list_vocoders(Call& call) {
  bool is_staff = TRY(is_asked_by_staff(call));
  auto rows = TRY(
      log_failure(LogLevel::Warn, "vocoder list query error", mysql_queries::list_vocoder_models(call.server.mysql)));
  ListVocodersSuccessResponse response;
  for (const auto& row : rows) {
    // Filled by position, so the values must follow the order of the fields in VocoderListItem.
    // The moderator fields come last there and can be left out here.
    response.vocoders.push_back({row.vocoder_token, row.vocoder_type, row.title, row.is_staff_recommended,
                                 VocoderCreator::of(row), row.created_at, row.updated_at});
    // back() is the item that was just added, so this must directly follow the push_back.
    if (is_staff) response.vocoders.back().moderator_fields = VocoderListItemModFields::of(row);
  }
  return response;
}

}  // namespace

http::Response get_vocoder_handler(Call& call) { return answer(call, get_vocoder); }
http::Response list_vocoders_handler(Call& call) { return answer(call, list_vocoders); }
