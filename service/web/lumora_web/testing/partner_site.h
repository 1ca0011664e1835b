#pragma once
// A stand-in for the partner site Vezero, and for the CDN from which the server copies media to that site.
#include "schema/buckets/bucket_paths/bucket_paths.h"
#include "service/web/lumora_web/testing/test_server.h"
#include "tests/testing/stand_in.h"

class PartnerSite : public StandIn {
 public:
  explicit PartnerSite(TestServer& server) : db_(server.db) {
    server.state->vezero = {{url(), "https://partner"}, {"regular", "whitelist", "ultra"}};
    server.state->media_host = {url(), true};
    // The copies are https://partner/copy/1, /2 and so on.
    answer("POST", "/api/trpc/uploads.signedUploadUrl", [this](auto&) {
      auto path = fmt::format("/copy/{}", ++copies_);
      answer("PUT", path, {.status = 200});
      return batch(fmt::format(R"("{}{}?signature=s")", url(), path));
    });
  }

  static http::Response batch(std::string_view payload) {
    return {.body = fmt::format(R"([{{"result":{{"data":{{"json":{}}}}}}}])", payload)};
  }

  // Creates the file m_NAME, whose content is its name. It counts as large, but the partner gets the original anyway.
  void make_media(const std::string& name, const std::string& extension) {
    make_media_file(db_,
                    {{"public_bucket_directory_hash", name},
                     {"maybe_public_bucket_extension", extension},
                     {"file_size_bytes", 20'000'000}},
                    MediaFileToken("m_" + name));
    answer("GET", bucket_paths::MediaFileBucketPath::from_object_hash(name, std::nullopt, extension).full_object_path(),
           {.body = name});
  }

  std::vector<ReceivedRequest> calls_of(std::string_view procedure) const {
    auto calls = requests();
    std::erase_if(calls, [&](const auto& call) { return !call.path.ends_with(procedure); });
    return calls;
  }

 private:
  const TestDatabase& db_;
  std::atomic<int> copies_ = 0;
};
