#pragma once
// Builds a list of offered models.
#include <boost/pfr/core.hpp>

#include "service/web/lumora_web/configs/omni_gen/offered_models.h"

template <class Details>
class Catalogue {
 public:
  using Model = decltype(Details::model);

  void add(Details entry) { offer_.models.push_back(std::move(entry)); }

  // Adds models of one family. Each entry gets the details in `shared`, except for those that it sets itself.
  void add_family(const Details& shared, std::initializer_list<Details> entries) {
    for (Details entry : entries) {
      inherit(entry, shared, std::make_index_sequence<boost::pfr::tuple_size_v<Details> - 1>());
      add(std::move(entry));
    }
  }

  // Returns the finished list. It names us as the provider of the given models.
  OmniGenModelsResponse<Details> serving(const std::vector<Model>& models) {
    auto& provider = offer_.providers.emplace_back(GenerationProvider::Zentile);
    for (Model model : models) provider.models.push_back({model});
    return std::move(offer_);
  }
  OmniGenModelsResponse<Details> serving_all() {
    std::vector<Model> models;
    for (const Details& entry : offer_.models) models.push_back(entry.model);
    return serving(models);
  }

 private:
  template <size_t... I>  // the fields after the model
  static void inherit(Details& entry, const Details& shared, std::index_sequence<I...>) {
    auto fill = [](auto& value, const auto& of_family) {
      if (!value.has_value()) value = of_family;
    };
    (fill(boost::pfr::get<I + 1>(entry), boost::pfr::get<I + 1>(shared)), ...);
  }

  OmniGenModelsResponse<Details> offer_;
};

using Ratios = std::vector<CommonAspectRatio>;
using Resolutions = std::vector<CommonResolution>;
using Numbers = std::vector<uint16_t>;
