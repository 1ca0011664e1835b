#include "api_clients/zentile/zentile_router/orders/world_labs_order.h"

#include "api_clients/zentile/zentile_router/input_media.h"
#include "api_clients/zentile/zentile_router/orders/order.h"
#include "lib/json/omit_empty.h"
#include "lib/text/text.h"

namespace zentile_router {
namespace {

using enum WorldLabsInputKind;

constexpr std::string_view provider_name = "WorldLabs";
constexpr std::chrono::seconds upload_timeout(120), generate_timeout(60);

// The usual extension and content type apply to files whose URL doesn't reveal them.
struct MediaAssetKind {
  std::string_view word, usual_extension, usual_content_type;
};
constexpr MediaAssetKind image_asset{"image", "png", "image/png"}, video_asset{"video", "mp4", "video/mp4"};

std::string extension_for_upload(std::string_view url, const MediaAssetKind& kind) {
  url = url.substr(0, url.find_first_of("?#"));
  size_t mark = url.find_last_of("/.");
  auto extension = mark != url.npos && url[mark] == '.' ? url.substr(mark + 1) : "";
  return to_ascii_lower(extension.empty() || extension.size() > 5 ? kind.usual_extension : extension);
}

std::string_view content_type_for(std::string_view extension, const MediaAssetKind& kind) {
  static constexpr std::pair<std::string_view, std::string_view> types[] = {
      {"jpg", "image/jpeg"},  {"jpeg", "image/jpeg"}, {"png", "image/png"},       {"gif", "image/gif"},
      {"webp", "image/webp"}, {"mp4", "video/mp4"},   {"mov", "video/quicktime"}, {"webm", "video/webm"}};
  for (auto [known, type] : types)
    if (known == extension) return type;
  return kind.usual_content_type;
}

RouterResult<ContentReference> upload_media_asset(const ProviderSettings& world_labs, const std::string& url,
                                                  const MediaAssetKind& kind) {
  auto file = TRY(download_file(url));
  auto extension = extension_for_upload(url, kind);
  auto place = TRY(from_provider(
      provider_name, prepare_upload(world_labs, "upload." + extension, std::string(kind.word), upload_timeout)));
  std::string content_type(content_type_for(extension, kind));
  TRY(from_provider(provider_name, upload_to_signed_url(place.upload_info, file.path(), content_type, upload_timeout)));
  return ContentReference::of_media_asset(place.media_asset.media_asset_id);
}

WorldPrompt prompt_of(const WorldLabsSplatDraft& draft, const std::vector<ContentReference>& assets) {
  WorldPrompt prompt{.text_prompt = omit_empty(draft.text_prompt),
                     .disable_recaption = omit_empty(draft.disable_recaption)};
  switch (draft.input) {
    case Text: break;
    case Image:
    case PanoramaImage:
      prompt.type = WorldPromptType::Image;
      prompt.image_prompt = assets.front();
      prompt.is_pano.emplace(draft.input == PanoramaImage);
      break;
    case MultiImage:
      prompt.type = WorldPromptType::MultiImage;
      prompt.multi_image_prompt.emplace();
      for (const auto& asset : assets) prompt.multi_image_prompt->push_back({asset});
      break;
    case Video:
      prompt.type = WorldPromptType::Video;
      prompt.video_prompt = assets.front();
      break;
  }
  return prompt;
}

class WorldLabsOrder : public Order {
 public:
  explicit WorldLabsOrder(WorldLabsSplatDraft draft) : draft_(std::move(draft)) {}

  std::string debug() const override { return ::debug(draft_); }

  RouterResult<void> finalize(const RouterClient& client, const DraftContext& context) override {
    const auto& world_labs = *TRY(require_account(client.world_labs, RouterProvider::WorldLabs));
    while (is_draft()) {
      auto url = TRY(source_url(draft_.media[assets_.size()], context.media_urls));
      assets_.push_back(TRY(upload_media_asset(world_labs, url, draft_.input == Video ? video_asset : image_asset)));
    }
    return {};
  }

  RouterResult<GenerationResponse> send(const RouterClient& client) const override {
    const auto& world_labs = *TRY(require_account(client.world_labs, RouterProvider::WorldLabs));
    if (is_draft()) return still_a_draft();
    GenerateWorldRequest request{.world_prompt = prompt_of(draft_, assets_), .model = draft_.model};
    auto world = TRY(from_provider(provider_name, generate_world(world_labs, request, generate_timeout)));
    return GenerationResponse{.provider = RouterProvider::WorldLabs, .id = world.operation_id};
  }

 private:
  bool is_draft() const { return assets_.size() < draft_.media.size(); }

  WorldLabsSplatDraft draft_;
  std::vector<ContentReference> assets_;
};

}  // namespace

GenerationRequest world_labs_request(WorldLabsSplatDraft draft) {
  auto cost = calculate_cost(draft.model, draft.input);
  return {
      RouterProvider::WorldLabs, {cost.credits, cost.usd_cents}, std::make_shared<WorldLabsOrder>(std::move(draft))};
}

}  // namespace zentile_router
