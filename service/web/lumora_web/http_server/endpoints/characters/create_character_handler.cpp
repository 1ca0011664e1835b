// Creates a character from one image at the partner site. The character stays pending here until a worker sees that the
// site has finished it.
#include "api_clients/vezero_web_client/requests.h"
#include "lib/deprecated/http_server_common/request.h"
#include "lib/log/log.h"
#include "lib/text/text.h"
#include "schema/database/mysql_queries/queries/characters/characters.h"
#include "schema/database/mysql_queries/queries/generic_inference/insert_jobs.h"
#include "service/web/lumora_web/http_server/common_responses/media_lookups.h"
#include "service/web/lumora_web/http_server/endpoints/characters/character_texts.h"
#include "service/web/lumora_web/http_server/endpoints/generate/vezero_uploads.h"
#include "service/web/lumora_web/http_server/session/guards.h"
#include "service/web/lumora_web/http_server/validations/texts.h"
#include "service/web/lumora_web/http_server/web_utils/idempotency.h"
#include "service/web/lumora_web/http_server/web_utils/logged_transaction.h"
#include "service/web/lumora_web/http_server/web_utils/unpaid_fetch.h"
#include "service/web/lumora_web/state/server_state.h"

using mysql_queries::NewCharacter;

namespace {

struct CreateCharacterRequest {
  std::string uuid_idempotency_token;
  CommonModelType model;  // ignored, because all characters are for the same models
  MediaFileToken image_media_token;
  std::string character_name;
  std::optional<std::string> character_description;
};

struct CreateCharacterResponse {
  bool success = true;
  InferenceJobToken inference_job_token;
};

Result<CharacterResponseJson, CommonWebError> create_at_partner(const VezeroWebClient& client,
                                                                const NewCharacter& character,
                                                                const std::string& image_url) {
  auto copy = TRY(copy_to_vezero(client, image_url, "Vezero"));
  log_info("Uploaded image to Vezero: {}", copy);
  auto made = generate_character(client, character.character_name, character.maybe_description.value_or(""), {copy});
  if (made)
    log_info("Vezero character created: id={}, character_id={}, name={}", made->id, made->character_id, made->name);
  else log_error("Error calling Vezero generate_character: {}", made.error().debug());
  return made;
}

Result<void, CommonWebError> write_rows(mysql::Transaction& transaction, const NewCharacter& character,
                                        const mysql_queries::InsertProviderJobArgs& job) {
  log_info("Created pending character: {}", TRY(mysql_queries::create_pending_character(transaction, character)));
  auto inserted =
      mysql_queries::insert_generic_inference_job_for_vezero_web_character_with_apriori_job_token(transaction, job);
  if (!inserted) {
    log_error("Error inserting inference job: {}", inserted.error().debug());
    return fail(inserted.error());
  }
  log_info("Created inference job: {}", job.token);
  return {};
}

Result<CreateCharacterResponse, CommonWebError> create_character(Call& call, CreateCharacterRequest request) {
  constexpr size_t longest_name = 255;  // bytes
  auto& server = call.server;
  auto user = TRY(require_api_or_web_session(call));
  TRY(validate_idempotency_token_format(request.uuid_idempotency_token));
  NewCharacter character{.character_name = std::string(truncate_bytes(request.character_name, longest_name)),
                         .maybe_original_upload_media_token = request.image_media_token,
                         .maybe_creator_user_token = user.user_token,
                         .creator_ip_address = get_request_ip(call.request),
                         .maybe_generic_inference_job_token = InferenceJobToken::generate()};
  if (request.character_description) character.maybe_description = trim(*request.character_description);
  TRY(check_description_length(character.maybe_description));
  auto urls = TRY(lookup_image_urls_as_map(server.mysql, server.media_host, {request.image_media_token}));
  auto fetch = TRY(begin_unpaid_fetch());
  if (!spend_idempotency_token(server.mysql, request.uuid_idempotency_token))
    return fail(CommonWebError::bad_input("repeated idempotency token"));

  auto made = TRY(
      create_at_partner(server.vezero.client(VezeroAccount::Regular), character, urls.at(request.image_media_token)));
  character.vezero_character_id = made.character_id;
  character.vezero_character_name = made.name;
  mysql_queries::InsertProviderJobArgs job{.uuid_idempotency_token = request.uuid_idempotency_token,
                                           .token = *character.maybe_generic_inference_job_token,
                                           .maybe_external_third_party_id = made.character_id,
                                           .creator_ip_address = character.creator_ip_address,
                                           .maybe_creator_user_token = user.user_token,
                                           .maybe_creator_anonymous_visitor_token = user.maybe_avt_token,
                                           .creator_set_visibility = Visibility::Hidden};
  TRY(logged_transaction(server.mysql,
                         [&](mysql::Transaction& transaction) { return write_rows(transaction, character, job); }));
  return CreateCharacterResponse{.inference_job_token = job.token};
}

}  // namespace

http::Response create_character_handler(Call& call) { return answer(call, create_character); }
