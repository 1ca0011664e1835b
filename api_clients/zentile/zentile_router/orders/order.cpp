/*
 * Forwards the calls on a request to the order of its provider, and downloads media for orders
 * that must upload them again. A draft has to be finalized before it is sent, and finalize() is
 * the only forwarded call that may change the order.
 */
#include "api_clients/zentile/zentile_router/orders/order.h"

#include "lib/http_client/download.h"

std::string GenerationRequest::debug() const { return fmt::format("{}({})", provider_, order_->debug()); }

RouterResult<void> GenerationRequest::check(const DraftContext& context) const { return order_->check(context); }

RouterResult<void> GenerationRequest::finalize(const RouterClient& client, const DraftContext& context) {
  return order_->finalize(client, context);
}

RouterResult<GenerationResponse> GenerationRequest::send_request(const RouterClient& client) const {
  return order_->send(client);
}

RouterResult<TemporaryFile> zentile_router::download_file(const std::string& url) {
  auto file = http_download_url_to_file(url, UrlFrom::OurselvesOrProvider);
  if (file) return *std::move(file);
  const auto& error = file.error();
  // Only a bad response has a status to report; other failures carry a message instead.
  auto message = error.kind == DownloadFileToBytesError::Kind::BadResponseError
                     ? fmt::format("Download failed for {} with status {}", url, error.status_code)
                     : fmt::format("curl download error for {}: {} (status: None)", url, error.message);
  return fail(ZentileRouterError{ZentileRouterError::Kind::Download, std::move(message)});
}
