// Sets a cookie that switches the new design on or off in one browser. Only the scripts of the pages read it, not the
// server.
#include "service/web/lumora_web/http_server/answer.h"
#include "service/web/lumora_web/state/server_state.h"

static http::Response set_design_refresh_flag(const Call& call, bool is_enabled) {
  auto cookie =
      call.server.cookie_settings.permanent_cookie("refresh", is_enabled ? "true" : "false", call.request.headers);
  cookie.http_only = false;
  cookie.same_site.clear();
  return {.headers = {{"Content-Type", "text/plain"}, {"Set-Cookie", cookie.to_set_cookie()}},
          .body = is_enabled ? "cookie enabled" : "cookie disabled"};
}

http::Response enable_design_refresh_flag_handler(Call& call) { return set_design_refresh_flag(call, true); }
http::Response disable_design_refresh_flag_handler(Call& call) { return set_design_refresh_flag(call, false); }
