// Stands in for third-party services on developers' machines, which have no keys for them.
#include "lib/bootstrap/bootstrap.h"
#include "lib/easyenv/env.h"
#include "lib/easyenv/init.h"
#include "lib/http_server/bind_or_exit.h"
#include "lib/json/json.h"
#include "lib/log/log.h"
#include "tools/servers/provider_stand_in/fal_stand_in.h"

struct Mail {
  std::vector<std::string> to;
  std::string subject, html;
};

// Stands in for the email service: writes each email to the log.
static http::Response take_mail(http::Request& request) {
  constexpr size_t largest_body = 1 << 20;
  auto body = request.read_body(largest_body);
  // A body that could not be read is replaced by an empty text, which is not valid JSON, so both
  // failures end in the same 422.
  auto mail = json::read<Mail>(body ? *body : "");
  if (!mail) return {.status = 422, .body = R"({"name":"validation_error"})"};
  log_info("Mail to {}: {}\n{}", fmt::join(mail->to, ", "), mail->subject, mail->html);
  return {.headers = {{"Content-Type", "application/json"}}, .body = R"({"id":"mail"})"};
}

static Result<void> run() {
  init_all_with_default_logging("info");
  // Both variables are required. If one is missing, the program ends with an error before it opens
  // a port.
  auto api_key = TRY(get_env_string_required("FAL_API_KEY"));
  auto address = TRY(get_env_string_required("BIND_ADDRESS"));
  auto fal = TRY(FalStandIn::create({.api_key = api_key}));
  // The handler owns the FalStandIn from here on. Only the exact path "/emails" goes to the mail
  // function, whatever the method; all else, including unknown paths, is left to fal.
  auto answer = [fal = std::move(fal)](http::Request& request) {
    return request.path == "/emails" ? take_mail(request) : fal(request);
  };
  auto server = http::bind_or_exit({.address = address, .workers = 2}, answer);
  http::run_until_signal(server);
  return {};
}

int main() { return exit_status_of(run()); }
