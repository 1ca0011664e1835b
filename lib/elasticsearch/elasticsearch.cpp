/*
 * Sends a search to Elasticsearch and returns the source documents of its hits as raw JSON, which
 * the caller parses. Failed requests, other statuses than success and bodies that aren't JSON are
 * errors.
 */
#include "lib/elasticsearch/elasticsearch.h"

#include "lib/http_client/http_client.h"

namespace elasticsearch {

// Returns nullopt if there is no such member, or if the value is not an object.
static std::optional<json::Raw> member_of(const json::Raw& value, const std::string& name) {
  auto members = json::read<std::map<std::string, json::Raw>>(value.text);
  if (!members || !members->contains(name)) return std::nullopt;
  return std::move(members->at(name));
}

// The list is nested as {"hits": {"hits": [...]}}. If a level is missing or has another type, the
// result is empty, not an error.
static std::vector<json::Raw> hits_of(const json::Raw& answer) {
  auto outer = member_of(answer, "hits");
  auto inner = outer ? member_of(*outer, "hits") : std::nullopt;
  if (!inner) return {};
  return json::read<std::vector<json::Raw>>(inner->text).value_or(std::vector<json::Raw>());
}

Result<std::vector<json::Raw>> search_documents(const Client& client, std::string_view index, std::string query_json,
                                                std::optional<unsigned> size) {
  auto url = fmt::format("{}/{}/_search", client.url, index);
  // Without a size, the server decides how many hits it returns.
  if (size) url += fmt::format("?size={}", *size);
  auto answer = TRY(http::fetch({.method = "POST",
                                 .url = std::move(url),
                                 .headers = {{"Content-Type", "application/json"}},
                                 .body = std::move(query_json),
                                 .exempt_from_rate_limit = true}));
  if (!answer.is_success()) return fail(fmt::format("Elasticsearch returned HTTP {}: {}", answer.status, answer.body));

  std::vector<json::Raw> documents;
  // Hits without "_source" are skipped, so there may be fewer documents than hits; their order is
  // kept.
  for (const json::Raw& hit : hits_of(TRY(json::read<json::Raw>(answer.body))))
    if (auto source = member_of(hit, "_source")) documents.push_back(*std::move(source));
  return documents;
}

}  // namespace elasticsearch
