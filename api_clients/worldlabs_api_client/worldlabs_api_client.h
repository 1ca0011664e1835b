#pragma once
// A client for World Labs, which generates worlds of Gaussian splats. This takes minutes, so ordering a world only
// returns the id of an operation, with which get_operation.h polls for the world.
#include "api_clients/api_call.h"
#include "api_clients/provider_settings.h"

inline constexpr std::string_view world_labs_client_name = "WorldLabs";
using WorldLabsError = ApiFailureOf<world_labs_client_name>;

// Returns nullopt if the status is a success.
std::optional<WorldLabsError> filter_world_labs_http_error(int status, const std::string& body);

enum class WorldLabsModel : uint8_t {
  Marble0p1Mini,
  Marble0p1Plus,
  Marble1p0,
  Marble1p0Draft,
  Marble1p1,
  Marble1p1Plus
};
constexpr auto words_of(WorldLabsModel) {
  return words("Marble0p1Mini", "Marble0p1Plus", "Marble1p0", "Marble1p0Draft", "Marble1p1", "Marble1p1Plus");
}

enum class WorldLabsInputKind : uint8_t { Text, Image, PanoramaImage, MultiImage, Video };
constexpr auto words_of(WorldLabsInputKind) { return words("Text", "Image", "PanoramaImage", "MultiImage", "Video"); }

struct WorldLabsCost {
  uint64_t credits, usd_cents;  // `credits` are World Labs' own
};
WorldLabsCost calculate_cost(WorldLabsModel model, WorldLabsInputKind input);

struct ContentReference {
  std::string source;
  reflect::OmitEmpty<std::string> uri, media_asset_id, data_base64, extension;

  static ContentReference of_uri(std::string uri) { return {.source = "uri", .uri = std::move(uri)}; }
  static ContentReference of_media_asset(std::string id) {
    return {.source = "media_asset", .media_asset_id = std::move(id)};
  }
};

struct SphericallyLocatedContent {
  ContentReference content;
  reflect::OmitEmpty<double> azimuth;
};

enum class WorldPromptType : uint8_t { Text, Image, MultiImage, Video };
constexpr auto words_of(WorldPromptType) { return words("text", "image", "multi-image", "video"); }

// Set only the one of the three media prompts that matches `type`.
struct WorldPrompt {
  WorldPromptType type = WorldPromptType::Text;
  reflect::OmitEmpty<ContentReference> image_prompt;
  reflect::OmitEmpty<std::vector<SphericallyLocatedContent>> multi_image_prompt;
  reflect::OmitEmpty<ContentReference> video_prompt;
  reflect::OmitEmpty<std::string> text_prompt;
  reflect::OmitEmpty<bool> is_pano;             // only for one image
  reflect::OmitEmpty<bool> reconstruct_images;  // only for several images
  reflect::OmitEmpty<bool> disable_recaption;
};

struct WorldPermission {
  reflect::OmitEmpty<bool> public_, allow_id_access;
};

struct GenerateWorldRequest {
  WorldPrompt world_prompt;
  WorldLabsModel model;
  std::optional<std::string> display_name;
  std::optional<uint32_t> seed;
  std::optional<std::vector<std::string>> tags;
  std::optional<WorldPermission> permission;
};
struct StartedWorld {
  std::string operation_id;
  bool done;
};
Result<StartedWorld, WorldLabsError> generate_world(const ProviderSettings& world_labs,
                                                    const GenerateWorldRequest& request,
                                                    std::chrono::milliseconds timeout = order_timeout);

struct RawMediaAsset {
  std::string media_asset_id, file_name, kind;
  std::optional<std::string> extension;
};
struct RawUploadInfo {
  std::string upload_url, upload_method;
  std::optional<std::map<std::string, std::string>> required_headers;
};
struct PreparedWorldLabsUpload {
  RawMediaAsset media_asset;
  RawUploadInfo upload_info;
};
// `kind` is "image" or "video".
Result<PreparedWorldLabsUpload, WorldLabsError> prepare_upload(const ProviderSettings& world_labs,
                                                               const std::string& file_name, const std::string& kind,
                                                               std::chrono::milliseconds timeout);
Result<void, WorldLabsError> upload_to_signed_url(const RawUploadInfo& upload, const std::filesystem::path& file,
                                                  const std::string& content_type, std::chrono::milliseconds timeout);

std::string extension_from_file_name(std::string_view name);  // in lower case; "png" if the name has no dot
