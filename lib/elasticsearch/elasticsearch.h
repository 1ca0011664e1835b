#pragma once
// Searches the documents of an Elasticsearch server:
//   auto found = TRY(elasticsearch::search<MediaFileDocument>(client, "media_files_v1", query, 30));
#include "lib/json/json.h"
#include "lib/result/result.h"

namespace elasticsearch {

struct Client {
  std::string url;  // http://localhost:9200, with user and password if the server requires them
};

Result<std::vector<json::Raw>> search_documents(const Client& client, std::string_view index, std::string query_json,
                                                std::optional<unsigned> size);

// Returns the documents that match, best match first. Without a size, the server decides how many. The whole search
// fails if one document can't be read as a T. A response without a list of hits means that nothing was found.
template <class T>
Result<std::vector<T>> search(const Client& client, std::string_view index, std::string query_json,
                              std::optional<unsigned> size = std::nullopt) {
  std::vector<T> documents;
  for (const json::Raw& document : TRY(search_documents(client, index, std::move(query_json), size)))
    documents.push_back(TRY(json::read<T>(document.text)));
  return documents;
}

}  // namespace elasticsearch
