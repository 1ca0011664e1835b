#include "lib/s3/s3.h"

#include <openssl/evp.h>
#include <re2/re2.h>

#include <boost/url/parse.hpp>
#include <fstream>

#include "lib/reflect/words.h"
#include "lib/runtime/runtime.h"
#include "lib/s3/signature.h"
#include "lib/text/hex.h"
#include "lib/time/time.h"

namespace s3 {

static constexpr std::string_view google_endpoint = "https://storage.googleapis.com";

Result<Bucket> configure(Bucket bucket) {
  auto url = boost::urls::parse_uri(bucket.endpoint);
  if (!url || !url->scheme().starts_with("http") || url->host().empty())
    return fail("not an endpoint URL: " + quoted_text(bucket.endpoint));
  bucket.name_in_host = bucket.endpoint == google_endpoint;
  return bucket;
}

Result<std::string> amazon_endpoint(std::string_view region) {
  static const RE2 form("[a-z]{2}(-[a-z]+)+-[0-9]");
  if (!RE2::FullMatch(region, form)) return fail("no such region");
  return fmt::format("https://s3.{}.amazonaws.com{}", region, region.starts_with("cn-") ? ".cn" : "");
}

static std::string path_encode(std::string_view name) {
  std::string path;
  for (size_t start = 0; start <= name.size();) {
    size_t end = std::min(name.find('/', start), name.size());
    path += http::percent_encode(name.substr(start, end - start));
    if (end < name.size()) path += '/';
    start = end + 1;
  }
  return path;
}

std::string object_url(const Bucket& bucket, std::string_view name) {
  std::string_view endpoint = bucket.endpoint;
  while (endpoint.ends_with('/')) endpoint.remove_suffix(1);
  if (name.starts_with('/')) name.remove_prefix(1);
  if (!bucket.name_in_host) return fmt::format("{}/{}/{}", endpoint, bucket.name, path_encode(name));
  auto host = endpoint.find("://") + 3;
  return fmt::format("{}{}.{}/{}", endpoint.substr(0, host), bucket.name, endpoint.substr(host), path_encode(name));
}

// Reads in large pieces: the file may be a video of gigabytes.
static Result<std::string, http::ClientError> hash_of(const Contents& contents) {
  return runtime::offload([&]() -> Result<std::string, http::ClientError> {
    std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> context(EVP_MD_CTX_new(), EVP_MD_CTX_free);
    EVP_DigestInit_ex(context.get(), EVP_sha256(), nullptr);
    if (auto* bytes = std::get_if<std::string>(&contents)) {
      EVP_DigestUpdate(context.get(), bytes->data(), bytes->size());
    } else {
      auto& path = std::get<std::filesystem::path>(contents);
      std::ifstream file(path, std::ios::binary);
      std::vector<char> buffer(1 << 20);
      while (file.read(buffer.data(), buffer.size()) || file.gcount() > 0)
        EVP_DigestUpdate(context.get(), buffer.data(), file.gcount());
      if (!file.eof())
        return fail(
            http::ClientError{http::ClientError::Kind::File, fmt::format("{}: {}", path.string(), strerror(errno))});
    }
    unsigned char hash[EVP_MAX_MD_SIZE];
    unsigned size = 0;
    EVP_DigestFinal_ex(context.get(), hash, &size);
    return to_hex({reinterpret_cast<char*>(hash), size});
  });
}

static http::ClientRequest signed_request(const Bucket& bucket, std::string method, std::string_view name,
                                          std::string_view body_hash) {
  auto url = object_url(bucket, name);
  auto headers = signed_headers(bucket, method, url, body_hash, utc_now());
  return {.method = std::move(method),
          .url = std::move(url),
          .headers = std::move(headers),
          .timeout = bucket.request_timeout,
          .idle_timeout = std::chrono::minutes(1),
          .redirects = 0};
}

Result<http::ClientResponse, http::ClientError> put_object(const Bucket& bucket, std::string_view name,
                                                           Contents contents, std::string_view content_type) {
  auto request = signed_request(bucket, "PUT", name, TRY(hash_of(contents)));
  request.headers.add("Content-Type", std::string(content_type));
  if (auto* bytes = std::get_if<std::string>(&contents))
    request.body = std::move(*bytes);
  else
    request.body_file = std::get<std::filesystem::path>(std::move(contents));
  return http::fetch(request);
}

Result<http::ClientResponse, http::ClientError> get_object(const Bucket& bucket, std::string_view name,
                                                           const std::filesystem::path& into_file) {
  auto request = signed_request(bucket, "GET", name, TRY(hash_of(std::string())));
  request.into_file = into_file;
  request.largest_body = UINT64_MAX;
  return http::fetch(request);
}

}  // namespace s3
