#pragma once
#include <memory>
#include <mutex>
#include <set>
#include <string>
#include <vector>

// The pods to delete. Copies share the same data, and any thread may use them.
class PodStore {
 public:
  static PodStore from_names(const std::vector<std::string>& names);

  // Returns random names out of all, including those tried before, because a deletion may have to be requested
  // repeatedly.
  std::vector<std::string> grab_batch(size_t size) const;
  void mark_tried(const std::vector<std::string>& batch) const;
  bool has_untried_names() const;

 private:
  struct Shared {
    std::set<std::string> names, untried;
    std::mutex mutex;  // protects `untried`
  };
  std::shared_ptr<Shared> shared_ = std::make_shared<Shared>();
};
