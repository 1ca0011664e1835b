/*
 * Keeps the entries in order of last use by erasing a used entry and appending it again with its
 * new count.
 */
#include "service/job/deprecated/speech_synth_job/caching/virtual_lfu_cache.h"

Result<VirtualLfuCache> VirtualLfuCache::with_capacity(size_t capacity) {
  // With no capacity, the first insertion would look for a least used entry in an empty list.
  if (capacity == 0) return fail(R"(Error creating cache (probably capacity): "Capacity cannot be 0")");
  VirtualLfuCache cache;
  cache.capacity_ = capacity;
  return cache;
}

bool VirtualLfuCache::in_cache(const std::string& key) const {
  return std::ranges::find(entries_, key, &Entry::key) != entries_.end();
}

std::optional<std::string> VirtualLfuCache::insert_returning_replaced(const std::string& key) {
  std::optional<std::string> replaced;
  uint64_t uses = 1;
  if (auto held = std::ranges::find(entries_, key, &Entry::key); held != entries_.end()) {
    uses += held->uses;
    entries_.erase(held);
  } else if (entries_.size() == capacity_) {
    // Of several equal minima, min_element returns the first, which here has the oldest last use.
    auto least_used = std::ranges::min_element(entries_, {}, &Entry::uses);
    replaced = least_used->key;
    entries_.erase(least_used);
  }
  entries_.push_back({key, uses});
  return replaced;
}
