#pragma once
#include <memory>

namespace logging {

class Quota;

// Limits how much one request, job or file may log, together with everything that it spawns and offloads, so that
// untrusted input can't fill the disk. Beyond the limit, one line says that more is left out. Errors are counted
// separately, so that other lines never hide them.
//
// The router creates a scope for each request. A worker creates one for each item:
//
//   for (const auto& job : jobs) {
//     logging::QuotaScope quota;
//     process(job);
//   }
//
// Outside of any scope, such as in a tool or a background thread of the server, there is no limit.
class QuotaScope {
 public:
  QuotaScope();
  ~QuotaScope();  // must run in the same task; restores the quota of the surrounding scope, if any
  QuotaScope(const QuotaScope&) = delete;

 private:
  std::shared_ptr<Quota> outer_;
};

}  // namespace logging
