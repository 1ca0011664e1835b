#include "api_clients/zentile/zentile_router/orders/zentile_order.h"

#include "api_clients/zentile/zentile_router/orders/order.h"

namespace zentile_router {
namespace {

class ZentileOrder : public Order {
 public:
  ZentileOrder(CommonModelClass medium, std::string record, RouterResult<void> is_sendable)
      : medium_(medium), record_(std::move(record)), is_sendable_(std::move(is_sendable)) {}

  std::string debug() const override { return record_; }

  RouterResult<GenerationResponse> send(const RouterClient& client) const override {
    const auto& zentile = *TRY(require_account(client.zentile, RouterProvider::Zentile));
    if (!is_sendable_) return fail(is_sendable_.error());
    auto jobs = TRY(from_provider("Lumora", omni_gen_generate(zentile, medium_, record_)));
    GenerationResponse response{.provider = RouterProvider::Zentile, .id = jobs.inference_job_token.text};
    if (medium_ == CommonModelClass::Video) jobs.all_job_tokens = {jobs.inference_job_token};
    for (const auto& job : jobs.all_job_tokens) response.all_ids.push_back(job.text);
    return response;
  }

 private:
  CommonModelClass medium_;
  std::string record_;
  RouterResult<void> is_sendable_;
};

}  // namespace

GenerationRequest zentile_request(CommonModelClass medium, std::string record, GenerationCostEstimate cost,
                                  RouterResult<void> is_sendable) {
  return {RouterProvider::Zentile, cost, std::make_shared<ZentileOrder>(medium, std::move(record), is_sendable)};
}

}  // namespace zentile_router
