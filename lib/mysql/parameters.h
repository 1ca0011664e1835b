#pragma once
// Parameters in the form that the MySQL client library needs. Only this library's own sources include this.
#include <mysql.h>

#include "lib/mysql/mysql.h"

namespace mysql {

// The bindings of a statement's parameters. They point into the parameters, which must outlive them.
class Bindings {
 public:
  explicit Bindings(const Parameters& parameters);
  MYSQL_BIND* data() { return bindings_.data(); }

 private:
  std::vector<MYSQL_BIND> bindings_;
  std::vector<MYSQL_TIME> times_;
};

}  // namespace mysql
