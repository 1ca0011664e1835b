#pragma once
// Searches the documents of an Elasticsearch server:
//   auto found = TRY(elasticsearch::search<MediaFileDocument>(client, "media_files_v1", query, 30));
#include "lib/json/json.h"
#include "lib/result/result.h"

namespace elasticsearch {

struct Client {
  std::string url;  // http://localhost:9200, with user and password where the server wants them
};

Result<std::vector<json::Raw>> search_documents(const Client& client, std::string_view index, std::string query_json,
                                                std::optional<unsigned> size);

// The documents that match, the best first; without a size as many as the server thinks fit. One that can't be read as
// a T fails the whole search; an answer without a list of hits has found nothing.
template <class T>
Result<std::vector<T>> search(const Client& client, std::string_view index, std::string query_json,
                              std::optional<unsigned> size = std::nullopt) {
  std::vector<T> documents;
  for (const json::Raw& document : TRY(search_documents(client, index, std::move(query_json), size)))
    documents.push_back(TRY(json::read<T>(document.text)));
  return documents;
}

}  // namespace elasticsearch
