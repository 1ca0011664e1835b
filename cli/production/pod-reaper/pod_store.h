#pragma once
#include <memory>
#include <mutex>
#include <set>
#include <string>
#include <vector>

// The pods to delete. A shared handle, for any thread.
class PodStore {
 public:
  static PodStore from_names(const std::vector<std::string>& names);

  // Drawn from all names, each time anew: a deletion may have to be asked for more than once.
  std::vector<std::string> grab_batch(size_t size) const;
  void mark_tried(const std::vector<std::string>& batch) const;
  bool has_untried_names() const;

 private:
  struct Shared {
    std::set<std::string> names, untried;
    std::mutex mutex;  // for the untried ones
  };
  std::shared_ptr<Shared> shared_ = std::make_shared<Shared>();
};
