/*
 * Holds the answer to one poll of an operation and declares the call that fetches it. A caller
 * passes the id that generate_world returned and repeats the call until `error` is present or
 * `done` is true. The world is nested in optional parts, from its assets down to single URLs, so
 * readers must check each level.
 */
#pragma once
// Polls World Labs for the state of a world.
#include "api_clients/worldlabs_api_client/worldlabs_api_client.h"

// A C++ name can't begin with a digit, so two fields need the spellings below to match the JSON
// keys.
struct WorldSpzUrls {
  std::optional<std::string> of_100k, of_500k, full_res;
  static constexpr reflect::Spelling spellings[] = {{"of_100k", "100k"}, {"of_500k", "500k"}};
};
struct WorldSemanticsMetadata {
  std::optional<double> metric_scale_factor, ground_plane_offset;
};
struct WorldSplats {
  std::optional<WorldSpzUrls> spz_urls;
  std::optional<WorldSemanticsMetadata> semantics_metadata;
};
struct WorldImagery {
  std::optional<std::string> pano_url;
};
struct WorldMesh {
  std::optional<std::string> collider_mesh_url;
};
struct WorldAssets {
  std::optional<std::string> caption, thumbnail_url;
  std::optional<WorldImagery> imagery;
  std::optional<WorldMesh> mesh;
  std::optional<WorldSplats> splats;

  // Gives nullopt if the splats, their URLs or the full-resolution URL itself are missing, so
  // callers needn't check the levels between.
  std::optional<std::string> spz_url_full_res() const {
    return splats && splats->spz_urls ? splats->spz_urls->full_res : std::nullopt;
  }
};
struct World {
  // `world_id` is optional so that a world without one can still be read; get_operation then
  // removes it.
  std::optional<std::string> world_id, display_name, world_marble_url, created_at, updated_at, model, status;
  std::optional<std::vector<std::string>> tags;
  std::optional<WorldAssets> assets;
};

struct OperationError {
  std::optional<int32_t> code;
  std::optional<std::string> message;
};
struct GetOperationResponse {
  std::string operation_id;
  std::optional<bool> done;
  std::optional<std::string> created_at, updated_at, expires_at;
  std::optional<OperationError> error;  // if present, the operation has failed, even if `done` isn't set
  std::optional<json::Raw> metadata;
  std::optional<World> world;  // absent if World Labs returned a world without an id
  // The JSON has the world under "response".
  static constexpr reflect::Spelling spellings[] = {{"world", "response"}};
};

// Makes one request per call; waiting between polls is up to the caller, and `timeout` covers just
// that request.
Result<GetOperationResponse, WorldLabsError> get_operation(const ProviderSettings& world_labs,
                                                           std::string_view operation_id,
                                                           std::chrono::milliseconds timeout);
