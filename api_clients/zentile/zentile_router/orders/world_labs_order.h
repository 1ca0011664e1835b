#pragma once
// Orders for World Labs, which doesn't download media itself. An order with images or a video is a draft until they
// have been uploaded as media assets.
#include "api_clients/worldlabs_api_client/worldlabs_api_client.h"
#include "api_clients/zentile/zentile_router/router.h"

namespace zentile_router {

struct WorldLabsSplatDraft {
  WorldLabsModel model;
  WorldLabsInputKind input;
  std::vector<MediaRef> media;  // as many as `input` requires
  std::optional<std::string> text_prompt;
  std::optional<bool> disable_recaption;
};

GenerationRequest world_labs_request(WorldLabsSplatDraft draft);

}  // namespace zentile_router
