#pragma once
// The generation router: from what is wanted to a job at a provider, alike for every kind of medium.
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

// Credits are those of the request's provider: only Zentile's may reach a wallet.
struct GenerationCostEstimate {
  std::optional<uint64_t> cost_in_credits, cost_in_usd_cents;
  bool is_free = false, is_unlimited = false, is_rate_limited = false, has_watermark = false;

  static GenerationCostEstimate of_cents(uint64_t cents) { return {cents, cents}; }  // where a credit is a cent
};

// What a provider calls the work it has accepted.
struct GenerationResponse {
  RouterProvider provider;
  // fal's or Grok's request, Vezero's order, World Labs' operation, our own job. fal may fail to tell it.
  std::optional<std::string> id;
  std::vector<std::string> all_ids = {};    // of a batch, where Vezero or we list them
  std::optional<std::string> task_id = {};  // Vezero's
  std::vector<std::string> task_ids = {};
  std::optional<std::string> gateway_request_id = {}, status_url = {}, response_url = {};  // fal's
};

// What is needed to copy a draft's media to its provider.
struct DraftContext {
  MediaUrls media_urls;
  std::map<CharacterToken, std::string> vezero_character_ids;
  std::map<std::string, std::filesystem::path> predownloaded_files;  // by URL
};

namespace zentile_router {
class Order;
}

// A request as its provider will get it. While its media have yet to be copied there, it is a draft.
class GenerationRequest {
 public:
  GenerationRequest(RouterProvider provider, GenerationCostEstimate cost, std::shared_ptr<zentile_router::Order> order)
      : provider_(provider), cost_(cost), order_(std::move(order)) {}

  RouterProvider get_provider() const { return provider_; }
  const GenerationCostEstimate& estimate_cost() const { return cost_; }
  std::string debug() const;  // for logs that staff read: without keys and cookies

  // Whether the order can be sent, as far as that is known without asking anybody. Comes before the charge: what is
  // refused after it is given back in credits that last longer.
  RouterResult<void> check(const DraftContext& context) const;

  // These wait for the provider and repeat nothing: hold no database connection meanwhile.
  // Copies a draft's media, and does nothing to a request that is none. What was copied before a failure stays there.
  // Suno's drafts allow one attempt.
  RouterResult<void> finalize(const RouterClient& client, const DraftContext& context);
  RouterResult<GenerationResponse> send_request(const RouterClient& client) const;

 private:
  RouterProvider provider_;
  GenerationCostEstimate cost_;
  std::shared_ptr<zentile_router::Order> order_;
};

// Checks the builder against its model at its provider and settles every option. Nothing is fetched or sent.
RouterResult<GenerationRequest> build2(const GenerateVideoRequestBuilder& builder);
RouterResult<GenerationRequest> build2(const GenerateImageRequestBuilder& builder);
RouterResult<GenerationRequest> build2(const GenerateMeshRequestBuilder& builder);
RouterResult<GenerationRequest> build2(const GenerateSplatRequestBuilder& builder);
RouterResult<GenerationRequest> build2(const GenerateAudioRequestBuilder& builder);

// The builder for the provider that makes what Zentile prices: that provider, the model that stands in there, no more
// videos and no higher resolution than are paid, no empty lists, and URLs for tokens unless the provider gets copies.
GenerateVideoRequestBuilder as_served(GenerateVideoRequestBuilder builder, const MediaUrls& urls);
GenerateImageRequestBuilder as_served(GenerateImageRequestBuilder builder, const MediaUrls& urls);
GenerateMeshRequestBuilder as_served(GenerateMeshRequestBuilder builder, const MediaUrls& urls);
GenerateSplatRequestBuilder as_served(GenerateSplatRequestBuilder builder, const MediaUrls& urls);
GenerateAudioRequestBuilder as_served(GenerateAudioRequestBuilder builder, const MediaUrls& urls);

// With every option set to what Wan 3.0 will make of it.
RouterResult<GenerateVideoRequestBuilder> normalize_wan_3p0_builder(GenerateVideoRequestBuilder builder);
