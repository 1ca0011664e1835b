#pragma once
// Calls to the partner site Vezero, which generates videos, images and music. It has no API, so we send the same
// requests as its own pages. The tasks that can be ordered are in video_tasks.h, wan_tasks.h, image_tasks.h and
// audio_tasks.h.
#include <filesystem>

#include "api_clients/provider_settings.h"
#include "api_clients/vezero_web_client/vezero_web_error.h"
#include "lib/reflect/type.h"

// Returns the site that VEZERO_CUSTOM_API_HOST and VEZERO_CUSTOM_CDN_HOST name. If one of them isn't set, returns a
// site that can't be reached.
VezeroHost resolve_host();

struct TaskResponseJson {
  std::string task_id, order_id;
  std::optional<std::vector<std::string>> task_ids, order_ids;  // one per result of a batch
  bool violation_warning = false;
  static constexpr reflect::Spelling spellings[] = {{"task_id", "taskId"},
                                                    {"order_id", "orderId"},
                                                    {"task_ids", "taskIds"},
                                                    {"order_ids", "orderIds"},
                                                    {"violation_warning", "violationWarning"}};
};
using VezeroTaskResult = Result<TaskResponseJson, VezeroWebError>;

// Returns the body of a request that orders a task. `api_params` must be JSON.
std::string task_body(std::string_view business_type, std::string api_params);
enum class OnViolationWarning : uint8_t { Fail, GoOn };
VezeroTaskResult send_run_task_request(const VezeroWebClient& client, std::string body,
                                       OnViolationWarning on_warning = OnViolationWarning::Fail);
VezeroTaskResult workflow_run_task_custom(const VezeroWebClient& client, std::string_view business_type,
                                          std::string api_params);

// A task can only refer to files that are stored at Vezero. To upload a file, get a signed URL from
// prepare_file_upload() and pass it to upload_file(), which returns the file's public URL.
struct PreparedVezeroUpload {
  std::string upload_url, material_path;
};
Result<PreparedVezeroUpload, VezeroWebError> prepare_file_upload(const VezeroWebClient& client,
                                                                 std::string_view extension);  // without a dot
Result<std::string, VezeroWebError> upload_file(const VezeroHost& host, const std::string& upload_url,
                                                const std::filesystem::path& file);

struct CharacterResponseJson {
  uint64_t id;
  std::string name, created_at, character_id;
  static constexpr reflect::Spelling spellings[] = {{"created_at", "createdAt"}, {"character_id", "characterId"}};
};
Result<CharacterResponseJson, VezeroWebError> generate_character(const VezeroWebClient& client, const std::string& name,
                                                                 const std::string& description,
                                                                 const std::vector<std::string>& reference_image_urls);
Result<void, VezeroWebError> update_character(const VezeroWebClient& client, const std::string& character_id,
                                              const std::string& name, const std::string& description);
