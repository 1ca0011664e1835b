#pragma once
// The types of all models by their tokens, so that no database query is needed. A background task keeps them up to
// date.
#include <map>
#include <memory>
#include <mutex>
#include <shared_mutex>
#include <string>
#include <variant>

#include "schema/public/enums/model_weights.h"

using ModelInfo = std::variant<WeightsType, VoiceConversionModelType>;

class ModelTokenToInfoCache {
 public:
  void add(std::map<std::string, ModelInfo> models) const {  // keeps the other models
    std::unique_lock lock(shared_->mutex);
    models.merge(shared_->models);
    shared_->models = std::move(models);
  }
  std::optional<ModelInfo> find(const std::string& model_token) const {
    std::shared_lock lock(shared_->mutex);
    auto found = shared_->models.find(model_token);
    return found == shared_->models.end() ? std::nullopt : std::optional(found->second);
  }

 private:
  struct Shared {
    std::shared_mutex mutex;
    std::map<std::string, ModelInfo> models;
  };
  std::shared_ptr<Shared> shared_ = std::make_shared<Shared>();
};
