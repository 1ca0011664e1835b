/*
 * Reads a directory of token files into a TrollUserBanList, one set per file, named after the
 * file. The sets are shared by all copies of a list, so access to them goes through the mutex:
 * exclusive to replace a set, shared to count. If reading fails at any point, the sets read so far
 * are dropped and the service goes on with an empty list.
 */
#include "service/web/lumora_web/http_server/bans/troll_user_ban_list.h"

#include <mutex>

#include "lib/easyenv/env.h"
#include "lib/files/list_file.h"
#include "lib/log/log.h"

Result<TrollUserSet> load_user_token_set_from_file(const std::filesystem::path& path) {
  auto tokens = TRY(read_list_file(path));
  return TrollUserSet(std::make_move_iterator(tokens.begin()), std::make_move_iterator(tokens.end()));
}

std::optional<TrollUserSet> TrollUserBanList::add_set(std::string name, TrollUserSet set) const {
  std::unique_lock lock(shared_->mutex);
  // A new name gets an empty set first. The swap then stores the new tokens and leaves the old
  // ones in `set`, so one lookup serves both cases.
  auto [place, is_new] = shared_->sets.try_emplace(std::move(name));
  std::swap(place->second, set);
  return is_new ? std::nullopt : std::optional(std::move(set));
}

size_t TrollUserBanList::total_user_token_count() const {
  std::shared_lock lock(shared_->mutex);
  size_t count = 0;
  for (const auto& [name, set] : shared_->sets) count += set.size();
  return count;
}

static Result<TrollUserBanList> load_directory(const std::filesystem::path& directory) {
  TrollUserBanList bans;
  std::error_code error;
  // With an error code, the iterator reports failures without throwing. A failure also ends the
  // loop, so `error` must be checked afterwards to tell it from the end of the directory.
  for (std::filesystem::directory_iterator entry(directory, error), end; !error && entry != end;
       entry.increment(error)) {
    auto tokens = TRY(load_user_token_set_from_file(entry->path()));
    if (!tokens.empty()) bans.add_set(entry->path().filename(), std::move(tokens));
  }
  if (error) return fail(directory.string() + ": " + error.message());
  return bans;
}

TrollUserBanList load_troll_user_token_bans() {
  auto directory = get_env_pathbuf_optional("USER_TOKEN_TROLL_BAN_DIRECTORY")
                       .value_or("./includes/container_includes/troll_bans/user_token_troll_bans");
  auto bans = load_directory(directory);
  if (!bans) log_warn("Could not load user token troll bans: {}", bans.error().debug());
  auto list = bans.value_or(TrollUserBanList());
  log_info("Static user token troll bans loaded: {}", list.total_user_token_count());
  return list;
}
