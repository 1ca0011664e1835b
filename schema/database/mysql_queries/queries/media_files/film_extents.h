#pragma once
#include "lib/mysql/mysql.h"
#include "schema/public/tokens/tokens.h"

namespace mysql_queries {

// How much there is to fetch of a film, and its length where we have measured that: whoever uploads or renders a film
// may tell any.
struct FilmExtent {
  MediaFileToken token;
  uint64_t file_size_bytes = 0;
  std::optional<uint64_t> maybe_measured_millis;
};
Result<std::vector<FilmExtent>, DatabaseError> batch_get_film_extents(Transactor db,
                                                                      const std::vector<MediaFileToken>& tokens);

}  // namespace mysql_queries
