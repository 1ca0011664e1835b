#include "api_clients/zentile/zentile_router/orders/vezero_order.h"

#include <cmath>
#include <fstream>

#include "api_clients/zentile/zentile_router/input_media.h"
#include "api_clients/zentile/zentile_router/orders/order.h"
#include "lib/log/log.h"
#include "lib/text/text.h"
#include "lib/url_utils/extension.h"

namespace zentile_router {
namespace {

using Path = std::filesystem::path;
constexpr std::string_view provider_name = "VezeroWeb";

std::string upload_extension(const std::string& url, const Path* copy) {
  if (auto extension = extract_extension_from_url_str(url)) return *extension;
  auto extension = copy ? copy->extension().string() : "";
  return extension.size() > 1 ? to_ascii_lower(extension.substr(1)) : "jpg";
}

bool can_reuse(const Path& copy, const std::string& url) {
  if (std::ifstream(copy)) {
    log_info("Reusing predownloaded file for vezero upload: {}", url);
    return true;
  }
  log_warn("Failed to read predownloaded file {} ({}); re-downloading {}", quoted_text(copy.string()),
           std::generic_category().message(errno), url);
  return false;
}

// Copies media to Vezero, one after the other.
class Uploader {
 public:
  Uploader(const VezeroWebClient& client, const DraftContext& context) : client_(client), context_(context) {}

  RouterResult<std::optional<std::string>> upload(const std::optional<MediaRef>& medium) const {
    if (!medium) return std::nullopt;
    return TRY(upload_to_vezero_web(TRY(source_url(*medium, context_.media_urls))));
  }

  RouterResult<VezeroUrls> upload(const std::optional<MediaListRef>& media) const {
    VezeroUrls urls;
    for (const auto& medium : entries_of(media)) urls.push_back(TRY(source_url(medium, context_.media_urls)));
    for (auto& url : urls) url = TRY(upload_to_vezero_web(url));
    return urls;
  }

 private:
  RouterResult<std::string> upload_to_vezero_web(const std::string& url) const {
    auto found = context_.predownloaded_files.find(url);
    const Path* copy = found == context_.predownloaded_files.end() ? nullptr : &found->second;
    auto extension = upload_extension(url, copy);
    if (copy && can_reuse(*copy, url)) return upload_as(extension, *copy);
    auto file = TRY(download_file(url));
    return upload_as(extension, file.path());
  }

  RouterResult<std::string> upload_as(std::string_view extension, const Path& file) const {
    auto place = TRY(from_provider(provider_name, prepare_file_upload(client_, extension)));
    return from_provider(provider_name, upload_file(client_.host, place.upload_url, file));
  }

  const VezeroWebClient& client_;
  const DraftContext& context_;
};

RouterResult<std::optional<std::vector<std::string>>> resolve_character_tokens(
    const std::optional<std::vector<CharacterToken>>& tokens, const DraftContext& context) {
  if (!tokens || tokens->empty()) return std::nullopt;
  std::vector<std::string> ids;
  for (const auto& token : *tokens) {
    auto found = context.vezero_character_ids.find(token);
    if (found == context.vezero_character_ids.end())
      return impossible_order(
          fmt::format("Character token '{}' was not found, or its character isn't ready yet", token));
    ids.push_back(found->second);
  }
  return ids;
}

class VezeroOrder : public Order {
 public:
  VezeroOrder(std::string description, VezeroInputs inputs, SubmitToVezero submit,
              std::optional<std::string> second_time_refusal, CheckForVezero check)
      : description_(std::move(description)),
        inputs_(std::move(inputs)),
        submit_(std::move(submit)),
        second_time_refusal_(std::move(second_time_refusal)),
        check_(std::move(check)) {
    if (inputs_ == VezeroInputs{}) media_.emplace();
  }

  std::string debug() const override { return fmt::format("{}, {}", description_, debug_in_full(inputs_)); }

  RouterResult<void> check(const DraftContext& context) const override {
    TRY(resolve_character_tokens(inputs_.characters, context));
    return check_ ? check_() : RouterResult<void>();
  }

  RouterResult<void> finalize(const RouterClient& client, const DraftContext& context) override {
    if (media_ && !second_time_refusal_) return {};
    Uploader uploader(*TRY(require_account(client.vezero_web, RouterProvider::VezeroWeb)), context);
    if (second_time_refusal_ && was_tried_) return invalid_input(*second_time_refusal_);
    was_tried_ = true;
    VezeroMedia media;
    media.start_frame = TRY(uploader.upload(inputs_.start_frame));
    media.end_frame = TRY(uploader.upload(inputs_.end_frame));
    media.images = TRY(uploader.upload(inputs_.images));
    media.videos = TRY(uploader.upload(inputs_.videos));
    media.audio = TRY(uploader.upload(inputs_.audio));
    media.character_ids = TRY(resolve_character_tokens(inputs_.characters, context));
    media_ = std::move(media);
    return {};
  }

  RouterResult<GenerationResponse> send(const RouterClient& client) const override {
    const auto& vezero = *TRY(require_account(client.vezero_web, RouterProvider::VezeroWeb));
    if (!media_) return still_a_draft();
    auto task = TRY(from_provider(provider_name, submit_(vezero, *media_)));
    return GenerationResponse{.provider = RouterProvider::VezeroWeb,
                              .id = task.order_id,
                              .all_ids = task.order_ids.value_or(std::vector<std::string>()),
                              .task_id = task.task_id,
                              .task_ids = task.task_ids.value_or(std::vector<std::string>())};
  }

 private:
  std::string description_;
  VezeroInputs inputs_;
  SubmitToVezero submit_;
  std::optional<std::string> second_time_refusal_;
  CheckForVezero check_;
  bool was_tried_ = false;
  std::optional<VezeroMedia> media_;  // absent while this is a draft
};

}  // namespace

GenerationRequest vezero_request(std::string description, VezeroCostAmount cost, VezeroInputs inputs,
                                 SubmitToVezero submit, std::optional<std::string> second_time_refusal,
                                 CheckForVezero check) {
  drop_empty_lists(inputs.images, inputs.videos, inputs.audio, inputs.characters);
  return {RouterProvider::VezeroWeb,
          {std::llround(cost.vezero_credits), cost.usd_cents_ceil},
          std::make_shared<VezeroOrder>(std::move(description), std::move(inputs), std::move(submit),
                                        std::move(second_time_refusal), std::move(check))};
}

}  // namespace zentile_router
