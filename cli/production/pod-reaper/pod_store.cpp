/*
 * Hands out random batches from a fixed set of names and tracks which ones haven't been tried.
 * Being sets, both drop duplicate names.
 */
#include "cli/production/pod-reaper/pod_store.h"

#include "lib/random/sample.h"

PodStore PodStore::from_names(const std::vector<std::string>& names) {
  PodStore store;
  store.shared_->untried = store.shared_->names = {names.begin(), names.end()};
  return store;
}

// Needs no lock, because `names` doesn't change after from_names() has filled it. Only `untried`
// shrinks.
std::vector<std::string> PodStore::grab_batch(size_t size) const {
  return multiple_random_from_vec(std::vector(shared_->names.begin(), shared_->names.end()), size);
}

void PodStore::mark_tried(const std::vector<std::string>& batch) const {
  std::lock_guard lock(shared_->mutex);
  for (const auto& name : batch) shared_->untried.erase(name);
}

bool PodStore::has_untried_names() const {
  std::lock_guard lock(shared_->mutex);
  return !shared_->untried.empty();
}
