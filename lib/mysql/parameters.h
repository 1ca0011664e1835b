#pragma once
// Parameters in the form in which the client sends them, for this library's own sources.
#include <mysql.h>

#include "lib/mysql/mysql.h"

namespace mysql {

// Points into the parameters, which must outlive it.
class Bindings {
 public:
  explicit Bindings(const Parameters& parameters);
  MYSQL_BIND* data() { return bindings_.data(); }

 private:
  std::vector<MYSQL_BIND> bindings_;
  std::vector<MYSQL_TIME> times_;
};

}  // namespace mysql
