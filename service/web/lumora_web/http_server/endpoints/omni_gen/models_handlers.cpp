#include "lib/log/log.h"
#include "service/web/lumora_web/configs/omni_gen/offered_models.h"
#include "service/web/lumora_web/http_server/answer.h"
#include "service/web/lumora_web/http_server/common_responses/common_web_error.h"
#include "service/web/lumora_web/state/server_state.h"

using VideoModels = OmniGenModelsResponse<OmniGenVideoModelDetails>;
using ImageModels = OmniGenModelsResponse<OmniGenImageModelDetails>;

static Result<UserSessionFeatureFlags, CommonWebError> features_of_caller(const Call& call) {
  auto user = call.server.session_checker.maybe_get_user_session(call.request);
  if (!user) {
    log_warn("Session checker error: {}", user.error().display());
    return fail(user.error());
  }
  return UserSessionFeatureFlags::from_optional_str(*user ? (*user)->maybe_feature_flags : std::nullopt);
}

static bool can_see_minimax(const UserSessionFeatureFlags& features) {
  return features.has_flag(UserFeatureFlag::Minimax) || features.has_flag(UserFeatureFlag::MinimaxP);
}

static void remove_models(VideoModels& offer, std::initializer_list<CommonVideoModel> models) {
  auto is_removed = [&](const auto& entry) { return std::ranges::count(models, entry.model) > 0; };
  std::erase_if(offer.models, is_removed);
  for (auto& provider : offer.providers) std::erase_if(provider.models, is_removed);
}

// QuickTime is the only other format, so there is nothing to choose without it.
static void remove_output_formats(VideoModels& offer) {
  for (auto& entry : offer.models) {
    entry.output_format_options.reset();
    entry.output_format_default.reset();
  }
}

// Feature flags only shorten the list. Users who know the names of the other models may order them.
static Result<VideoModels, CommonWebError> list_video_models(Call& call, Query<OmniGenModelsQuery>) {
  auto features = TRY(features_of_caller(call));
  VideoModels offer = OMNI_GEN_VIDEO_MODELS_AND_PROVIDERS;
  if (!can_see_minimax(features))
    remove_models(offer, {CommonVideoModel::MinimaxH3Turbo, CommonVideoModel::MinimaxH3Ultra});
  if (!features.can_use_quicktime()) remove_output_formats(offer);
  return offer;
}

static Result<ImageModels, CommonWebError> list_image_models(Call&, Query<OmniGenModelsQuery>) {
  return OMNI_GEN_IMAGE_MODELS_AND_PROVIDERS;
}

template <const auto& offer>
static Result<std::remove_cvref_t<decltype(offer)>, CommonWebError> list_models(Call&) {
  return offer;
}

http::Response omni_gen_video_models_handler(Call& call) { return answer(call, list_video_models); }
http::Response omni_gen_image_models_handler(Call& call) { return answer(call, list_image_models); }
http::Response omni_gen_audio_models_handler(Call& call) {
  return answer(call, list_models<OMNI_GEN_AUDIO_MODELS_AND_PROVIDERS>);
}
http::Response omni_gen_mesh_models_handler(Call& call) {
  return answer(call, list_models<OMNI_GEN_MESH_MODELS_AND_PROVIDERS>);
}
http::Response omni_gen_splat_models_handler(Call& call) {
  return answer(call, list_models<OMNI_GEN_SPLAT_MODELS_AND_PROVIDERS>);
}
