#pragma once
#include <memory>

namespace logging {

class Quota;

// What is done for one request, one job or one file may log so much, together with all that it spawns and offloads.
// Then one line says that more is left out, so that nothing that somebody sends can fill the disk. Errors are counted
// apart: no flood of other lines hides them. Handlers have one from the router; a worker begins one for each item:
//
//   for (const auto& job : jobs) {
//     logging::QuotaScope quota;
//     process(job);
//   }
//
// What is nobody's work in particular, such as a tool or a thread of the server itself, has no limit.
class QuotaScope {
 public:
  QuotaScope();
  ~QuotaScope();  // on the same task; what is logged then belongs to the work around it
  QuotaScope(const QuotaScope&) = delete;

 private:
  std::shared_ptr<Quota> outer_;
};

}  // namespace logging
