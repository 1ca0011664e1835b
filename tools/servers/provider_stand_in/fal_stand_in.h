#pragma once
// Stands in for fal on developers' machines and in tests. It accepts jobs, creates a small result of the model's kind
// and delivers it to the webhook, with a signature. Its content checker rejects prompts that contain "please fail".
#include "lib/files/scoped_temp_dir.h"
#include "lib/http_client/http_client.h"
#include "lib/http_server/http_server.h"
#include "lib/signatures/ed25519.h"
#include "lib/time/time.h"

class FalStandIn {
 public:
  struct Settings {
    std::string api_key;
    std::chrono::milliseconds working_time = std::chrono::seconds(1);
  };
  static Result<FalStandIn> create(Settings settings);

  http::Response operator()(http::Request& request) const;

  // The response of key_set_path, and a signed request to the webhook.
  static constexpr std::string_view key_set_path = "/.well-known/jwks.json";
  std::string key_set() const;
  http::ClientRequest signed_delivery(std::string webhook_url, std::string body, DateTime time) const;

 private:
  struct Job;
  FalStandIn(Settings settings, ScopedTempDir results)
      : settings_(std::move(settings)), results_(std::make_shared<ScopedTempDir>(std::move(results))) {}
  http::Response submit(http::Request& request) const;
  http::Response result_file(std::string_view name) const;
  void work(const Job& job) const;
  Result<std::string> payload(const Job& job) const;
  void deliver(const Job& job, const std::string& body) const;

  Settings settings_;
  std::shared_ptr<const ScopedTempDir> results_;
  Ed25519KeyPair keys_;
};
