#pragma once
// The generation router turns a request for any kind of medium into a job at a provider.
//
//   auto price = TRY(build2(builder)).estimate_cost();  // the builder's provider is Zentile, its media are tokens
//   auto request = TRY(build2(as_served(builder, urls)));
//   TRY(request.check({.media_urls = urls}));
//   TRY(request.finalize(client, {.media_urls = urls}));
//   auto response = TRY(request.send_request(client));
#include <filesystem>

#include "api_clients/zentile/zentile_router/builders.h"
#include "api_clients/zentile/zentile_router/router_client.h"
#include "api_clients/zentile/zentile_router/router_error.h"

// Credits are those of the request's provider. Only charge a wallet with an estimate for the provider Zentile.
struct GenerationCostEstimate {
  std::optional<uint64_t> cost_in_credits, cost_in_usd_cents;
  bool is_free = false, is_unlimited = false, is_rate_limited = false, has_watermark = false;

  static GenerationCostEstimate of_cents(uint64_t cents) { return {cents, cents}; }  // if a credit costs a cent
};

// The ids with which a provider identifies a job that it has accepted.
struct GenerationResponse {
  RouterProvider provider;
  // The id of fal's or Grok's request, Vezero's order, World Labs' operation, or our own job. It may be absent for fal.
  std::optional<std::string> id;
  std::vector<std::string> all_ids = {};    // all ids of a batch, if Vezero or our own API lists them
  std::optional<std::string> task_id = {};  // Vezero's
  std::vector<std::string> task_ids = {};
  std::optional<std::string> gateway_request_id = {}, status_url = {}, response_url = {};  // fal's
};

// Everything that is needed to copy a draft's media to its provider.
struct DraftContext {
  MediaUrls media_urls;
  std::map<CharacterToken, std::string> vezero_character_ids;
  std::map<std::string, std::filesystem::path> predownloaded_files;  // by URL
};

namespace zentile_router {
class Order;
}

// A request in the form that its provider expects. It is a draft until its media have been copied to the provider.
class GenerationRequest {
 public:
  GenerationRequest(RouterProvider provider, GenerationCostEstimate cost, std::shared_ptr<zentile_router::Order> order)
      : provider_(provider), cost_(cost), order_(std::move(order)) {}

  RouterProvider get_provider() const { return provider_; }
  const GenerationCostEstimate& estimate_cost() const { return cost_; }
  std::string debug() const;  // for logs that staff read: without keys and cookies

  // Checks whether the order can be sent, as far as that is possible without any network request. Call this before you
  // charge the user, because a refund may not return everything: monthly credits are lost if their month is over.
  RouterResult<void> check(const DraftContext& context) const;

  // These two wait for the provider and never retry, so hold no database connection while you call them.
  // finalize() copies a draft's media to the provider, and does nothing if the request isn't a draft. After a failure,
  // media that were already copied remain there. Drafts for Suno can be finalized only once, even if that fails.
  RouterResult<void> finalize(const RouterClient& client, const DraftContext& context);
  RouterResult<GenerationResponse> send_request(const RouterClient& client) const;

 private:
  RouterProvider provider_;
  GenerationCostEstimate cost_;
  std::shared_ptr<zentile_router::Order> order_;
};

// Checks the builder against its model at its provider, and determines the value of each option. Sends no requests.
RouterResult<GenerationRequest> build2(const GenerateVideoRequestBuilder& builder);
RouterResult<GenerationRequest> build2(const GenerateImageRequestBuilder& builder);
RouterResult<GenerationRequest> build2(const GenerateMeshRequestBuilder& builder);
RouterResult<GenerationRequest> build2(const GenerateSplatRequestBuilder& builder);
RouterResult<GenerationRequest> build2(const GenerateAudioRequestBuilder& builder);

// Returns the length of the video if the model offers other lengths than usual for the builder's media, and nullopt
// otherwise.
std::optional<uint16_t> seconds_set_by_media(const GenerateVideoRequestBuilder& builder);

// Converts a builder for Zentile, which determines the price, into the one for the provider that generates the medium.
// Sets that provider and its model, limits the number of videos and the resolution to what is paid for, removes empty
// lists, and replaces tokens with URLs unless the media will be copied to the provider.
GenerateVideoRequestBuilder as_served(GenerateVideoRequestBuilder builder, const MediaUrls& urls);
GenerateImageRequestBuilder as_served(GenerateImageRequestBuilder builder, const MediaUrls& urls);
GenerateMeshRequestBuilder as_served(GenerateMeshRequestBuilder builder, const MediaUrls& urls);
GenerateSplatRequestBuilder as_served(GenerateSplatRequestBuilder builder, const MediaUrls& urls);
GenerateAudioRequestBuilder as_served(GenerateAudioRequestBuilder builder, const MediaUrls& urls);

// Returns the builder with each option set to the value that Wan 3.0 will use.
RouterResult<GenerateVideoRequestBuilder> normalize_wan_3p0_builder(GenerateVideoRequestBuilder builder);
