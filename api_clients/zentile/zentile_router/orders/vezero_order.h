#pragma once
// The partner site takes only media that lie on its own storage: a task with any is a draft until they are copied.
#include "api_clients/vezero_web_client/requests.h"
#include "api_clients/vezero_web_client/task_options.h"
#include "api_clients/zentile/zentile_router/router.h"

namespace zentile_router {

// In the order in which they are copied.
struct VezeroInputs {
  std::optional<MediaRef> start_frame, end_frame;
  std::optional<MediaListRef> images, videos, audio;
  std::optional<std::vector<CharacterToken>> characters;
  bool operator==(const VezeroInputs&) const = default;
};

// The same as the partner knows them.
struct VezeroMedia {
  std::optional<std::string> start_frame, end_frame;
  VezeroUrls images, videos, audio;
  std::optional<std::vector<std::string>> character_ids;
};

using SubmitToVezero = std::function<VezeroTaskResult(const VezeroWebClient&, const VezeroMedia&)>;
// What the client would refuse by itself, when the media have been copied.
using CheckForVezero = std::function<Result<void, VezeroWebError>()>;
// With a refusal for the second time, the draft is used up by the first attempt to finalize it, even by one that fails.
GenerationRequest vezero_request(std::string description, VezeroCostAmount cost, VezeroInputs inputs,
                                 SubmitToVezero submit, std::optional<std::string> second_time_refusal = {},
                                 CheckForVezero check = {});

// Of a task record of the client, which `complete` gives its media and sends.
template <class Task, class Complete>
GenerationRequest vezero_task(Task task, VezeroCostAmount cost, VezeroInputs inputs, Complete complete,
                              std::optional<std::string> second_time_refusal = {}, CheckForVezero check = {}) {
  return vezero_request(debug_in_full(task), cost, std::move(inputs), std::bind_front(complete, task),
                        std::move(second_time_refusal), std::move(check));
}

}  // namespace zentile_router
