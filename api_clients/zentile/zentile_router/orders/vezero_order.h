#pragma once
// Orders for the partner site Vezero, which accepts only media in its own storage. An order with media is a draft until
// they have been copied there.
#include "api_clients/vezero_web_client/requests.h"
#include "api_clients/vezero_web_client/task_options.h"
#include "api_clients/zentile/zentile_router/router.h"

namespace zentile_router {

// The input media of an order, in the order in which they are copied.
struct VezeroInputs {
  std::optional<MediaRef> start_frame, end_frame;
  std::optional<MediaListRef> images, videos, audio;
  std::optional<std::vector<CharacterToken>> characters;
  bool operator==(const VezeroInputs&) const = default;
};

// The same media after they were copied, as Vezero identifies them.
struct VezeroMedia {
  std::optional<std::string> start_frame, end_frame;
  VezeroUrls images, videos, audio;
  std::optional<std::vector<std::string>> character_ids;
};

using SubmitToVezero = std::function<VezeroTaskResult(const VezeroWebClient&, const VezeroMedia&)>;
// Reports errors that the client would otherwise find only after the media have been copied.
using CheckForVezero = std::function<RouterResult<void>()>;
// Creates an order. If `second_time_refusal` is set, the draft can be finalized only once, even if that fails. Further
// attempts return this message.
GenerationRequest vezero_request(std::string description, VezeroCostAmount cost, VezeroInputs inputs,
                                 SubmitToVezero submit, std::optional<std::string> second_time_refusal = {},
                                 CheckForVezero check = {});

// Creates an order from a task record of Vezero's client. `complete` adds the copied media to the task and sends it.
template <class Task, class Complete>
GenerationRequest vezero_task(Task task, VezeroCostAmount cost, VezeroInputs inputs, Complete complete,
                              std::optional<std::string> second_time_refusal = {}, CheckForVezero check = {}) {
  return vezero_request(debug_in_full(task), cost, std::move(inputs), std::bind_front(complete, task),
                        std::move(second_time_refusal), std::move(check));
}

}  // namespace zentile_router
