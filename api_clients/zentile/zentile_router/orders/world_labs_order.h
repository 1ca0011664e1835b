#pragma once
// World Labs fetches nothing itself: a world of images or of a video is a draft until they are its media assets.
#include "api_clients/worldlabs_api_client/worldlabs_api_client.h"
#include "api_clients/zentile/zentile_router/router.h"

namespace zentile_router {

struct WorldLabsSplatDraft {
  WorldLabsModel model;
  WorldLabsInputKind input;
  std::vector<MediaRef> media;  // as many as the input takes
  std::optional<std::string> text_prompt;
  std::optional<bool> disable_recaption;
};

GenerationRequest world_labs_request(WorldLabsSplatDraft draft);

}  // namespace zentile_router
