#include "lib/elasticsearch/elasticsearch.h"

#include "lib/http_client/http_client.h"

namespace elasticsearch {

struct Hit {
  std::optional<json::Raw> _source;
};
struct Hits {
  std::vector<Hit> hits;
};
struct SearchAnswer {
  Hits hits;
};

Result<std::vector<json::Raw>> search_documents(const Client& client, std::string_view index, std::string query_json,
                                                std::optional<unsigned> size) {
  auto url = fmt::format("{}/{}/_search", client.url, index);
  if (size) url += fmt::format("?size={}", *size);
  auto answer = TRY(http::fetch({.method = "POST",
                                 .url = std::move(url),
                                 .headers = {{"Content-Type", "application/json"}},
                                 .body = std::move(query_json)}));
  if (!answer.is_success())
    return fail(fmt::format("Elasticsearch answered with HTTP {}: {}", answer.status, answer.body));

  auto found = TRY(json::read<SearchAnswer>(answer.body));
  std::vector<json::Raw> documents;
  for (Hit& hit : found.hits.hits)
    if (hit._source) documents.push_back(*std::move(hit._source));
  return documents;
}

}  // namespace elasticsearch
